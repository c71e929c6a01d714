/**
 * What becomes of the first call that waits. Whatever goes wrong, it stays first and goes out again
 * under the same number, until it is clear that the server means this call and no other. A photo holds
 * up nobody meanwhile: it goes last, after a restart, too, and less and less often.
 *
 *     it goes out
 *     ├─ taken ─────────────────────────────▶ removed; the next one
 *     ├─ a photo gets no answer in time ────▶ it goes last from then on; the next one
 *     └─ another answer, or none
 *        ├─ the server answers nothing else as it should ─▶ all wait
 *        ├─ it does, but a photo gets no answer ─▶ it goes last from then on; the next one
 *        └─ it does: that counts against the call
 *           ├─ fewer than three times, or in less than half a minute ─▶ all wait; a photo does so alone
 *           ├─ the server was only asked what it has of the record ─▶ it goes out as the phone knows it
 *           ├─ the server says no ──────────▶ set aside; the next one
 *           └─ it is in trouble, perhaps with all changes: another call goes out, if none was taken since
 *              ├─ that is answered ─▶ the first goes out once more; in vain: set aside; the next one
 *              └─ it isn't, or there is no other: no changes are taken now ─▶ all wait
 *
 * A new record that is set aside takes along whatever was done with it, and what the user will still do.
 */
import { RequestFailure } from '../../requests/failure.ts';
import { isAnswer } from '../../requests/verdict.ts';
import { isServerWorking } from '../access.ts';
import { attempt, type Answer, type SendContext } from './attempt.ts';
import { pickProbeCall } from './probe-call.ts';
import { withDependents } from '../dependents.ts';
import { emitQueueEvent, emitWriteEvent } from '../events.ts';
import { countTry, isRetryLimitReached } from './patience.ts';
import { startBackoff, clearBackoff } from './photo-backoff.ts';
import { allRefused, markSuperseded, moveToRefused, type Refusal } from '../refused.ts';
import {
  queuedCalls,
  nextCall,
  hasWaitingCalls,
  putLast,
  dequeue,
  type QueuedCall,
} from '../table.ts';
import { closesRecord } from '../touched-parts.ts';
import { createdPlaceholder, neededPlaceholders, photoOf } from '../write.ts';

let last = { number: 0, reply: '' };

/** What the server has replied to a call, if that was the last one that it didn't take. */
export function getLastReply(number: number): string {
  return last.number === number ? last.reply : '';
}

/** Sends a call, and answers the one that is first then. Fails with the reason why all wait. */
export async function deliver(
  turn: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const refused = await refusedBefore(turn, call);
  if (refused) {
    const { reply = '', status } = refused;
    // What is added to a refused record joins it without a word, but nobody may take one for over that isn't.
    const isTold = !closesRecord(call.write);
    return giveUp(turn, call, { reply, ...(status !== undefined && { status }), isTold });
  }
  return settle(turn, call, await attempt(turn, call));
}

function settle(turn: SendContext, call: QueuedCall, answer: Answer, isOnlyOne = false) {
  return answer.verdict === 'accepted' ? takeOff(turn, call) : weigh(turn, call, answer, isOnlyOne);
}

async function takeOff(turn: SendContext, call: QueuedCall): Promise<QueuedCall | undefined> {
  const { owner } = turn;
  const { removed, next, isOwing, hasRefused } = await dequeue(turn, call.number);
  taken += 1;
  if (hasRefused) await markSuperseded(owner, call);
  if (removed) emitWriteEvent('sent', call.write);
  if (removed && !isOwing) emitQueueEvent({ type: 'drained' });
  return next;
}

