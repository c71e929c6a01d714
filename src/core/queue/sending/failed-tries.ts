/**
 * Counts failed tries of a call while the server works. Three are the limit, spread over at least half a
 * minute; after an hour they are forgotten.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import { transact, type Tries } from '../../store/database.ts';
import { tryStore } from '../../store/try-store.ts';

const MAX_TRIES = 3;
const MIN_DURATION = CONST.HALF_MINUTE;
const FORGOTTEN_AFTER = 60 * CONST.ONE_MINUTE;

/** When to try the last failed call again, so that the limit is reached as early as possible. */
let due = 0;

export function nextRetryAt(): number {
  return due;
}

/** Counts that a full disk couldn't store, by call and kind of failure. */
const triesInMemory = new Map<string, Tries>();

/** Counts a failed try. Undefined if the call is gone. */
export async function countTry(
  number: number,
  kind: 'noes' | 'troubles' | 'reads',
): Promise<Tries | undefined> {
  const name = `${number} ${kind}`;
  let tries: Tries | undefined;
  const keeping = transact(['calls'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const call = await calls.get(number);
    if (!call) return;
    const before = triesInMemory.get(name) ?? call[kind];
    tries =
      before && isRecent(before.since, FORGOTTEN_AFTER)
        ? { ...before, count: before.count + 1 }
        : { count: 1, since: Date.now() };
    await calls.put({ ...call, [kind]: tries }, number);
  });
  if (await tryStore(keeping)) triesInMemory.delete(name);
  else if (tries) triesInMemory.set(name, tries);
  due = tries && !isRetryLimitReached(tries) ? nextAfter(tries) : 0;
  return tries;
}

function nextAfter({ count, since }: Tries): number {
  const share = Math.min(1, count / (MAX_TRIES - 1));
  return Math.max(since + share * MIN_DURATION, Date.now() + CONST.FIVE_SECONDS);
}

export function isRetryLimitReached({ count, since }: Tries): boolean {
  return count >= MAX_TRIES && Date.now() - since >= MIN_DURATION;
}
