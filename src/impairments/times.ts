/**
 * Computes the start, duration and expected end of an impairment: any two determine the third. Moments are in
 * milliseconds since 1970, durations in whole minutes.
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
/** The longest duration of a new impairment, in minutes, even if the organization allows less. */
const LONGEST_PLAN = 8 * 60;
/** The longest extension at a time, in minutes: just less than a day. */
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

/** The moments that can be chosen; without `to`, any after `from`. */
interface Range {
  readonly from: number;
  readonly to?: number;
}

/** The times after the user has chosen the start. `longest` is what the organization allows, in hours. */
export function setStart({ minutes, restored }: Times, start: number, longest: number): Times {
  if (restored === undefined) {
    return minutes === undefined ? { start } : { start, minutes, restored: later(start, minutes) };
  }
  if (start < restored - longest * HOUR) {
    return { start, minutes: longest * 60, restored: start + longest * HOUR };
  }
  if (minutes !== undefined) return { start, minutes, restored: later(start, minutes) };
  // The end can't be before the start: it has to be chosen again.
  return start > restored
    ? { start }
    : { start, minutes: minutesBetween(start, restored), restored };
}

/** The times after the user has chosen the expected end. */
export function setRestored({ start, minutes }: Times, restored: number, now: number): Times {
  if (start !== undefined) {
    // If the end is before the start, there is no duration.
    return restored > start
      ? { start, minutes: minutesBetween(start, restored), restored }
      : { start, restored };
  }
  if (minutes === undefined) return { restored };
  const begins = later(restored, -minutes);
  // It would have to start in the past: the duration has to be chosen again.
  return begins > now
    ? { start: begins, minutes, restored }
    : { start: now, minutes: 0, restored: now };
}

/** The times after the user has chosen the duration. */
export function setMinutes({ start, restored }: Times, minutes: number, now: number): Times {
  if (start !== undefined) return { start, minutes, restored: later(start, minutes) };
  if (restored === undefined) return { minutes };
  const begins = Math.max(later(restored, -minutes), now);
  return { start: begins, minutes, restored: later(begins, minutes) };
}

/** The range for the expected end of a new impairment. `earliest` is its earliest start. */
export function restorableIn({ start }: Times, earliest: number, longest: number): Range {
  return start === undefined
    ? { from: earliest }
    : { from: start + MINUTE, to: start + longest * HOUR };
}

export const extendableTo = (restored: number): Range => ({
  from: restored,
  to: later(restored, LONGEST_EXTENSION),
});

/** Says why a moment can't be chosen; undefined if it can. */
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

/**
 * The first time that is missing or not allowed. A draft may have some, if the client was closed while the
 * user typed.
 */
export function faultInPlanned(
  { start, minutes, restored }: Times,
  earliest: number,
  longest: number,
): readonly [keyof Times, string] | undefined {
  if (start === undefined) return ['start', STRINGS.CHOOSE_IMP_START_DATE];
  if (!minutes) return ['minutes', STRINGS.CHOOSE_EXP_DURATION];
  if (restored === undefined) return ['restored', STRINGS.CHOOSE_IMP_RESTORED_DATE];
  const early = faultInMoment(start, { from: earliest });
  if (early) return ['start', early];
  const most = Math.max(longest, LONGEST_PLAN / 60);
  const late = faultInMoment(restored, restorableIn({ start }, earliest, most));
  return late ? ['restored', late] : undefined;
}
