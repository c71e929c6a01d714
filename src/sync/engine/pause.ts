/** Waiting that a signal ends at once. */
import { onReturn } from '../../kit/return.ts';

/** The answer of work that can't be broken off: it may go on, but nobody waits for it any more. */
export function raceAbort<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason as Error);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    void work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

/** The timers of a phone stand still while it sleeps: whoever comes back to it later than that waits no more. */
export async function pause(milliseconds: number, signal: AbortSignal): Promise<void> {
  const end = Date.now() + milliseconds;
  const controller = new AbortController();
  const passing = new Promise<void>((resolve) => {
    setTimeout(resolve, milliseconds);
    onReturn(() => Date.now() >= end && resolve(), controller.signal);
  });
  await raceAbort(passing, signal).finally(() => controller.abort());
}
