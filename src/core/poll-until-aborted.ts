/**
 * Calls `ask` now, every half minute, and whenever the browser goes online or offline, until the signal
 * aborts: nothing else says that a server is back. Calls don't overlap; an event during one leads to another.
 */
import { CONST } from './constants.ts';

export function pollUntilAborted(ask: () => Promise<unknown>, signal: AbortSignal): void {
  let isDue = false;
  let isAsking = false;
  async function poll(): Promise<void> {
    isDue = true;
    if (isAsking) return;
    isAsking = true;
    try {
      while (isDue && !signal.aborted) {
        isDue = false;
        await ask();
      }
    } finally {
      isAsking = false;
    }
  }
  const begin = () => void poll();
  const timer = setInterval(begin, CONST.HALF_MINUTE);
  signal.addEventListener('abort', () => clearInterval(timer));
  for (const change of ['online', 'offline']) addEventListener(change, begin, { signal });
  begin();
}
