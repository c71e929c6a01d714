/**
 * An extension of an impairment: the user chooses either the additional minutes or the new end. The other
 * follows from the present record, which colleagues may have extended meanwhile.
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
    /** The range for the new end. */
    range,
    fault: faultInMoment(restored, range) ?? (more === 0 ? STRINGS.CHOOSE_EXP_DURATION : undefined),
  };
}

/** Without the server's seconds: the user can't choose any, and an hour more would be 59 minutes. */
const minuteIn = (text: string) => parseQorDate(text)?.setSeconds(0);
