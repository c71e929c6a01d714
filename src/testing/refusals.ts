/** For tests of refused changes. */
import { onTestFinished, vi } from 'vitest';
import { hasCalls } from '../core/queue/queue.ts';

/**
 * Resolves once the queue is empty. Turns the clock forward, since a refusal only counts after half a minute
 * of retries.
 */
export async function untilNoneWaits(): Promise<void> {
  const clock = vi.spyOn(Date, 'now');
  onTestFinished(() => clock.mockRestore());
  for (let minutes = 1; await hasCalls(); minutes += 1) {
    clock.mockReturnValue(performance.timeOrigin + performance.now() + minutes * 60_000);
  }
}
