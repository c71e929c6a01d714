/**
 * Keeps slow photos and signatures from blocking the queue. One that takes long is sent last from then on, and
 * all photos for the next ten minutes. One that makes no progress is aborted as soon as a change waits, but for
 * another photo only after two minutes. One that moves goes on; only while the user waits for their changes does
 * it give way to smaller ones.
 */
import { CONST } from '../../constants.ts';
import { modes } from '../../modes.ts';
import { isRecent } from '../../recent.ts';
import type { RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { getPMO } from '../../session/session.ts';
import { onQueue, emitQueueEvent } from '../events.ts';
import { nextCall, putLast, type QueuedCall, type QueueView } from '../table.ts';
import { photoOf, sendsPicture } from '../write.ts';

const LONG = 20 * CONST.SECOND;
/**
 * On a weak network an upload may show no progress for minutes, since browsers count data as sent that still
 * waits in the phone.
 */
const PATIENCE = CONST.FIVE_MINUTES;
/** The same for a photo that others wait for: on that network they would stall, too, and all be sent twice. */
const PATIENCE_OF_PHOTOS = 2 * CONST.ONE_MINUTE;
/** On a network that is slow for one photo, the next ones are slow, too. */
const STAYS_SLOW = 10 * CONST.ONE_MINUTE;

let photosLastSince = -Infinity;
onQueue((event) => {
  const isSlow = event.type === 'slow' && !event.wasSlow;
  if (isSlow || event.type === 'awaited') photosLastSince = Date.now();
});

/**
 * Whether changes are sent before all photos for now, even if they were made later. In ON-DEMAND mode the user
 * always waits for them.
 */
export const arePhotosLast = () =>
  getPMO().syncMode !== 'AUTO' || isRecent(photosLastSince, STAYS_SLOW);

/** How often each call has given way. Each time costs the data that were sent, and it must arrive some day. */
const timesGivenWay = new Map<number, number>();
const MOST_TIMES = 3;

/** The upload was aborted in favour of smaller changes: it is sent again right after them. */
export class GaveWay extends RequestFailure {
  constructor() {
    super('timeout');
  }
}

interface Watch {
  /** Aborts the upload in favour of other calls. */
  readonly signal: AbortSignal;
  /** For the upload's request. */
  readonly props: Required<Pick<RequestProps, 'idleTimeout' | 'onProgress'>>;
  end(): void;
}

/** What the rules for an upload have in common. */
interface Upload extends QueuedCall {
  readonly controller: AbortController;
  /** Ends with the upload. */
  readonly signal: AbortSignal;
  /** The next call but for this one. Photos come last. */
  readonly findNext: () => Promise<QueuedCall | undefined>;
}

/** Watches the upload of a photo or a signature. */
export function watchPicture(view: QueueView, call: QueuedCall): Watch {
  const { number, isLate } = call;
  const controller = new AbortController();
  const over = new AbortController();
  const skipped = new Map([...view.skipped, [number, undefined] as const]);
  const upload: Upload = {
    ...call,
    controller,
    signal: over.signal,
    // In ON-DEMAND mode photos are sent in the background after a refresh, but only once: one that gave way to a
    // change made since would wait for the next refresh.
    findNext: async () =>
      modes.stopSync ? undefined : nextCall({ ...view, skipped, photosLast: true }),
  };
  if (isLate) emitQueueEvent({ type: 'slow', number, wasSlow: true });
  after(LONG, over.signal, async () => {
    await putLast(number);
    emitQueueEvent({ type: 'slow', number });
  });
  giveWayToAwaited(upload);
  onQueue((event) => {
    const isDeleted = event.type === 'deleted' && event.number === number;
    if (isDeleted) controller.abort(new RequestFailure('timeout'));
  }, over.signal);
  return {
    signal: controller.signal,
    props: { idleTimeout: PATIENCE, onProgress: abortWhenStalled(upload) },
    end: () => over.abort(),
  };
}

/** Aborts an upload without progress once others wait. Returns what to call at each progress. */
function abortWhenStalled(upload: Upload): () => void {
  const { number, isLate, controller, signal, findNext } = upload;
  /** In milliseconds; 0 while something moves. */
  let stalledFor = 0;
  let progress = new AbortController();

  async function abortForOthers(): Promise<void> {
    const next = await findNext();
    const isWorthIt = !photoOf(next?.write) || stalledFor >= PATIENCE_OF_PHOTOS;
    if (!stalledFor || !next || next.isLate || !isWorthIt) return;
    emitQueueEvent({ type: 'slow', number });
    controller.abort(new RequestFailure('timeout'));
  }

  function onProgress(): void {
    stalledFor = 0;
    progress.abort();
    progress = new AbortController();
    // A late one gives way sooner.
    for (const time of [isLate ? CONST.FIVE_SECONDS : LONG, PATIENCE_OF_PHOTOS]) {
      after(time, progress.signal, () => {
        stalledFor = time;
        return abortForOthers();
      });
    }
  }

  onProgress();
  signal.addEventListener('abort', () => progress.abort());
  onQueue(({ type }) => {
    if (type === 'kept' && stalledFor) void abortForOthers();
  }, signal);
  return onProgress;
}

/** Aborts an upload that moves in favour of smaller changes, as soon as the user waits for these. */
function giveWayToAwaited({ number, write, controller, signal, findNext }: Upload): void {
  // One that is quick needn't be sent twice.
  const notQuick = new Promise<void>((resolve) => after(CONST.FIVE_SECONDS, signal, resolve));

  async function giveWay(): Promise<void> {
    await notQuick;
    const times = timesGivenWay.get(number) ?? 0;
    const next = await findNext();
    const isOver = controller.signal.aborted || times >= MOST_TIMES;
    if (isOver || !next || sendsPicture(next.write)) return;
    timesGivenWay.set(number, times + 1);
    // Photos are sent last for now, but a signature would be sent again at once.
    if (!photoOf(write)) await putLast(number);
    controller.abort(new GaveWay());
  }

  onQueue(({ type }) => {
    if (type === 'awaited') void giveWay();
  }, signal);
}

/** Runs this after some time, unless the signal ends before. */
function after(milliseconds: number, signal: AbortSignal, run: () => void | Promise<void>): void {
  const timer = setTimeout(() => void run(), milliseconds);
  signal.addEventListener('abort', () => clearTimeout(timer));
}
