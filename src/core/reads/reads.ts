/**
 * Reads that never overwrite what is still unsent. Whether writes wait is asked before the read and
 * again when its reply is stored: a reply that may be older than a change made on this device is
 * dropped, and the stored copy stays.
 *
 *     const since = await beginRead();
 *     const reply = await makeUpdateRequestSafe(getMyWorkOrders(true));
 *     const [stored] = await storeUnlessWritten(since, [[key, reply]]);
 */
import { transact } from '../store/database.ts';
import { modes } from '../modes.ts';
import { hasCalls, hasCallsInstant } from '../queue/queue.ts';
import { renewSession } from '../queue/users.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { announce, applySteps, VALUES, type Steps } from '../store/store.ts';
import type { RequestProps } from '../requests/builders.ts';
import { RequestFailure } from '../requests/failure.ts';
import { saysNo } from '../requests/reply.ts';
import { makeDirectRequest } from '../requests/send.ts';

/** Sends a read, and once more after a new login when the session has died, as it may overnight. */
export async function makeUpdateRequest(
  props: RequestProps,
  signal?: AbortSignal,
): Promise<string> {
  const session = getPMO();
  const reply = await makeDirectRequest(props, signal);
  if (!saysNo(reply) || !(await renewSession(session))) return reply;
  return makeDirectRequest(props, signal);
}

/** Sends a read unless writes wait. Queued photos hold none back. */
export async function makeUpdateRequestSafe(
  props: RequestProps,
  options: {
    /** Asks only what is stored, in place of letting the queue send first. */
    failInstantly?: boolean;
    /** Reads although the user has not asked for a refresh. */
    fireFfail?: boolean;
    signal?: AbortSignal;
  } = {},
): Promise<string> {
  const held = modes.stopSync && getPMO().syncMode === 'ON-DEMAND';
  if (held && !options.fireFfail) throw new RequestFailure('held');
  if (await (options.failInstantly ? hasCallsInstant() : hasCalls())) {
    throw new RequestFailure('pending');
  }
  return makeUpdateRequest(props, options.signal);
}

/** To be taken before a read is sent: the first call that its reply may not know of. */
export function beginRead(): Promise<number> {
  const owner = ownerOf(getPMO());
  return transact(['calls', 'written'], 'readonly', async (transaction) => {
    const unsent = await transaction.objectStore('calls').index('photo').getKey([owner, 0]);
    if (unsent !== undefined) return unsent;
    const written = transaction.objectStore('written').index('call');
    const last = await written.openKeyCursor(null, 'prev');
    return (last?.key ?? 0) + 1;
  });
}

/**
 * Stores replies, each a group of values that belong together; a group is dropped when one of its
 * values was changed by a write that the reply may not know of. Answers which were stored.
 */
export async function storeUnlessWritten(
  since: number,
  ...replies: readonly Steps[]
): Promise<boolean[]> {
  const { stored, keys } = await transact(
    ['written', ...VALUES],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('written').index('call');
      const written = new Set(await calls.getAllKeys(IDBKeyRange.lowerBound(since)));
      const stored = replies.map((changes) => changes.every(([key]) => !written.has(key)));
      const changes = replies.filter((_, index) => stored[index]).flat();
      return { stored, keys: await applySteps(transaction, changes) };
    },
    'relaxed',
  );
  announce(keys);
  return stored;
}
