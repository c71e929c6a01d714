/** Waits that end at once when a signal aborts. */
import { onForeground } from '../../kit/foreground.ts';

/** Stops waiting when the signal aborts; the work itself goes on, since it can't be aborted. */
export function raceAbort<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason as Error);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    void work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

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
