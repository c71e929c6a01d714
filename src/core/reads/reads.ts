/**
 * Reads that never take back what the user has changed. What a reply may not know of yet is asked for
 * before the read is sent, and compared when the reply is stored: the newer copy stays.
 */
import { transact } from '../store/database.ts';
import { renewSession } from '../queue/user-switch.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { announce, applyOps, VALUES, type StoreOps } from '../store/store.ts';
import { isStorageFull } from '../store/try-store.ts';
import type { RequestProps } from '../requests/builders.ts';
import { RequestFailure } from '../requests/failure.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { judge } from '../requests/verdict.ts';
import { NoRoomForData } from './failure.ts';

/** Sends a read, and once more after a new login when the session has died, as it may overnight. */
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

/** To be taken before a read is sent: the first call that its reply may not know of. */
export function beginRead(): Promise<number> {
  const owner = ownerOf(getPMO());
  return transact(['calls', 'written'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('photo');
    const unsent = await Promise.all([calls.getKey([owner, 0]), calls.getKey([owner, 2])]);
    const first = Math.min(...unsent.map((number = Infinity) => number));
    if (first < Infinity) return first;
    const written = transaction.objectStore('written').index('call');
    const last = await written.openKeyCursor(null, 'prev');
    return (last?.key ?? 0) + 1;
  });
}

/**
 * Whether a write that the reply may not know of has changed what is stored under a key. A record that
 * was made here and refused is the user's `own`: no reply will ever know of it.
 */
type IsNewer = (key: string, also?: 'own') => boolean;

/**
 * Values that belong together: they are stored unless one of them is newer. Or a function that is told
 * which are, and leaves those alone itself.
 */
export type Group = StoreOps | ((isNewer: IsNewer) => StoreOps);

/** Values that don't depend on each other: those that were changed stay, and the others are stored. */
export function eachUnlessWritten(steps: StoreOps): Group {
  return (isNewer) => steps.filter(([key]) => !isNewer(key));
}

const opsOf = (group: Group, isNewer: IsNewer): StoreOps => {
  if (typeof group === 'function') return group(isNewer);
  return group.some(([key]) => isNewer(key, 'own')) ? [] : group;
};

/** By key: when this page has asked for the answer that is stored there. */
const askedAt = new Map<string, number>();

/**
 * For the value under this key, and what belongs to it. On a slow network answers overtake each other: one that
 * was asked for earlier than what is stored already is older, and is left out.
 */
export function unlessOvertaken(key: string, asked: number, ...groups: readonly Group[]): Group {
  return (isNewer) => {
    if (asked < (askedAt.get(key) ?? 0)) return [];
    askedAt.set(key, asked);
    return groups.flatMap((group) => opsOf(group, isNewer));
  };
}

/** Stores what was read, in one transaction. */
export async function storeUnlessWritten(
  since: number,
  ...groups: readonly Group[]
): Promise<void> {
  const storing = transact(
    ['written', 'refused', ...VALUES],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('written').index('call');
      const refused = transaction.objectStore('refused').index('owns');
      const [later, created] = await Promise.all([
        calls.getAllKeys(IDBKeyRange.lowerBound(since)),
        refused.getAll(),
      ]);
      const written = new Set(later);
      const own = new Set(created.map(({ owns }) => owns));
      const isNewer: IsNewer = (key, also) => written.has(key) || (also === 'own' && own.has(key));
      return applyOps(
        transaction,
        groups.flatMap((group) => opsOf(group, isNewer)),
      );
    },
    'relaxed',
  );
  const changed = await storing.catch((error: unknown) => {
    throw isStorageFull(error) ? new NoRoomForData(error) : error;
  });
  announce(changed);
}
