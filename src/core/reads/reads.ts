/**
 * Reads that never overwrite the user's own changes. Before a read is sent, `beginRead` notes which of them the reply
 * may lack. When the reply is stored, the values that they have changed are kept.
 */
import { PICTURE, transact } from '../store/database.ts';
import { renewSession } from '../queue/access.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { announce, applyOps, VALUES, type StoreOps } from '../store/store.ts';
import { isStorageFull } from '../store/try-store.ts';
import type { RequestProps } from '../requests/builders.ts';
import { RequestFailure } from '../requests/failure.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { judge } from '../requests/verdict.ts';
import { NoRoomForData } from './failure.ts';

/** Sends a read. If the session has expired, as it does overnight, it logs in and sends the read again. */
export async function makeUpdateRequest(
  props: RequestProps,
  signal?: AbortSignal,
): Promise<string> {
  const session = getPMO();
  try {
    const reply = await makeDirectRequest(props, signal);
    if (judge(reply) !== 'rejected' || !(await renewSession(session))) return reply;
  } catch (error) {
    const isDead = error instanceof RequestFailure && judge(error) === 'dead session';
    if (!isDead || !(await renewSession(session))) throw error;
  }
  return makeDirectRequest(props, signal);
}

/** Which of the user's changes a reply may lack. */
interface Lacking {
  /** The number of the first one: it may lack all later ones, too. */
  readonly first: number;
  /** Closings and the like may wait for a picture while later changes are sent: the keys of what they have changed. */
  readonly held: readonly string[];
}

/** Call it before a read is sent. */
export function beginRead(): Promise<Lacking> {
  const owner = ownerOf(getPMO());
  return transact(['calls', 'written'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('picture');
    // A photo changes no value that a read would replace.
    const [unsent, waiting] = await Promise.all([
      calls.getKey([owner, PICTURE.none]),
      calls.getAll([owner, PICTURE.other]),
    ]);
    const last = await transaction.objectStore('written').index('call').openKeyCursor(null, 'prev');
    return {
      first: unsent ?? (last?.key ?? 0) + 1,
      held: waiting.flatMap(({ valueKeys = [] }) => valueKeys),
    };
  });
}

/**
 * Whether the stored value of a key is newer than the reply: a call has changed it that the reply may lack.
 * With `own`, also true for a record that was created here and refused, since the server never has it.
 */
type IsNewer = (key: string, also?: 'own') => boolean;

/**
 * Values that belong together: none of them is stored if the user has changed one since. Or a function that
 * finds out by `isNewer`, and returns what to store.
 */
export type Group = StoreOps | ((isNewer: IsNewer) => StoreOps);

/** Values that are independent of each other: only those that the user has changed since aren't stored. */
export function eachUnlessWritten(ops: StoreOps): Group {
  return (isNewer) => ops.filter(([key]) => !isNewer(key));
}

const opsOf = (group: Group, isNewer: IsNewer): StoreOps => {
  if (typeof group === 'function') return group(isNewer);
  return group.some(([key]) => isNewer(key, 'own')) ? [] : group;
};

/** By key: when the read was sent whose reply is stored there. */
const askedAt = new Map<string, number>();

/**
 * Leaves the groups out if the value of this key was stored from a read that was sent later. On a slow
 * network an older reply can arrive after a newer one.
 */
export function unlessOvertaken(key: string, asked: number, ...groups: readonly Group[]): Group {
  return (isNewer) => {
    if (asked < (askedAt.get(key) ?? 0)) return [];
    askedAt.set(key, asked);
    return groups.flatMap((group) => opsOf(group, isNewer));
  };
}

/** Stores loaded data in one transaction. */
export async function storeUnlessWritten(
  { first, held }: Lacking,
  ...groups: readonly Group[]
): Promise<void> {
  const storing = transact(['written', 'refused', ...VALUES], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('written').index('call');
    const refused = transaction.objectStore('refused').index('createdKey');
    const [changedKeys, refusedRecords] = await Promise.all([
      calls.getAllKeys(IDBKeyRange.lowerBound(first)),
      refused.getAll(),
    ]);
    const written = new Set([...held, ...changedKeys]);
    const own = new Set(refusedRecords.map(({ createdKey }) => createdKey));
    const isNewer: IsNewer = (key, also) => written.has(key) || (also === 'own' && own.has(key));
    return applyOps(
      transaction,
      groups.flatMap((group) => opsOf(group, isNewer)),
    );
  });
  const changed = await storing.catch((error: unknown) => {
    throw isStorageFull(error) ? new NoRoomForData(error) : error;
  });
  announce(changed);
}
