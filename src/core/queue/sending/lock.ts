/**
 * Lets one window send at a time in each lane. The lock is held for a few seconds, or for the time that one call takes.
 * Since a photo may take long, the sending window reports that it is alive; one that the browser freezes, or
 * that is silent, loses the lock, and its request is aborted.
 */
import { awake, frozen } from '../../../device/frozen.ts';
import { IdleTimeout } from '../../../device/idle-timeout.ts';
import { CONST } from '../../constants.ts';
import { raceAbort } from '../../race-abort.ts';
import { RequestFailure } from '../../requests/failure.ts';
import type { Lane } from '../table.ts';

/** Browsers run the timers of a window in the background only once a minute. */
const PATIENCE = 3 * CONST.ONE_MINUTE;

/** Carries the name of the lane in which a window sends. */
const windows = new BroadcastChannel('sending');

/** The given signal ends the waiting for the lock, and what is sent under it. */
export async function exclusively<T>(
  lane: Lane,
  send: (signal: AbortSignal) => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  const lock = `send queued ${lane}`;
  const freezing = frozen();
  const over = signal ? AbortSignal.any([signal, freezing]) : freezing;
  const lost = new AbortController();
  const work = async () => {
    const life = setInterval(() => windows.postMessage(lane), CONST.HALF_MINUTE);
    try {
      return await raceAbort(send(AbortSignal.any([over, lost.signal])), freezing);
    } finally {
      clearInterval(life);
    }
  };
  const idle = new IdleTimeout(PATIENCE, over);
  const onAlive = ({ data }: MessageEvent) => {
    if (data === lane) idle.restart();
  };
  windows.addEventListener('message', onAlive);
  try {
    return await navigator.locks.request(lock, { signal: idle.signal }, work).catch((error) => {
      if (error !== idle.signal.reason || over.aborted) throw error;
      return navigator.locks.request(lock, { steal: true }, work);
    });
  } catch (error) {
    lost.abort();
    await awake();
    const isLost = error instanceof DOMException && error.name === 'AbortError';
    throw isLost ? new RequestFailure('timeout') : error;
  } finally {
    idle.clear();
    windows.removeEventListener('message', onAlive);
  }
}
