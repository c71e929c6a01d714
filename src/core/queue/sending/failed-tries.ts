/**
 * Counts failed tries of a call while the server works. Three are the limit, spread over at least half a
 * minute; after an hour they are forgotten. Calls about the same record share that half minute: if the server
 * has lost the record, it rejects them all.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { Tries } from '../../store/database.ts';
import { noteOfCall, type Lane, type QueuedCall } from '../table.ts';
import type { Outline } from '../write.ts';

export const MAX_TRIES = 3;
const MIN_DURATION = CONST.HALF_MINUTE;
const FORGOTTEN_AFTER = CONST.ONE_HOUR;

/** When to try the last failed call of each lane again, so that the limit is reached as early as possible. */
const due: Record<Lane, number> = { changes: 0, pictures: 0 };

export const nextRetryAt = (lane: Lane): number => due[lane];

/** The record whose changes the server rejects: since when, and when it did so last. */
let rejected = { recordKey: '', since: 0, last: 0 };

/** Call this when a change was accepted. */
export function endRejection({ recordKey }: Outline): void {
  if (recordKey === rejected.recordKey) rejected = { recordKey: '', since: 0, last: 0 };
}

/**
 * If the server has just rejected another change of the same record, this one counts as tried twice. The session was
 * checked then, so one more try is enough.
 */
function firstTry(recordKey: string | undefined, kind: Failure): Tries {
  const isRejected =
    kind === 'rejections' &&
    recordKey === rejected.recordKey &&
    isRecent(rejected.last, MIN_DURATION);
  return isRejected
    ? { count: MAX_TRIES - 1, since: rejected.since }
    : { count: 1, since: Date.now() };
}

type Failure =
  /** The server has rejected the call, or doesn't have its record. */
  | 'rejections'
  /** It has failed at the call. */
  | 'troubles'
  /** It has failed at reading the record for the rebase. */
  | 'failedReads';

interface Counted extends Tries {
  readonly isFirst: boolean;
}

/** Counts a failed try. Undefined if the call is gone. */
export async function countTry(
  { number, lane, outline: { recordKey } }: Pick<QueuedCall, 'number' | 'lane' | 'outline'>,
  kind: Failure,
): Promise<Counted | undefined> {
  let tries: Counted | undefined;
  await noteOfCall(number, ({ [kind]: before }) => {
    const isFirst = !before || !isRecent(before.since, FORGOTTEN_AFTER);
    const counted = isFirst ? firstTry(recordKey, kind) : { ...before, count: before.count + 1 };
    tries = { ...counted, isFirst };
    return { [kind]: counted };
  });
  if (tries && recordKey && kind === 'rejections')
    rejected = { recordKey, since: tries.since, last: Date.now() };
  due[lane] = tries && !isRetryLimitReached(tries) ? nextAfter(tries) : 0;
  return tries;
}

function nextAfter({ count, since }: Tries): number {
  const share = Math.min(1, count / (MAX_TRIES - 1));
  return Math.max(since + share * MIN_DURATION, Date.now() + CONST.FIVE_SECONDS);
}

export function isRetryLimitReached({ count, since }: Tries): boolean {
  return count >= MAX_TRIES && Date.now() - since >= MIN_DURATION;
}
