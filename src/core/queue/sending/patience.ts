/**
 * How often a call gets another chance from a server that is in order otherwise: three times, in no
 * less than half a minute. What is older than an hour doesn't count.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import { transact, type Tries } from '../../store/database.ts';
import { tryStore } from '../../store/try-store.ts';

const ENOUGH = 3;
const AT_LEAST = CONST.HALF_MINUTE;
const AT_MOST = 60 * CONST.ONE_MINUTE;

/** When the last call that had a try in vain is due again, so that there are enough as soon as there may be. */
let due = 0;

export function nextRetryAt(): number {
  return due;
}

/** By number and kind: what a full disk could not take is known to this run only. */
const unkept = new Map<string, Tries>();

/** Counts one more time in vain. Undefined for a call that is no longer there. */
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
    const before = unkept.get(name) ?? call[kind];
    tries =
      before && isRecent(before.since, AT_MOST)
        ? { ...before, count: before.count + 1 }
        : { count: 1, since: Date.now() };
    await calls.put({ ...call, [kind]: tries }, number);
  });
  if (await tryStore(keeping)) unkept.delete(name);
  else if (tries) unkept.set(name, tries);
  due = tries && !isRetryLimitReached(tries) ? nextAfter(tries) : 0;
  return tries;
}

function nextAfter({ count, since }: Tries): number {
  const share = Math.min(1, count / (ENOUGH - 1));
  return Math.max(since + share * AT_LEAST, Date.now() + CONST.FIVE_SECONDS);
}

export function isRetryLimitReached({ count, since }: Tries): boolean {
  return count >= ENOUGH && Date.now() - since >= AT_LEAST;
}
