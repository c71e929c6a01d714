/** Waiting that a signal ends at once. */

/** The answer of work that can't be broken off: it may go on, but nobody waits for it any more. */
export function unlessEnded<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason as Error);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    void work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

export function pause(milliseconds: number, signal: AbortSignal): Promise<void> {
  return unlessEnded(new Promise((resolve) => setTimeout(resolve, milliseconds)), signal);
}
