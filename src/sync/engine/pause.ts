/** A pause that ends at once when a signal aborts. */
import { raceAbort } from '../../core/race-abort.ts';
import { onForeground } from '../../kit/foreground.ts';

/**
 * Timers stop while a phone sleeps. If the time has passed when the user comes back, the pause ends at once.
 */
export async function pause(milliseconds: number, signal: AbortSignal): Promise<void> {
  const end = Date.now() + milliseconds;
  const controller = new AbortController();
  const elapsed = new Promise<void>((resolve) => {
    setTimeout(resolve, milliseconds);
    onForeground(() => Date.now() >= end && resolve(), controller.signal);
  });
  await raceAbort(elapsed, signal).finally(() => controller.abort());
}
