/**
 * Rebases changes of impairments. If two users extend one until the same moment, one of them without a network,
 * the time is added only once. One that was restored meanwhile isn't extended, and a task that others have
 * linked meanwhile stays linked.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { integer } from '../core/text/decode.ts';
import type { Conflict } from '../core/queue/sending/rebase.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import type { FullParameters, Rebasing } from '../records/save.ts';
import { durationOf, type Impairment } from './impairment.ts';
import { inHours } from './times.ts';

export const FULL_PARAMETERS: FullParameters<Impairment> = {
  // The duration, not the end: phone and server may write that in different time zones.
  extendImpairent: (impairment) => ({
    duration: durationOf(impairment),
    status: impairment.status,
  }),
  resolveImpairment: ({ status }) => ({ status }),
  saveLinkedTask: linkedTaskOf,
  removeLinkedTask: linkedTaskOf,
};

function linkedTaskOf({ linkedTaskId }: Impairment) {
  return { linkedTaskId };
}

/** What others have decided since, if the user's own decision no longer holds. */
function conflictWith(
  { status, linkedTaskId, linkedTaskName }: Impairment,
  { base = {}, parameters: { fsbmt, linkedTaskNum = '' } }: QueuedWrite,
): Conflict | undefined {
  if (status === 'Restored' && 'status' in base)
    return { words: 'It is restored already.', isSettled: fsbmt === 'resolveImpairment' };
  const isRelinked = 'linkedTaskId' in base && linkedTaskId !== String(base['linkedTaskId']);
  if (!isRelinked) return undefined;
  return {
    words: linkedTaskId
      ? `The task #${linkedTaskId} ${linkedTaskName} is linked now.`
      : 'No task is linked any more.',
    isSettled: linkedTaskId === String(linkedTaskNum),
  };
}

/**
 * An extension without the time that others have added since; undefined if nothing is left. All other changes
 * stay as they are.
 */
export function mergeImpairment(
  server: Parameters,
  base: Parameters,
  own: Parameters,
): Parameters | undefined {
  if (!('impDurationHours' in own)) return own;
  const before = integer(base['duration']);
  const others = Math.max(0, integer(server['duration']) - before);
  const added = integer(own['impDurationHours']) * 60 + integer(own['impDurationMins']);
  // If the user's extension before this one was refused, `base` has the duration from before both, and `own` the one
  // from between them: the time of both is added.
  const refused = integer(own['duration'] ?? before) - before;
  const wanted = refused + added;
  if (wanted <= others) return undefined;
  return { ...own, ...inHours(wanted - others, 'impDurationHours', 'impDurationMins') };
}

export const REBASING: Rebasing<Impairment> = {
  fullParameters: FULL_PARAMETERS,
  compareOnly: ['duration', 'status', 'linkedTaskId'],
  merge: mergeImpairment,
  conflict: conflictWith,
  mustNotRepeat: () => true,
};
