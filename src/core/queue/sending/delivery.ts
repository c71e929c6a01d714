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
import {
  allRefused,
  deleteCalls,
  markSuperseded,
  moveToRefused,
  type Refusal,
} from '../refused.ts';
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
  context: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const refused = await refusedBefore(context, call);
  if (refused) {
    const { reply = '', status } = refused;
    // What is added to a refused record joins it without a word, but nobody may take one for over that isn't.
    const isTold = !closesRecord(call.write);
    return refuse(context, call, { reply, ...(status !== undefined && { status }), isTold });
  }
  return settle(context, call, await attempt(context, call));
}

function settle(context: SendContext, call: QueuedCall, answer: Answer, isOnlyOne = false) {
  return answer.verdict === 'accepted'
    ? removeAccepted(context, call)
    : judgeFailure(context, call, answer, isOnlyOne);
}

async function removeAccepted(
  context: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const { owner } = context;
  const { removed, next, isOwing, hasRefused } = await dequeue(context, call.number);
  acceptedCount += 1;
  if (hasRefused) await markSuperseded(owner, call);
  if (removed) emitWriteEvent('sent', call);
  if (removed && !isOwing) emitQueueEvent({ type: 'drained' });
  return next;
}

async function judgeFailure(
  context: SendContext,
  call: QueuedCall,
  { verdict, reply, failure, isNotSent }: Answer,
  isOnlyOne: boolean,
): Promise<QueuedCall | undefined> {
  if (verdict === 'lost') return refuse(context, call, { isLost: true });
  if (!isNotSent) last = { number: call.number, reply };
  const isPhoto = photoOf(call.write) !== undefined;
  if (isPhoto && failure.reason === 'timeout') return skipPhoto(context, call, failure);
  const isMeant = await isServerWorking();
  context.signal.throwIfAborted();
  if (!isMeant) throw failure;
  // It may only be too much for a weak network.
  if (isPhoto && verdict === 'no network') return skipPhoto(context, call, failure);

  const isNo = verdict === 'rejected';
  const tries = await countTry(call.number, isNotSent ? 'reads' : isNo ? 'noes' : 'troubles');
  // The user may have deleted it meanwhile.
  if (!tries) return nextCall(context);
  // Only the session may have been dead.
  if (tries.count === 1 && (isNo || verdict === 'dead session')) return call;
  if (!isRetryLimitReached(tries)) {
    if (isPhoto) return skipPhoto(context, call, failure);
    throw failure;
  }
  if (isNotSent) return settle(context, call, await attempt(context, call, true), isOnlyOne);

  const { status } = failure;
  const areOthersTaken = acceptedCount > (acceptedBefore.get(call.number) ?? acceptedCount);
  if (isNo || isOnlyOne || areOthersTaken) {
    return refuse(context, call, reply ? { reply } : { status });
  }
  const probe = await sendProbe(context, call);
  if (!probe) {
    // The network may have gone meanwhile.
    if (await isServerWorking()) emitQueueEvent({ type: 'declined' });
    if (isPhoto) startBackoff(call.number, failure);
    throw new RequestFailure('refused', status);
  }
  // Tenants have a later message by now, which this one must not follow.
  if (probe === 'overtook') return refuse(context, call, reply ? { reply } : { status });
  return settle(context, call, await attempt(context, call), true);
}

/** How many the server has taken in this run: now, and when it first had trouble with a photo. */
let acceptedCount = 0;
const acceptedBefore = new Map<number, number>();

/** Has a photo go last, and not again in this round. Answers the one that is first then. */
async function skipPhoto(
  context: SendContext,
  { number }: QueuedCall,
  failure: RequestFailure,
): Promise<QueuedCall | undefined> {
  if (!acceptedBefore.has(number)) acceptedBefore.set(number, acceptedCount);
  context.skipped.set(number, failure);
  startBackoff(number, failure);
  await putLast(number);
  return nextCall(context);
}

/**
 * Sends another before its turn. `overtook` when both are messages to tenants and the later one has arrived;
 * undefined when none was answered.
 */
async function sendProbe(
  context: SendContext,
  call: QueuedCall,
): Promise<'answered' | 'overtook' | undefined> {
  const other = await pickProbeCall(context, call);
  if (!other) return undefined;
  const { verdict, isNotSent, failure } = await attempt(context, other);
  const isTooLargeForNetwork = verdict === 'no network' && photoOf(other.write) !== undefined;
  if (verdict === 'lost') await refuse(context, other, { isLost: true });
  if (isTooLargeForNetwork) await skipPhoto(context, other, failure);
  if (verdict === 'lost' || isTooLargeForNetwork) return sendProbe(context, call);
  if (verdict === 'accepted') {
    await removeAccepted(context, other);
    if (call.keepsOrder && other.keepsOrder) return 'overtook';
  }
  return isAnswer(verdict) && !isNotSent ? 'answered' : undefined;
}

/** What it hangs on, if the server has refused that. */
async function refusedBefore(
  { owner }: SendContext,
  { write, dependencies }: QueuedCall,
): Promise<Refusal | undefined> {
  const needed = neededPlaceholders(write);
  if (needed.length + dependencies.length === 0) return undefined;
  const refused = await allRefused(owner);
  return refused.find(
    ({ number, isOutdated, outline }) =>
      (dependencies.includes(number) && !isOutdated) ||
      needed.includes(createdPlaceholder(outline) ?? ''),
  );
}

async function refuse(
  context: SendContext,
  call: QueuedCall,
  refusal: Refusal,
): Promise<QueuedCall | undefined> {
  await refuseWithDependents(context.owner, call, refusal);
  return nextCall(context);
}

/** Sets a call aside, with all that hangs on it. Of something new that its author has deleted since, nothing stays. */
export async function refuseWithDependents(
  owner: string,
  call: QueuedCall,
  refusal: Refusal,
): Promise<void> {
  const calls = withDependents(await queuedCalls(owner), call);
  const created = createdPlaceholder(call.outline);
  if (created && calls.some(({ write }) => write?.deletes === created)) await deleteCalls(calls);
  else {
    await moveToRefused(calls, refusal);
    for (const one of calls) emitWriteEvent('refused', one);
  }
  for (const { number } of calls) {
    acceptedBefore.delete(number);
    clearBackoff(number);
  }
  if (!(await hasWaitingCalls(owner, false))) emitQueueEvent({ type: 'drained' });
}
