/**
 * Two phones that leave a basement together may take back what the other has changed. So some seconds after
 * the last change of a kind that tells all of something its record is read once: where a value is again what
 * it was before, the user's is told again, once. Whatever else has become of it stays.
 */
import { CONST } from '../core/constants.ts';
import {
  hasCalls,
  hasCallsInstant,
  makeCall,
  onQueue,
  unsentRecords,
} from '../core/queue/queue.ts';
import { prepareRebase } from '../core/queue/sending/rebase.ts';
import {
  acceptedChanges,
  forgetAccepted,
  type AcceptedChange,
} from '../core/queue/sending/accepted-changes.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { makeUpdateRequest } from '../core/reads/reads.ts';
import { isRecent } from '../core/recent.ts';
import { onOnline } from '../core/requests/online.ts';
import { judge } from '../core/requests/verdict.ts';
import { commit } from '../core/store/store.ts';
import { quietly } from '../sync/engine/failure.ts';
import { openNetwork } from '../sync/on-demand/mode.ts';

/** By then another phone has sent what it had asked for before. */
const SOON = CONST.TEN_SECONDS;
/**
 * Of three phones two have lost something: were they to look together, the same would happen again. But who
 * has seen a change and taken it back looks after the one that made it, and so has the last word.
 */
const sometimeSoon = () => SOON + Math.random() * CONST.FIVE_SECONDS;
/** What other phones had asked for before is there by then: from now on somebody has meant it. */
const LATE = 2 * CONST.ONE_MINUTE;

/** Until the signal ends; the client may have ended before it could look. */
export function repairLostUpdates(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function lookSoon(): void {
    clearTimeout(timer);
    if (!signal.aborted) timer = setTimeout(() => void quietly(lookAgain(signal)), sometimeSoon());
  }
  onQueue(({ type }) => {
    if (type === 'sent') lookSoon();
  }, signal);
  onOnline((online) => {
    if (online) lookSoon();
  }, signal);
  signal.addEventListener('abort', () => clearTimeout(timer));
  lookSoon();
}

async function lookAgain(signal: AbortSignal): Promise<void> {
  for (const change of await acceptedChanges()) await quietly(look(change, signal));
}

async function look(change: AcceptedChange, signal: AbortSignal): Promise<void> {
  const { write, at } = change;
  // What the user has changed since goes out first, and is looked at then.
  const isWaiting = async () => (await unsentRecords()).has(write.recordKey!);
  if (await isWaiting()) return;
  const isLost = isRecent(at, LATE) && (await isUpdateLost(write, signal));
  const isAlone = !(await hasCallsInstant(true));
  if ((await isWaiting()) || signal.aborted) return;
  // Another window may do the same: the second one to go out finds nothing to tell.
  await (isLost ? makeCall(write, [forgetAccepted(change)]) : commit([forgetAccepted(change)]));
  // The user has had it sent. What they keep back doesn't go along.
  if (isLost && isAlone) await openNetwork(hasCalls);
}

async function isUpdateLost(write: QueuedWrite, signal: AbortSignal): Promise<boolean> {
  const rebase = await prepareRebase(write);
  if (!rebase) return false;
  const reply = await makeUpdateRequest(rebase.request, signal);
  return judge(reply) === 'accepted' && (await rebase.complete(reply)) !== undefined;
}
