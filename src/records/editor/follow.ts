/**
 * Keeps a record on screen up to date. The stored copy is shown at once, and again whenever it changes. The
 * server is asked when the record opens, and again once its unsent changes have arrived there.
 */
import { onChanged } from '../../core/store/store.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';

/** How records of a kind are read, from the device and anew from the server. */
export interface Renewable<T> {
  /** Where a record is kept. */
  readonly key: (id: string) => string;
  readonly read: (id: string) => Promise<T | undefined>;
  /** Reads it from the server, unless the stored copy is newer. Undefined if the server has none. */
  readonly renew: (id: string, signal: AbortSignal) => Promise<T | undefined>;
  /** Other store keys that the screen depends on. */
  readonly otherKeys?: () => readonly string[];
}

interface Followed {
  /** Resolves once the record is shown as it is stored now. */
  readonly drawn: () => Promise<void>;
  /** Resolves once the server's answer is shown. A record that isn't shown by then can't be read at the moment. */
  readonly renewed: Promise<void>;
}

/** Shows the record until the signal ends; `show` gets undefined if the device doesn't have it. */
export function follow<T extends { readonly serviceRequestId: string }>(
  { key, read, renew, otherKeys = () => [] }: Renewable<T>,
  id: string,
  show: (record: T | undefined) => unknown,
  signal: AbortSignal,
): Followed {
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
      // Removed from the device while open: it stays on screen, and the server says whether it still exists.
      void quietly(renew(id, signal));
      if (!shown) return;
    }
    shown = stored ?? shown;
    keys = [key(id), key(shown?.serviceRequestId ?? id)];
    await show(shown);
  }

  onChanged((changed) => {
    if ([...keys, ...otherKeys()].some((one) => changed.includes(one))) drawn = draw();
  }, signal);
  drawn = draw();

  async function keepRenewed(): Promise<void> {
    await drawn;
    await keepFresh(
      () => renew(id, signal),
      signal,
      (one) => keys.includes(one),
    );
    await drawn;
  }
  return { drawn: () => drawn, renewed: keepRenewed() };
}