async function weigh(
  turn: SendContext,
  call: QueuedCall,
  { verdict, reply, failure, isNotSent: isUnread }: Answer,
  isOnlyOne: boolean,
): Promise<QueuedCall | undefined> {
  if (verdict === 'lost') return giveUp(turn, call, { isLost: true });
  if (!isUnread) last = { number: call.number, reply };
  const isPhoto = photoOf(call.write) !== undefined;
  if (isPhoto && failure.reason === 'timeout') return goPast(turn, call, failure);
  const isMeant = await isServerWorking();
  turn.signal.throwIfAborted();
  if (!isMeant) throw failure;
  // It may only be too much for a weak network.
  if (isPhoto && verdict === 'no network') return goPast(turn, call, failure);

  const isNo = verdict === 'rejected';
  const tries = await countTry(call.number, isUnread ? 'reads' : isNo ? 'noes' : 'troubles');
  // The user may have deleted it meanwhile.
  if (!tries) return nextCall(turn);
  // Only the session may have been dead.
  if (tries.count === 1 && (isNo || verdict === 'dead session')) return call;
  if (!isRetryLimitReached(tries)) {
    if (isPhoto) return goPast(turn, call, failure);
    throw failure;
  }
  if (isUnread) return settle(turn, call, await attempt(turn, call, true), isOnlyOne);

  const { status } = failure;
  const areOthersTaken = taken > (takenBefore.get(call.number) ?? taken);
  if (isNo || isOnlyOne || areOthersTaken) {
    return giveUp(turn, call, reply ? { reply } : { status });
  }
  if (!(await isOtherAnswered(turn, call))) {
    // The network may have gone meanwhile.
    if (await isServerWorking()) emitQueueEvent({ type: 'declined' });
    if (isPhoto) startBackoff(call.number, failure);
    throw new RequestFailure('refused', status);
  }
  return settle(turn, call, await attempt(turn, call), true);
}

/** How many the server has taken in this run: now, and when it first had trouble with a photo. */
let taken = 0;
const takenBefore = new Map<number, number>();

/** Has a photo go last, and not again in this round. Answers the one that is first then. */
async function goPast(
  turn: SendContext,
  { number }: QueuedCall,
  failure: RequestFailure,
): Promise<QueuedCall | undefined> {
  if (!takenBefore.has(number)) takenBefore.set(number, taken);
  turn.skipped.set(number, failure);
  startBackoff(number, failure);
  await putLast(number);
  return nextCall(turn);
}

/** Sends another before its turn. */
async function isOtherAnswered(turn: SendContext, call: QueuedCall): Promise<boolean> {
  const other = await pickProbeCall(turn, call);
  if (!other) return false;
  const { verdict, isNotSent: isUnread, failure } = await attempt(turn, other);
  const isTooMuch = verdict === 'no network' && photoOf(other.write) !== undefined;
  if (verdict === 'lost') await giveUp(turn, other, { isLost: true });
  if (isTooMuch) await goPast(turn, other, failure);
  if (verdict === 'lost' || isTooMuch) return isOtherAnswered(turn, call);
  if (verdict === 'accepted') await takeOff(turn, other);
  return isAnswer(verdict) && !isUnread;
}

/** What it hangs on, if the server has refused that. */
async function refusedBefore(
  { owner }: SendContext,
  { write, dependencies: after }: QueuedCall,
): Promise<Refusal | undefined> {
  const needed = neededPlaceholders(write);
  if (needed.length + after.length === 0) return undefined;
  const refused = await allRefused(owner);
  return refused.find(
    ({ number, isOutdated, write: one }) =>
      (after.includes(number) && !isOutdated) || needed.includes(createdPlaceholder(one) ?? ''),
  );
}

/** Sets a call aside, with all that hangs on it. */
async function giveUp(
  turn: SendContext,
  call: QueuedCall,
  end: Refusal,
): Promise<QueuedCall | undefined> {
  const { owner } = turn;
  const calls = withDependents(await queuedCalls(owner), call);
  await moveToRefused(calls, end);
  for (const { number } of calls) {
    takenBefore.delete(number);
    clearBackoff(number);
  }
  for (const { write } of calls) emitWriteEvent('refused', write);
  if (!(await hasWaitingCalls(owner, false))) emitQueueEvent({ type: 'drained' });
  return nextCall(turn);
}
