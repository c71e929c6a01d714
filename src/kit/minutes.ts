/** Redraws what depends on the time of day. */
import { onForeground } from './foreground.ts';

const A_MINUTE = 60_000;

/** Called at every full minute, and when the client comes back into sight, until the signal ends. */
export function onMinute(draw: () => void, signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout>;
  function wait(): void {
    timer = setTimeout(
      () => {
        draw();
        wait();
      },
      A_MINUTE - (Date.now() % A_MINUTE),
    );
  }
  wait();
  signal.addEventListener('abort', () => clearTimeout(timer));
  onForeground(draw, signal);
}
