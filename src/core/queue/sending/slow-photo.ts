/**
 * Keeps slow photos from blocking the queue. One that takes long is sent last from then on. One that makes no
 * progress is aborted as soon as another call waits.
 */
import { CONST } from '../../constants.ts';
import type { RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { onQueue, emitQueueEvent } from '../events.ts';
import { nextCall, putLast, type QueuedCall, type QueueView } from '../table.ts';
import { photoOf } from '../write.ts';

const LONG = 20 * CONST.SECOND;
/**
 * On a weak network an upload may show no progress for minutes, since browsers count data as sent that still
 * waits in the phone.
 */
const PATIENCE = CONST.FIVE_MINUTES;

interface PhotoWatch {
  /** Aborts the upload in favour of other calls. */
  readonly signal: AbortSignal;
  /** For the upload's request. */
  readonly props: Required<Pick<RequestProps, 'idleTimeout' | 'onProgress'>>;
  end(): void;
}

export function watchPhoto(view: QueueView, { number, write, isLate }: QueuedCall): PhotoWatch {
  const hopeless = new AbortController();
  const done = new AbortController();
  // A late photo gives way sooner.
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
  const markSlow = async () => {
    if (!isLate) await putLast(number);
    emitQueueEvent({ type: 'slow' });
  };
  const late = setTimeout(() => void markSlow(), isLate ? 0 : LONG);
  onQueue((event) => {
    if (event.type === 'kept' && isStalled) void abortForOthers();
    const isDeleted = event.type === 'deleted' && event.photo === photoOf(write);
    if (isDeleted) hopeless.abort(new RequestFailure('timeout'));
  }, done.signal);
  onProgress();
  return {
    signal: hopeless.signal,
    props: { idleTimeout: PATIENCE, onProgress },
    end() {
      clearTimeout(timer);
      clearTimeout(late);
      done.abort();
    },
  };
}
