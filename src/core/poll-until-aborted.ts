/**
 * Asks now, whenever the network comes or goes, and every half minute until the signal ends: nothing
 * else says that a server is back. One question at a time; what happens meanwhile leads to another.
 */
import { CONST } from './constants.ts';

export function pollUntilAborted(ask: () => Promise<unknown>, signal: AbortSignal): void {
  let isDue = false;
  let isAsking = false;
  async function again(): Promise<void> {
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
  const begin = () => void again();
  const timer = setInterval(begin, CONST.HALF_MINUTE);
  signal.addEventListener('abort', () => clearInterval(timer));
  for (const change of ['online', 'offline']) addEventListener(change, begin, { signal });
  begin();
}
