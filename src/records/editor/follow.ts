/**
 * A record on screen is never older than it has to be. It is shown at once as the device has it,
 * and again whenever that copy changes; the server is asked when it opens and again once its unsent
 * changes have arrived there.
 */
import { onChanged } from '../../core/store/store.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';

export interface Source<T> {
  /** Where a record is kept. */
  readonly key: (id: string) => string;
  readonly read: (id: string) => Promise<T | undefined>;
  /** Reads it anew from the server, unless what is stored is newer. Undefined when the server has none. */
  readonly renew: (id: string, signal: AbortSignal) => Promise<T | undefined>;
  /** What else changes what is shown of it. */
  readonly also?: () => readonly string[];
}

/**
 * Shows the record until the signal ends: undefined first when the device doesn't have it. Done once
 * the server was asked and its answer is shown; what was not shown by then can't be had now.
 */
export async function follow<T extends { readonly serviceRequestId: string }>(
  { key, read, renew, also = () => [] }: Source<T>,
  id: string,
  show: (record: T | undefined) => unknown,
  signal: AbortSignal,
): Promise<void> {
  // A record that a phone created gets its real id while it is open.
  let keys: readonly string[] = [];
  let latest = 0;
  let shown: T | undefined;
  let drawn: Promise<void>;

  async function draw(): Promise<void> {
    const turn = (latest += 1);
    await drawUnlessOvertaken(turn);
    if (turn !== latest) await drawn;
  }

  async function drawUnlessOvertaken(turn: number): Promise<void> {
    const stored = await read(id);
    if (turn !== latest || signal.aborted) return;
    if (!stored && keys.length > 0) {
      // One that has left the device stays readable for whoever has it open; the server says why it left.
      void quietly(renew(id, signal));
      if (!shown) return;
    }
    shown = stored ?? shown;
    keys = [key(id), key(shown?.serviceRequestId ?? id)];
    await show(shown);
  }

  onChanged((changed) => {
    if ([...keys, ...also()].some((one) => changed.includes(one))) drawn = draw();
  }, signal);
  drawn = draw();
  await drawn;
  await keepFresh(
    () => renew(id, signal),
    signal,
    (one) => keys.includes(one),
  );
  await drawn;
}
