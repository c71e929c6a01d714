/** Asks the queue to send every half minute, from login to log-out: nothing else says that a server is back. */
import { CONST } from '../constants.ts';
import { drain } from './sending.ts';

let stop = new AbortController();

export function startPump(): void {
  stopPump();
  stop = new AbortController();
  const pump = () => void drain();
  const timer = setInterval(pump, CONST.HALF_MINUTE);
  stop.signal.addEventListener('abort', () => clearInterval(timer));
  addEventListener('online', pump, { signal: stop.signal });
  pump();
}

export function stopPump(): void {
  stop.abort();
}
