/** For tests of what becomes of a change that the server says no to. */
import { onTestFinished, vi } from 'vitest';
import { hasCalls } from '../core/queue/queue.ts';

/** Done once nothing waits any more: a no counts after the server has stayed with it for half a minute. */
export async function untilNoneWaits(): Promise<void> {
  const clock = vi.spyOn(Date, 'now');
  onTestFinished(() => clock.mockRestore());
  for (let minutes = 1; await hasCalls(); minutes += 1) {
    clock.mockReturnValue(performance.timeOrigin + performance.now() + minutes * 60_000);
  }
}
