/**
 * Rebases extensions. If two users extend an impairment until the same moment, one of them without a network,
 * the time is added only once. An impairment that was restored meanwhile stays restored.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { integer } from '../core/text/decode.ts';
import type { FullParameters } from '../records/save.ts';
import { durationOf, type Impairment } from './impairment.ts';
import { inHours } from './times.ts';

export const FULL_PARAMETERS: FullParameters<Impairment> = {
  // The duration, not the end: phone and server may write that in different time zones.
  extendImpairent: (impairment) => ({
    duration: durationOf(impairment),
    status: impairment.status,
  }),
};

/** The extension without the time that others have added since; undefined if nothing is left. */
export function mergeExtension(
  server: Parameters,
  base: Parameters,
  own: Parameters,
): Parameters | undefined {
  if (server['status'] === 'Restored') return undefined;
  // Calls of an older version have no duration in their base.
  const before = base['duration'] ?? server['duration'];
  const others = Math.max(0, integer(server['duration']) - integer(before));
  const wanted = integer(own['impDurationHours']) * 60 + integer(own['impDurationMins']);
  if (wanted <= others) return undefined;
  return { ...own, ...inHours(wanted - others, 'impDurationHours', 'impDurationMins') };
}
