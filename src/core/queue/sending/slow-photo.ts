/**
 * Keeps slow photos and signatures from blocking the queue. One that takes long is sent last from then on, and
 * all photos for the next ten minutes. One that makes no progress is aborted as soon as another call waits.
 * One that moves goes on; only while the user waits for their changes does it give way to smaller ones.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { onQueue, emitQueueEvent } from '../events.ts';
import { nextCall, putLast, type QueuedCall, type QueueView } from '../table.ts';
import { sendsPicture } from '../write.ts';

const LONG = 20 * CONST.SECOND;
/**
 * On a weak network an upload may show no progress for minutes, since browsers count data as sent that still
 * waits in the phone.
 */
const PATIENCE = CONST.FIVE_MINUTES;
/** On a network that is slow for one photo, the next ones are slow, too. */
const STAYS_SLOW = 10 * CONST.ONE_MINUTE;

let photosLastSince = -Infinity;
onQueue((event) => {
  const isSlow = event.type === 'slow' && !event.wasSlow;
  if (isSlow || event.type === 'awaited') photosLastSince = Date.now();
});

/** Whether changes are sent before all photos for now, even if they were made later. */
export const arePhotosLast = () => isRecent(photosLastSince, STAYS_SLOW);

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
export function watchPicture(view: QueueView, { number, isLate }: QueuedCall): Watch {
  const hopeless = new AbortController();
  const done = new AbortController();
  // A late one gives way sooner.
  const patience = isLate ? CONST.FIVE_SECONDS : LONG;
  const others: QueueView = { ...view, skipped: new Map([...view.skipped, [number, undefined]]) };
  let isStalled = false;
  let timer: ReturnType<typeof setTimeout>;
  const onProgress = () => {
    isStalled = false;
    clearTimeout(timer);
    timer = setTimeout(() => {
      isStalled = true;
      void abortForOthers();
    }, patience);
  };
  const abortForOthers = async () => {
    const next = await nextCall(others);
    if (isStalled && next && !next.isLate) hopeless.abort(new RequestFailure('timeout'));
  };
  if (isLate) emitQueueEvent({ type: 'slow', wasSlow: true });
  const markSlow = async () => {
    await putLast(number);
    emitQueueEvent({ type: 'slow' });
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
    const next = await nextCall({ ...others, photosLast: true });
    const isOver = hopeless.signal.aborted || times >= MOST_TIMES;
    if (isOver || !next || sendsPicture(next.write)) return;
    timesGivenWay.set(number, times + 1);
    hopeless.abort(new GaveWay());
  };
  onQueue((event) => {
    if (event.type === 'kept' && isStalled) void abortForOthers();
    if (event.type === 'awaited') void giveWay();
    const isDeleted = event.type === 'deleted' && event.number === number;
    if (isDeleted) hopeless.abort(new RequestFailure('timeout'));
  }, done.signal);
  onProgress();
  return {
    signal: hopeless.signal,
    props: { idleTimeout: PATIENCE, onProgress },
    end() {
      for (const one of [timer, late, quick]) clearTimeout(one);
      done.abort();
    },
  };
}
