/** Which changes the server doesn't have: they are marked on every screen. */
import { getRefusedCalls, hasCallsInstant, onQueue, unsentRecords } from '../core/queue/queue.ts';
import type { QueuedWrite } from '../core/queue/write.ts';

/** Tells where the records are stored whose changes wait. */
export const onUnsent = tells(unsentRecords);

/** Tells whether any change waits. */
export const onWaiting = tells(() => hasCallsInstant());

/** Tells which changes the server has refused for good. */
export const onRefused = tells(async (): Promise<readonly QueuedWrite[]> => {
  const calls = await getRefusedCalls();
  return calls.flatMap(({ call }) => call ?? []);
});

/** Now and whenever the queue has moved, until the signal ends. */
function tells<T>(read: () => Promise<T>) {
  return (listener: (now: T) => void, signal: AbortSignal): Promise<void> => {
    let latest = 0;
    async function tell(): Promise<void> {
      const turn = (latest += 1);
      const now = await read();
      if (turn === latest && !signal.aborted) listener(now);
    }
    onQueue(() => void tell(), signal);
    return tell();
  };
}
