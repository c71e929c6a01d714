/** Which changes the server doesn't have: they are marked on every screen. */
import { getRefusedCalls, hasCallsInstant, onQueue, unsentRecords } from '../core/queue/queue.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { getPMO, ownerOf } from '../core/session/session.ts';
import { REFUSED, WAITING, type Badge } from '../kit/views/rows.ts';

/** Tells where the records are stored whose changes wait. */
export const onUnsent = tells(unsentRecords);

/** Tells whether any change waits. */
export const onWaiting = tells(() => hasCallsInstant());

/** Tells which changes the server has refused for good. */
export const onRefused = tells(async (): Promise<readonly QueuedWrite[]> => {
  const calls = await getRefusedCalls();
  return calls.flatMap(({ call }) => call ?? []);
});

/**
 * Now and whenever the queue has moved, until the signal ends. At first it says what was known last, or
 * a page that comes back would show for a moment that all is sent.
 */
function tells<T>(read: () => Promise<T>) {
  let known: { readonly owner: string; readonly now: T } | undefined;
  return (listener: (now: T) => void, signal: AbortSignal): Promise<void> => {
    let latest = 0;
    async function tell(): Promise<void> {
      const turn = (latest += 1);
      const owner = ownerOf(getPMO());
      const now = await read();
      known = { owner, now };
      if (turn === latest && !signal.aborted) listener(now);
    }
    onQueue(() => void tell(), signal);
    if (known?.owner === ownerOf(getPMO())) listener(known.now);
    return tell();
  };
}

/** What a row says of the record that is stored there. */
export function unsentBadges(
  key: string,
  unsent: ReadonlySet<string>,
  refused: ReadonlySet<string | undefined>,
): readonly Badge[] {
  return [...(unsent.has(key) ? [WAITING] : []), ...(refused.has(key) ? [REFUSED] : [])];
}
