/**
 * Start, duration and expected restore time of an impairment: of any two that the user gives, the
 * third follows. Moments are in milliseconds since 1970, spans in whole minutes.
 */
import { STRINGS } from '../core/strings/strings.ts';
import { formatDate, formatTime } from '../core/text/dates.ts';

export interface Times {
  readonly start?: number | undefined;
  readonly minutes?: number | undefined;
  readonly restored?: number | undefined;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** A new impairment may be planned for this long, whatever the organization allows altogether. */
const LONGEST_PLAN = 8 * 60;
/** An impairment can be extended by less than a day at a time. */
const LONGEST_EXTENSION = 24 * 60 - 1;

export const minutesBetween = (from: number, to: number) => Math.trunc((to - from) / MINUTE);
export const later = (at: number, minutes: number) => at + minutes * MINUTE;

export function inHours<Hours extends string, Minutes extends string>(
  all: number,
  hours: Hours,
  minutes: Minutes,
) {
  return { [hours]: Math.floor(all / 60), [minutes]: all % 60 } as Record<Hours | Minutes, number>;
}

/** What a range of moments offers; it has no end where none is given. */
interface Range {
  readonly from: number;
  readonly to?: number;
}

/** The user has chosen when it begins. `longest` is what the organization allows, in hours. */
export function setStart({ minutes, restored }: Times, start: number, longest: number): Times {
  if (restored === undefined) {
    return minutes === undefined ? { start } : { start, minutes, restored: later(start, minutes) };
  }
  if (start < restored - longest * HOUR) {
    return { start, minutes: longest * 60, restored: start + longest * HOUR };
  }
  if (minutes !== undefined) return { start, minutes, restored: later(start, minutes) };
  // It can't be over before it has begun.
  return start > restored
    ? { start }
    : { start, minutes: minutesBetween(start, restored), restored };
}

/** The user has chosen when it is to be over. */
export function setRestored({ start, minutes }: Times, restored: number, now: number): Times {
  if (start !== undefined) {
    // How long would it take to be over before it has begun?
    return restored > start
      ? { start, minutes: minutesBetween(start, restored), restored }
      : { start, restored };
  }
  if (minutes === undefined) return { restored };
  const begins = later(restored, -minutes);
  // There isn't that much time left: how long it takes has to be said again.
  return begins > now
    ? { start: begins, minutes, restored }
    : { start: now, minutes: 0, restored: now };
}

/** The user has chosen how long it takes. */
export function setMinutes({ start, restored }: Times, minutes: number, now: number): Times {
  if (start !== undefined) return { start, minutes, restored: later(start, minutes) };
  if (restored === undefined) return { minutes };
  const begins = Math.max(later(restored, -minutes), now);
  return { start: begins, minutes, restored: later(begins, minutes) };
}

/** The expected end of one that is planned: `begun` is when the user began to enter it. */
export function restorableIn({ start }: Times, begun: number, longest: number): Range {
  return start === undefined
    ? { from: begun }
    : { from: start + MINUTE, to: start + longest * HOUR };
}

export const extendableTo = (restored: number): Range => ({
  from: restored,
  to: later(restored, LONGEST_EXTENSION),
});

/** Why a moment can't be chosen, in words. */
export function faultInMoment(at: number, { from, to = Infinity }: Range): string | undefined {
  if (at >= from - (from % MINUTE) && at <= to) return undefined;
  const until = to === Infinity ? 'later' : sayMoment(to);
  return `Please choose a time from ${sayMoment(from)} ${to === Infinity ? 'or' : 'to'} ${until}.`;
}

const sayMoment = (at: number) => `${formatDate(new Date(at))} ${formatTime(new Date(at))}`;

export function faultInPlan(minutes: number): string | undefined {
  return minutes >= 1 && minutes <= LONGEST_PLAN
    ? undefined
    : 'Please choose a duration from 0:01 to 8:00.';
}

export function faultInExtension(minutes: number): string | undefined {
  return minutes >= 1 && minutes <= LONGEST_EXTENSION
    ? undefined
    : 'Please choose a duration from 0:01 to 23:59.';
}

/** The first of the three that is missing or can't be, in words: a client may end while somebody is typing. */
export function faultInPlanned(
  { start, minutes, restored }: Times,
  begun: number,
  longest: number,
): readonly [keyof Times, string] | undefined {
  if (start === undefined) return ['start', STRINGS.CHOOSE_IMP_START_DATE];
  if (!minutes) return ['minutes', STRINGS.CHOOSE_EXP_DURATION];
  if (restored === undefined) return ['restored', STRINGS.CHOOSE_IMP_RESTORED_DATE];
  const early = faultInMoment(start, { from: begun });
  if (early) return ['start', early];
  const most = Math.max(longest, LONGEST_PLAN / 60);
  const late = faultInMoment(restored, restorableIn({ start }, begun, most));
  return late ? ['restored', late] : undefined;
}
