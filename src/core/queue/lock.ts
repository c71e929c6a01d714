/**
 * One send at a time, whatever windows are open. The lock is held for a few seconds, or as long as
 * one send takes; a window that was frozen with it loses it, and its own send is broken off.
 */
import { CONST } from '../constants.ts';
import { RequestFailure } from '../requests/failure.ts';

const LOCK = 'send a queued call';
/** Above the longest time-out of a request. */
const PATIENCE = CONST.FIVE_MINUTES + CONST.ONE_MINUTE;

export async function exclusively<T>(send: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const lost = new AbortController();
  const work = () => send(lost.signal);
  const patience = AbortSignal.timeout(PATIENCE);
  try {
    return await navigator.locks.request(LOCK, { signal: patience }, work).catch((error) => {
      if (error !== patience.reason) throw error;
      return navigator.locks.request(LOCK, { steal: true }, work);
    });
  } catch (error) {
    lost.abort();
    const isStolen = error instanceof DOMException && error.name === 'AbortError';
    throw isStolen ? new RequestFailure('timeout') : error;
  }
}
