/**
 * The weeks for which time can be reported. They cover whole months around today, and begin on the
 * organization's first day of the week.
 */
import { CONST } from '../core/constants.ts';
import type { Session } from '../core/session/session.ts';
import { formatDateShort } from '../core/text/dates.ts';

export interface Week {
  /** Such as Mar 4-8, or Sep 30-Oct 4. */
  readonly label: string;
  /** From the organization's first day of the week on; undefined for days outside those months. */
  readonly days: readonly (Date | undefined)[];
}

type Range = Pick<Session, 'timeCardsPastMonthRange' | 'timeCardsFutureMonthRange'>;

export const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

const WEEK = DAY_NAMES.length;
/** The length of a month in the organization's settings, in milliseconds. */
const MONTH = 31 * CONST.ONE_DAY;

/** The first and the last day for which time can be reported. */
export function monthRange(
  { timeCardsPastMonthRange, timeCardsFutureMonthRange }: Range,
  now: Date,
): readonly [first: Date, last: Date] {
  const start = new Date(now.getTime() - MONTH * timeCardsPastMonthRange);
  const end = new Date(now.getTime() + MONTH * timeCardsFutureMonthRange);
  return [
    new Date(start.getFullYear(), start.getMonth(), 1),
    new Date(end.getFullYear(), end.getMonth() + 1, 0),
  ];
}

export function makeWeeks(
  { startDay, numDaysInWeek, ...range }: Range & Pick<Session, 'startDay' | 'numDaysInWeek'>,
  now: Date,
): readonly Week[] {
  const [first, last] = monthRange(range, now);
  const weeks: Week[] = [];
  const before = (first.getDay() - startDay + WEEK) % WEEK;
  for (let start = addDays(first, -before); start <= last; start = addDays(start, WEEK)) {
    const days = Array.from({ length: numDaysInWeek }, (_, column) => {
      const day = addDays(start, column);
      return day >= first && day <= last ? day : undefined;
    });
    const shown = days.filter((day) => day !== undefined);
    if (shown.length > 0) weeks.push({ label: labelOf(shown[0]!, shown.at(-1)!), days });
  }
  return weeks;
}

/** The last week that has begun. On a day off between two weeks, that is the one before. */
export function currentWeek(weeks: readonly Week[], now: Date): Week {
  return weeks.findLast((week) => firstDay(week) <= now) ?? weeks[0]!;
}

export function firstDay({ days }: Week): Date {
  return days.find((day) => day !== undefined)!;
}

function labelOf(from: Date, to: Date): string {
  const start = formatDateShort(from);
  if (from === to) return start;
  return `${start}-${from.getMonth() === to.getMonth() ? to.getDate() : formatDateShort(to)}`;
}

function addDays(day: Date, count: number): Date {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + count);
}
