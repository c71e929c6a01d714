/**
 * Sends the waiting calls in order, one at a time. Any trouble stops the queue until the next try; only a
 * photo lets the others go ahead.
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
import { nextRetryAt } from './failed-tries.ts';
import { photosInBackoff } from './photo-backoff.ts';
import { arePhotosLast } from './slow-photo.ts';
import { nextCall, hasWaitingCalls } from '../table.ts';
import { checkGate, onlyCalls } from './gate.ts';

/** In milliseconds, for which a window keeps the lock. */
const SLICE = 2 * CONST.SECOND;

/** Ends when its user leaves. */
let running: { readonly done: Promise<void>; readonly signal: AbortSignal } | undefined;
let asked = false;
let nextTry: ReturnType<typeof setTimeout> | undefined;
let lastTrouble = '';

/** Why the first waiting call couldn't be sent. */
export function getLastTrouble(): string {
  return lastTrouble;
}

/** Done once nothing waits any more, or there is trouble, or the user has left. It never fails. */
export function drain(): Promise<void> {
  asked = true;
  const signal = queueUserSignal();
  if (!running || running.signal.aborted) {
    running = { signal, done: Promise.race([run(signal), ended(signal)]) };
  }
  return running.done;
}

async function run(signal: AbortSignal): Promise<void> {
  // On a refresh or a log-out, all photos are tried.
  const usesBackoff = getPMO().syncMode === 'AUTO' && !stay().aborted;
  // Each photo is tried once in a run, however many calls are added meanwhile.
  const skipped = usesBackoff ? photosInBackoff() : new Map<number, RequestFailure>();
  try {
    while (asked && !signal.aborted) {
      asked = false;
      await sendAll(skipped);
    }
  } finally {
    if (running?.signal === signal) running = undefined;
  }
}

const ended = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    signal.addEventListener('abort', () => resolve(), { once: true });
  });

async function sendAll(skipped: Map<number, RequestFailure>): Promise<void> {
  clearTimeout(nextTry);
  try {
    // An empty queue needs neither a log-in nor the lock.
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
    // At most half a minute, even if the phone's clock was set back meanwhile.
    const wait = Math.min(nextRetryAt() - Date.now(), CONST.HALF_MINUTE);
    if (wait > 0) nextTry = setTimeout(() => void drain(), wait);
  }
}

/** Callers such as the log-out can't do anything about a fault of the device: it is logged instead. */
function asFailure(error: unknown): RequestFailure {
  if (error instanceof RequestFailure) return error;
  if (!isStorageFull(error)) logError(error);
  return new RequestFailure('failed', 0, { cause: error });
}

/** Holds the lock for a moment only, so that other windows can send, too. True while calls are left. */
async function sendSome(skipped: Map<number, RequestFailure>): Promise<boolean> {
  checkGate();
  const { owner, isLeaving, signal: over } = await authorize();
  return exclusively(async (signal) => {
    const context = {
      owner,
      signal,
      skipped,
      // Asked before each call: a photo may have been slow since.
      get photosLast() {
        return isLeaving || arePhotosLast();
      },
      get only() {
        return onlyCalls();
      },
    };
    const end = Date.now() + SLICE;
    let next = await nextCall(context);
    while (next && Date.now() < end) next = await deliver(context, next);
    return next !== undefined;
  }, over);
}
