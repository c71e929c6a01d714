/** Which stored values hold changes that the server doesn't have yet: they are marked on every screen. */
import { transact } from '../core/store/database.ts';
import { onQueue } from '../core/queue/queue.ts';
import { beginRead } from '../core/reads/reads.ts';

/** Tells their keys now and whenever the queue has moved, until the signal ends. */
export function onUnsent(
  listener: (keys: ReadonlySet<string>) => void,
  signal: AbortSignal,
): Promise<void> {
  let latest = 0;
  async function tell(): Promise<void> {
    const turn = (latest += 1);
    const keys = await unsentKeys();
    if (turn === latest && !signal.aborted) listener(keys);
  }
  onQueue(() => void tell(), signal);
  return tell();
}

async function unsentKeys(): Promise<ReadonlySet<string>> {
  const since = await beginRead();
  const keys = await transact(['written'], 'readonly', (transaction) =>
    transaction.objectStore('written').index('call').getAllKeys(IDBKeyRange.lowerBound(since)),
  );
  return new Set(keys);
}
