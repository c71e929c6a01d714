/**
 * More time for an impairment: by so many minutes, or until a moment. The other follows from the record as
 * it is now, which others may have extended since the user has chosen.
 */
import { STRINGS } from '../../core/strings/strings.ts';
import { parseQorDate } from '../../core/text/dates.ts';
import { durationOf, type Impairment } from '../impairment.ts';
import { extendableTo, faultInMoment, later, minutesBetween } from '../times.ts';

export const NO_EXTENSION = { minutes: 0, until: null as number | null };
type Chosen = typeof NO_EXTENSION;

export function extensionOf({ minutes, until }: Chosen, impairment: Impairment, now: number) {
  const start = minuteIn(impairment.startDate);
  const planned = start === undefined ? undefined : later(start, durationOf(impairment));
  const expected = minuteIn(impairment.estimatedDateRestored) ?? planned ?? now;
  const range = extendableTo(expected);
  const restored = until ?? later(expected, minutes);
  const more = until === null ? minutes : Math.max(0, minutesBetween(planned ?? expected, until));
  return {
    minutes: more,
    restored,
    /** Where the new end can lie. */
    range,
    fault: faultInMoment(restored, range) ?? (more === 0 ? STRINGS.CHOOSE_EXP_DURATION : undefined),
  };
}

/** Nobody chooses seconds: with those of the server, an hour more would be 59 minutes. */
const minuteIn = (text: string) => parseQorDate(text)?.setSeconds(0);
