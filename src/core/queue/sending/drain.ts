/**
 * Sends what waits, in order: the first call goes out, and only once the server has taken it does the
 * next one follow. What stands in the way makes all wait, until somebody asks again; only a photo doesn't.
 */
import { CONST } from '../../constants.ts';
import { logError } from '../../errors.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { getPMO, ownerOf } from '../../session/session.ts';
import { stay } from '../../session/stay.ts';
import { isStorageFull } from '../../store/try-store.ts';
import { authorize, queueUserSignal } from '../access.ts';
import { resetQueueTime } from './attempt.ts';
import { deliver } from './delivery.ts';
import { exclusively } from './lock.ts';
import { emitQueueEvent } from '../events.ts';
import { nextRetryAt } from './patience.ts';
import { photosInBackoff } from './photo-backoff.ts';
import { nextCall, hasWaitingCalls } from '../table.ts';
import { checkGate } from './gate.ts';

const SLICE = 2 * CONST.SECOND;

/** For one user; it ends with them. */
let running: { readonly done: Promise<void>; readonly over: AbortSignal } | undefined;
let asked = false;
let nextTry: ReturnType<typeof setTimeout> | undefined;
let lastTrouble = '';

/** What is wrong with the first call that waits. */
export function getLastTrouble(): string {
  return lastTrouble;
}

/** Sends until nothing waits, or something stands in the way, or the user has left; done then. It never fails. */
export function drain(): Promise<void> {
  asked = true;
  const signal = queueUserSignal();
  if (!running || running.over.aborted) {
    running = { over: signal, done: Promise.race([run(signal), ended(signal)]) };
  }
  return running.done;
}

async function run(signal: AbortSignal): Promise<void> {
  // Whoever asks for a refresh, or has logged out, wants all of their photos tried.
  const usesBackoff = getPMO().syncMode === 'AUTO' && !stay().aborted;
  // A photo has one chance in a run, however much comes meanwhile.
  const skipped = usesBackoff ? photosInBackoff() : new Map<number, RequestFailure>();
  try {
    while (asked && !signal.aborted) {
      asked = false;
      await sendAll(skipped);
    }
  } finally {
    if (running?.over === signal) running = undefined;
  }
}

const ended = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    signal.addEventListener('abort', () => resolve(), { once: true });
  });

async function sendAll(skipped: Map<number, RequestFailure>): Promise<void> {
  clearTimeout(nextTry);
  try {
    // Asked first, so that an empty queue waits for no login and no other window.
    if (await hasWaitingCalls(ownerOf(getPMO()), true)) {
      while (await sendSome(skipped));
      const failure = [...skipped.values()].at(-1);
      if (failure && (await hasWaitingCalls(ownerOf(getPMO()), true))) throw failure;
    }
    resetQueueTime();
    lastTrouble = '';
  } catch (error) {
    const { reason, status, message } = asFailure(error);
    lastTrouble = reason === 'refused' ? message : '';
    emitQueueEvent({ type: 'stopped', reason, status });
    // Others needn't wait any longer than it takes to know whether the server means it, however far the
    // phone's time was set back since.
    const wait = Math.min(nextRetryAt() - Date.now(), CONST.HALF_MINUTE);
    if (wait > 0) nextTry = setTimeout(() => void drain(), wait);
  }
}

/** Whoever lets the queue send, such as a log-out, can do nothing about a fault of the device. */
function asFailure(error: unknown): RequestFailure {
  if (error instanceof RequestFailure) return error;
  if (!isStorageFull(error)) logError(error);
  return new RequestFailure('failed', 0, { cause: error });
}

/** Sends under one lock for a moment, then lets other windows have their turn. Answers whether calls are left. */
async function sendSome(skipped: Map<number, RequestFailure>): Promise<boolean> {
  checkGate();
  const { owner, isHasty: photosLast, signal: over } = await authorize();
  return exclusively(async (signal) => {
    const context = { owner, photosLast, signal, skipped };
    const end = Date.now() + SLICE;
    let next = await nextCall(context);
    while (next && Date.now() < end) next = await deliver(context, next);
    return next !== undefined;
  }, over);
}
