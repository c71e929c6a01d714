/**
 * Two people may extend an impairment until the same moment, while one of them has no network: once is enough.
 * One that was restored meanwhile stays restored.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { parseQorDate } from '../core/text/dates.ts';
import { integer, text } from '../core/text/decode.ts';
import type { FullParameters } from '../records/save.ts';
import type { Impairment } from './impairment.ts';
import { inHours, minutesBetween } from './times.ts';

export const FULL_PARAMETERS: FullParameters<Impairment> = {
  extendImpairent: ({ estimatedDateRestored: end, status }) => ({ end, status }),
};

/** Less what others have added to the end that was extended here; undefined when nothing is left. */
export function mergeExtension(
  now: Parameters,
  before: Parameters,
  told: Parameters,
): Parameters | undefined {
  if (now['status'] === 'Restored') return undefined;
  const [end, known] = [now, before].map((one) => parseQorDate(text(one['end']))?.getTime());
  const others = end && known ? Math.max(0, minutesBetween(known, end)) : 0;
  const wanted = integer(told['impDurationHours']) * 60 + integer(told['impDurationMins']);
  if (wanted <= others) return undefined;
  return { ...told, ...inHours(wanted - others, 'impDurationHours', 'impDurationMins') };
}
