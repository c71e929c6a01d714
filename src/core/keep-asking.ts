/**
 * Asks now, whenever the network comes or goes, and every half minute until the signal ends: nothing
 * else says that a server is back.
 */
import { CONST } from './constants.ts';

export function keepAsking(ask: () => unknown, signal: AbortSignal): void {
  const again = () => void ask();
  const timer = setInterval(again, CONST.HALF_MINUTE);
  signal.addEventListener('abort', () => clearInterval(timer));
  for (const change of ['online', 'offline']) addEventListener(change, again, { signal });
  again();
}
