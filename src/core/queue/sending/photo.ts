/**
 * A photo that is never answered holds up nothing that could go instead. One that takes long goes last from
 * then on, and once nothing of it moves any more it gives way to whatever else waits.
 */
import { CONST } from '../../constants.ts';
import type { RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { onQueue, emitQueueEvent } from '../events.ts';
import { nextCall, putLast, type QueuedCall, type QueueView } from '../table.ts';
import { photoOf } from '../write.ts';

const LONG = 20 * CONST.SECOND;
/** Browsers call sent what still waits in the phone: on a weak network nothing seems to move for minutes. */
const PATIENCE = CONST.FIVE_MINUTES;

interface PhotoWatch {
  /** Ends when the photo gives way. */
  readonly signal: AbortSignal;
  /** For its request. */
  readonly props: Required<Pick<RequestProps, 'idleTimeout' | 'onProgress'>>;
  end(): void;
}

export function watchPhoto(view: QueueView, { number, write, isLate }: QueuedCall): PhotoWatch {
  const hopeless = new AbortController();
  const done = new AbortController();
  // It had its chance: whoever comes now need not wait as long.
  const patience = isLate ? CONST.FIVE_SECONDS : LONG;
  const others: QueueView = { ...view, skipped: new Map([...view.skipped, [number, undefined]]) };
  let isStill = false;
  let timer: ReturnType<typeof setTimeout>;
  const onProgress = () => {
    isStill = false;
    clearTimeout(timer);
    timer = setTimeout(() => {
      isStill = true;
      void giveWay();
    }, patience);
  };
  const giveWay = async () => {
    const next = await nextCall(others);
    if (isStill && next && !next.isLate) hopeless.abort(new RequestFailure('timeout'));
  };
  const takesLong = async () => {
    if (!isLate) await putLast(number);
    emitQueueEvent({ type: 'slow' });
  };
  const late = setTimeout(() => void takesLong(), isLate ? 0 : LONG);
  onQueue((news) => {
    if (news.type === 'kept' && isStill) void giveWay();
    const isDeleted = news.type === 'deleted' && news.photo === photoOf(write);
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
