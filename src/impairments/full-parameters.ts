/**
 * Two people may extend an impairment until the same moment, while one of them has no network: once is enough.
 * One that was restored meanwhile stays restored.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { integer } from '../core/text/decode.ts';
import type { FullParameters } from '../records/save.ts';
import { durationOf, type Impairment } from './impairment.ts';
import { inHours } from './times.ts';

export const FULL_PARAMETERS: FullParameters<Impairment> = {
  // Not its end: phone and server may write that in different time zones.
  extendImpairent: (impairment) => ({
    duration: durationOf(impairment),
    status: impairment.status,
  }),
};

/** Less what others have extended it by; undefined when nothing is left. */
export function mergeExtension(
  server: Parameters,
  base: Parameters,
  own: Parameters,
): Parameters | undefined {
  if (server['status'] === 'Restored') return undefined;
  // An older version has kept no duration.
  const before = base['duration'] ?? server['duration'];
  const others = Math.max(0, integer(server['duration']) - integer(before));
  const wanted = integer(own['impDurationHours']) * 60 + integer(own['impDurationMins']);
  if (wanted <= others) return undefined;
  return { ...own, ...inHours(wanted - others, 'impDurationHours', 'impDurationMins') };
}
