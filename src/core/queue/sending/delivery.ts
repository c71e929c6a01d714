/**
 * Decides what happens to a call after each try to send it. It stays in the queue, and keeps its number, until it is
 * clear that the server refuses this very call. Meanwhile the first change holds up the others, but a call of the
 * pictures' lane is skipped: the next one is sent, and it backs off.
 *
 *     sent
 *     ├─ accepted ─────────────────────────▶ removed; the next call is sent
 *     ├─ others have decided otherwise ────▶ not sent: refused, or dropped if its author needn't know
 *     ├─ a photo or signature stalls ──────▶ skipped
 *     └─ any other answer, or none; a plain read then shows whether the server works
 *        ├─ it doesn't ────────────────────▶ all calls wait
 *        ├─ it does, but a photo or a signature gets no answer ─▶ skipped
 *        └─ it does: a failed try of this call
 *           ├─ fewer than three, or within half a minute ─▶ all changes wait; a call of the pictures' lane is skipped
 *           ├─ only the read for the rebase fails ─▶ sent without a rebase
 *           ├─ the server rejects it, or has accepted others since it was skipped first ─▶ refused
 *           └─ the server fails: a call of the pictures' lane is skipped; for a change, another one is sent as a probe
 *              ├─ that is answered ────────▶ sent once more, then refused
 *              └─ that fails, too, or there is none ─▶ all changes wait: the server takes none now
 *
 * Calls that depend on a refused one are refused with it.
 */
import { RequestFailure } from '../../requests/failure.ts';
import { isAnswer } from '../../requests/verdict.ts';
import { isServerWorking } from '../access.ts';
import { attempt, type Answer, type Ending, type SendContext } from './attempt.ts';
import { pickProbeCall } from './probe-call.ts';
import { withDependents } from '../dependents.ts';
import { emitQueueEvent, emitWriteEvent } from '../events.ts';
import { countTry, endRejection, isRetryLimitReached, MAX_TRIES } from './failed-tries.ts';
import { startBackoff, clearBackoff } from './photo-backoff.ts';
import { allRefused, deleteCalls, markSuperseded, moveToRefused } from '../refused.ts';
import {
  queuedCalls,
  nextCall,
  hasWaitingCalls,
  dequeue,
  noteOfCall,
  type Lane,
  type QueuedCall,
} from '../table.ts';
import { closesRecord, isSameRecord } from '../touched-parts.ts';
import type { Refusal } from '../unstored.ts';
import { createdPlaceholder, neededPlaceholders, sendsPicture } from '../write.ts';

interface Failure {
  readonly number: number;
  /** Such as `Status 500`; '' if no answer came. */
  readonly status: string;
  readonly reply: string;
}

const lastFailures: Partial<Record<Lane, Failure>> = {};

/** What the server has answered to this call, if that was the last one of its lane to fail. */
export function getLastFailure({ number, lane }: QueuedCall): Failure | undefined {
  const last = lastFailures[lane];
  return last?.number === number ? last : undefined;
}

/** Sends a call, and returns the next one. Throws the reason if all calls have to wait. */
export async function deliver(
  context: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const refused = await findRefusedDependency(context, call);
  if (refused) {
    const { reply = '', status, isConflict = false } = refused;
    // The user has seen that the record was refused. That it isn't closed either is worth a word of its own.
    const isSeen = !closesRecord(call.write);
    return refuse(context, call, {
      reply,
      ...(status !== undefined && { status }),
      isConflict,
      isSeen,
    });
  }
  const answer = await attempt(context, call);
  // Only here: a later try may skip the rebase, and be accepted although the server lacks the record.
  if (answer.verdict === 'accepted') endRejection(call.outline);
  return settle(context, call, answer);
}

function settle(context: SendContext, call: QueuedCall, answer: Answer, areOthersAnswered = false) {
  return answer.verdict === 'accepted'
    ? removeAccepted(context, call)
    : judgeFailure(context, call, answer, areOthersAnswered);
}

async function removeAccepted(
  context: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const { owner } = context;
  const { removed, next, isDrained, hasRefused } = await dequeue(context, call.number);
  acceptedCount += 1;
  forgetFailures(call);
  if (hasRefused) await markSuperseded(owner, call);
  if (removed) emitWriteEvent('sent', call);
  if (removed && isDrained) emitQueueEvent({ type: 'drained' });
  return next;
}

