/** Redraws what depends on the time of day. */
import { CONST } from '../core/constants.ts';
import { onForeground } from './foreground.ts';

/** Called at every full minute, and when the client comes back into sight, until the signal ends. */
export function onMinute(draw: () => void, signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout>;
  function wait(): void {
    timer = setTimeout(
      () => {
        draw();
        wait();
      },
      CONST.ONE_MINUTE - (Date.now() % CONST.ONE_MINUTE),
    );
  }
  wait();
  signal.addEventListener('abort', () => clearTimeout(timer));
  onForeground(draw, signal);
}
