/**
 * Sends the waiting calls in two lanes, one at a time in each: changes in order, and pictures beside them. Any trouble
 * stops a lane until the next try; a picture that fails is only passed over.
 */
import { CONST } from '../../constants.ts';
import { logError } from '../../errors.ts';
import { modes } from '../../modes.ts';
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
import { nextCall, hasWaitingCalls, type Lane } from '../table.ts';
import { checkGate, onlyCalls } from './gate.ts';

/** In milliseconds, for which a window keeps the lock. */
const SLICE = 2 * CONST.SECOND;

let sending = Promise.resolve();

/** Resolves once no change is on its way. */
export const whenSettled = () => sending;

/**
 * Sends what waits: changes first, then pictures. Done once there is nothing left, or trouble, or the user has left;
 * without `includePictures`, as soon as that holds for the changes. It never fails.
 */
export async function drain(includePictures = true): Promise<void> {
  await (sending = drainChanges());
  const pictures = drainPictures();
  if (includePictures) await pictures;
}

const drainChanges = drainerOf('changes');
const drainPictures = drainerOf('pictures');

function drainerOf(lane: Lane): () => Promise<void> {
  /** Ends when its user leaves. */
  let running: { readonly done: Promise<void>; readonly signal: AbortSignal } | undefined;
  let asked = false;

  async function run(signal: AbortSignal): Promise<void> {
    // On a refresh or a log-out, all photos are tried.
    const isAsked = stay().aborted || (getPMO().syncMode === 'ON-DEMAND' && !modes.stopSync);
    const usesBackoff = lane === 'pictures' && !isAsked;
    // Each photo is tried once in a run, however many calls are added meanwhile.
    const skipped = usesBackoff ? photosInBackoff() : new Map<number, RequestFailure>();
    try {
      while (asked && !signal.aborted) {
        asked = false;
        await sendAll(lane, skipped);
      }
    } finally {
      if (running?.signal === signal) running = undefined;
    }
  }

  return () => {
    asked = true;
    const signal = queueUserSignal();
    if (!running || running.signal.aborted) {
      running = { signal, done: Promise.race([run(signal), ended(signal)]) };
    }
    return running.done;
  };
}

const ended = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    signal.addEventListener('abort', () => resolve(), { once: true });
  });

const nextTry: Partial<Record<Lane, ReturnType<typeof setTimeout>>> = {};

async function sendAll(lane: Lane, skipped: Map<number, RequestFailure>): Promise<void> {
  const isLeft = () => hasWaitingCalls(ownerOf(getPMO()), lane);
  try {
    // An empty lane needs neither a log-in nor the lock.
    if (await isLeft()) {
      while (await sendSome(lane, skipped));
      const failure = [...skipped.values()].at(-1);
      if (failure && (await isLeft())) throw failure;
    }
    resetQueueTime(lane);
  } catch (error) {
    const { reason, status } = asFailure(error);
    emitQueueEvent({ type: 'stopped', reason, status });
    // At most half a minute, even if the phone's clock was set back meanwhile.
    const wait = Math.min(nextRetryAt(lane) - Date.now(), CONST.HALF_MINUTE);
    clearTimeout(nextTry[lane]);
    if (wait > 0) nextTry[lane] = setTimeout(() => void drain(), wait);
  }
}

/** Callers such as the log-out can't do anything about a fault of the device: it is logged instead. */
function asFailure(error: unknown): RequestFailure {
  if (error instanceof RequestFailure) return error;
  if (!isStorageFull(error)) logError(error);
  return new RequestFailure('failed', 0, { cause: error });
}

/** Holds the lock for a moment only, so that other windows can send, too. True while calls are left. */
async function sendSome(lane: Lane, skipped: Map<number, RequestFailure>): Promise<boolean> {
  checkGate();
  const { owner, signal: over } = await authorize();
  const work = async (signal: AbortSignal) => {
    const context = {
      owner,
      lane,
      signal,
      skipped,
      get only() {
        return onlyCalls();
      },
    };
    const end = Date.now() + SLICE;
    let next = await nextCall(context);
    while (next && Date.now() < end) next = await deliver(context, next);
    return next !== undefined;
  };
  return exclusively(lane, work, over);
}
