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

/** Watches the upload of a photo or a signature. */
export function watchPicture(view: QueueView, { number, write, isLate }: QueuedCall): Watch {
  const upload = new AbortController();
  const done = new AbortController();
  // A late one gives way sooner.
  const patience = isLate ? CONST.FIVE_SECONDS : LONG;
  const others: QueueView = {
    ...view,
    skipped: new Map([...view.skipped, [number, undefined]]),
    photosLast: true,
  };
  /** In milliseconds; 0 while something moves. */
  let stalledFor = 0;
  let timers: ReturnType<typeof setTimeout>[] = [];
  const onProgress = () => {
    stalledFor = 0;
    timers.forEach(clearTimeout);
    timers = [patience, PATIENCE_OF_PHOTOS].map((time) =>
      setTimeout(() => {
        stalledFor = time;
        void abortForOthers();
      }, time),
    );
  };
  // In ON-DEMAND mode photos are sent in the background after a refresh, but only once: one that gave way to a
  // change made since would wait for the next refresh.
  const findNext = async () => (modes.stopSync ? undefined : nextCall(others));
  const abortForOthers = async () => {
    const next = await findNext();
    const isWorthIt = !photoOf(next?.write) || stalledFor >= PATIENCE_OF_PHOTOS;
    if (!stalledFor || !next || next.isLate || !isWorthIt) return;
    emitQueueEvent({ type: 'slow', number });
    upload.abort(new RequestFailure('timeout'));
  };
  if (isLate) emitQueueEvent({ type: 'slow', number, wasSlow: true });
  const markSlow = async () => {
    await putLast(number);
    emitQueueEvent({ type: 'slow', number });
  };
  const late = setTimeout(() => void markSlow(), LONG);
  // One that is quick needn't be sent twice.
  let quick: ReturnType<typeof setTimeout>;
  const notQuick = new Promise<void>((resolve) => {
    quick = setTimeout(resolve, CONST.FIVE_SECONDS);
  });
  const giveWay = async () => {
    await notQuick;
    const times = timesGivenWay.get(number) ?? 0;
    const next = await findNext();
    const isOver = upload.signal.aborted || times >= MOST_TIMES;
    if (isOver || !next || sendsPicture(next.write)) return;
    timesGivenWay.set(number, times + 1);
    // Photos are sent last for now, but a signature would be sent again at once.
    if (!photoOf(write)) await putLast(number);
    upload.abort(new GaveWay());
  };
  onQueue((event) => {
    if (event.type === 'kept' && stalledFor) void abortForOthers();
    if (event.type === 'awaited') void giveWay();
    const isDeleted = event.type === 'deleted' && event.number === number;
    if (isDeleted) upload.abort(new RequestFailure('timeout'));
  }, done.signal);
  onProgress();
  return {
    signal: upload.signal,
    props: { idleTimeout: PATIENCE, onProgress },
    end() {
      for (const one of [...timers, late, quick]) clearTimeout(one);
      done.abort();
    },
  };
}