async function judgeFailure(
  context: SendContext,
  call: QueuedCall,
  { verdict, reply, failure, isNotSent }: Answer,
  areOthersAnswered: boolean,
): Promise<QueuedCall | undefined> {
  if (isEnding(verdict)) {
    await end(context.owner, call, verdict, reply);
    return nextCall(context);
  }
  const { number, lane } = call;
  const said = failure.reason === 'refused' ? failure.message : '';
  lastFailures[lane] = { number, status: said, reply: isNotSent ? '' : reply };
  const isPicture = sendsPicture(call.write);
  if (isPicture && failure.reason === 'timeout') return skip(context, call, failure);
  const isWorking = await isServerWorking();
  context.signal.throwIfAborted();
  if (!isWorking) throw failure;
  // The network may only be too weak for a picture.
  if (isPicture && verdict === 'no network') return skip(context, call, failure);

  const isRejected = verdict === 'rejected';
  const tries = await countTry(call, kindOfFailure(verdict, isNotSent));
  // The user may have deleted it meanwhile.
  if (!tries) return nextCall(context);
  // The session may have ended; it is renewed by now.
  if (tries.isFirst && (isRejected || verdict === 'dead session')) return call;
  // A weak network loses some.
  if (verdict === 'no network' && tries.count < MAX_TRIES) return call;
  const isLimitReached = isRetryLimitReached(tries);
  if (isLimitReached && isNotSent)
    return settle(context, call, await attempt(context, call, true), areOthersAnswered);

  const { status } = failure;
  const areOthersAccepted = acceptedCount > (acceptedBefore.get(number) ?? acceptedCount);
  if (isLimitReached && (isRejected || areOthersAnswered || areOthersAccepted)) {
    return refuse(context, call, reply ? { reply } : { status });
  }
  if (lane === 'pictures') {
    // Nothing was accepted since: perhaps it takes no changes at all.
    if (isLimitReached && !isPicture) emitQueueEvent({ type: 'declined' });
    return skip(context, call, failure);
  }
  if (!isLimitReached) throw failure;
  const probe = await sendProbe(context, call);
  if (!probe) {
    // The network may have gone meanwhile.
    if (await isServerWorking()) emitQueueEvent({ type: 'declined' });
    throw new RequestFailure('refused', status);
  }
  // Tenants have the later message by now, and must not get the earlier one after it.
  if (probe === 'overtook')
    return refuse(context, call, { ...(reply ? { reply } : { status }), isOvertaken: true });
  return settle(context, call, await attempt(context, call), true);
}

const kindOfFailure = (verdict: Answer['verdict'], isNotSent = false) =>
  verdict === 'rejected' ? 'rejections' : isNotSent ? 'failedReads' : 'troubles';

let acceptedCount = 0;
/**
 * How many calls were accepted when each one that was skipped first failed: if others got through since, it is at
 * fault.
 */
const acceptedBefore = new Map<number, number>();

function forgetFailures({ number }: QueuedCall): void {
  acceptedBefore.delete(number);
  clearBackoff(number);
}

/** Doesn't send a call of the pictures' lane again in this run. Returns the next one. */
async function skip(
  context: SendContext,
  { number, write }: QueuedCall,
  failure: RequestFailure,
): Promise<QueuedCall | undefined> {
  if (!acceptedBefore.has(number)) acceptedBefore.set(number, acceptedCount);
  context.skipped.set(number, failure);
  if (sendsPicture(write)) {
    startBackoff(number, failure);
    await noteOfCall(number, () => ({ isStuck: true }));
  }
  return nextCall(context);
}

/**
 * Sends another call to find out whether the server takes any. `overtook` if that was a later message to
 * tenants, which has arrived before this one; undefined if none was answered.
 */
async function sendProbe(
  context: SendContext,
  call: QueuedCall,
): Promise<'answered' | 'overtook' | undefined> {
  const other = await pickProbeCall(context, call);
  if (!other) return undefined;
  const { verdict, reply, isNotSent, failure } = await attemptProbe(context, other);
  if (isEnding(verdict)) {
    await end(context.owner, other, verdict, reply);
    return sendProbe(context, call);
  }
  if (verdict === 'no network' && sendsPicture(other.write)) {
    await skip(context, other, failure);
    return sendProbe(context, call);
  }
  if (verdict === 'accepted') {
    await removeAccepted(context, other);
    if (call.keepsOrder && other.keepsOrder) return 'overtook';
  }
  return isAnswer(verdict) && !isNotSent ? 'answered' : undefined;
}

/** Like any call, it is sent without a rebase in the end. It may be the only one left to try. */
async function attemptProbe(context: SendContext, other: QueuedCall): Promise<Answer> {
  const answer = await attempt(context, other);
  if (!answer.isNotSent) return answer;
  const tries = await countTry(other, kindOfFailure(answer.verdict, true));
  return tries && isRetryLimitReached(tries) ? attempt(context, other, true) : answer;
}

/** The refusal of a call that this one depends on. */
async function findRefusedDependency(
  { owner }: SendContext,
  { write, dependencies }: QueuedCall,
): Promise<Refusal | undefined> {
  const needed = neededPlaceholders(write);
  if (needed.length + dependencies.length === 0) return undefined;
  const refused = await allRefused(owner);
  return refused.find(
    ({ number, isSuperseded, outline }) =>
      (dependencies.includes(number) && !isSuperseded) ||
      needed.includes(createdPlaceholder(outline) ?? ''),
  );
}

const isEnding = (verdict: Answer['verdict']): verdict is Ending =>
  ['lost', 'conflict', 'dropped'].includes(verdict);

/** Takes a call out of the queue that is never sent. */
async function end(owner: string, call: QueuedCall, ending: Ending, reply: string): Promise<void> {
  if (ending === 'lost') return refuseWithDependents(owner, call, { isLost: true });
  if (ending === 'conflict') {
    const isSeen = await isClosedSince(owner, call);
    return refuseWithDependents(owner, call, { reply, isConflict: true, isSeen });
  }
  await deleteCalls([call]);
  await emitIfDrained(owner);
}

/** Whether its author has closed the record since: then it doesn't matter any more who has it, or had it on hold. */
async function isClosedSince(owner: string, { number, write }: QueuedCall): Promise<boolean> {
  const later = (await queuedCalls(owner)).filter((one) => one.number > number);
  return later.some(
    (one) => write && one.write && closesRecord(one.write) && isSameRecord(one.write, write),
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

/** What its author has created and deleted again needs no decision: those calls are deleted instead. */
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
  for (const one of calls) forgetFailures(one);
  await emitIfDrained(owner);
}

export async function emitIfDrained(owner: string): Promise<void> {
  if (!(await hasWaitingCalls(owner, 'changes'))) emitQueueEvent({ type: 'drained' });
}
