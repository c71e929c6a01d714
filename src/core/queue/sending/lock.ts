/**
 * One send at a time, whatever windows are open. The lock is held for a few seconds, or as long as
 * one send takes. For a photo on a weak network that may be long, so the window that sends gives signs
 * of life; one that was frozen with the lock loses it, and its own send is broken off.
 */
import { IdleTimeout } from '../../../device/idle-timeout.ts';
import { CONST } from '../../constants.ts';
import { RequestFailure } from '../../requests/failure.ts';

const LOCK = 'send a queued call';
/** A window in the background may have one chance a minute to speak. */
const PATIENCE = 3 * CONST.ONE_MINUTE;

const windows = new BroadcastChannel('sending');

/** The `over` signal ends the waiting, and the sending with it. */
export async function exclusively<T>(
  send: (signal: AbortSignal) => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  const lost = new AbortController();
  const work = async () => {
    const life = setInterval(() => windows.postMessage('alive'), CONST.HALF_MINUTE);
    try {
      return await send(signal ? AbortSignal.any([signal, lost.signal]) : lost.signal);
    } finally {
      clearInterval(life);
    }
  };
  const idle = new IdleTimeout(PATIENCE, signal);
  windows.addEventListener('message', idle.restart);
  try {
    return await navigator.locks.request(LOCK, { signal: idle.signal }, work).catch((error) => {
      if (error !== idle.signal.reason || signal?.aborted) throw error;
      return navigator.locks.request(LOCK, { steal: true }, work);
    });
  } catch (error) {
    lost.abort();
    const isStolen = error instanceof DOMException && error.name === 'AbortError';
    throw isStolen ? new RequestFailure('timeout') : error;
  } finally {
    idle.clear();
    windows.removeEventListener('message', idle.restart);
  }
}
