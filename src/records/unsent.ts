/** Which records hold changes that the server doesn't have yet: they are marked on every screen. */
import { onQueue, unsentRecords } from '../core/queue/queue.ts';

/** Tells where they are stored, now and whenever the queue has moved, until the signal ends. */
export function onUnsent(
  listener: (keys: ReadonlySet<string>) => void,
  signal: AbortSignal,
): Promise<void> {
  let latest = 0;
  async function tell(): Promise<void> {
    const turn = (latest += 1);
    const keys = await unsentRecords();
    if (turn === latest && !signal.aborted) listener(keys);
  }
  onQueue(() => void tell(), signal);
  return tell();
}
