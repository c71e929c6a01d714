/**
 * Texts by key, kept on the device. A write is answered once it is on the disk, and a change gets
 * what is stored at that moment: none is lost, whichever tab it comes from.
 */
import type { StoreNames } from 'idb';
import { transact, type Tables, type Transaction } from './database.ts';
import { Listeners } from '../listeners.ts';

/** Gets the stored text and answers the new one; undefined stands for nothing stored. */
export type Change = (stored: string | undefined) => string | undefined;
/** Run in this order, in one transaction; a text in the place of a change is stored as it stands. */
export type Changes = readonly (readonly [key: string, change: Change | string])[];

export async function getKV(key: string, fallback = ''): Promise<string> {
  const [stored] = await getKVs([key]);
  return stored ?? fallback;
}

export function getKVs(keys: readonly string[]): Promise<(string | undefined)[]> {
  return transact(['values'], 'readonly', (transaction) =>
    Promise.all(keys.map((key) => transaction.objectStore('values').get(key))),
  );
}

export function setKV(key: string, value: string | number | boolean): Promise<void> {
  return commit([[key, String(value)]]);
}

export function delKV(key: string): Promise<void> {
  return update(key, () => undefined);
}

export function update(key: string, change: Change): Promise<void> {
  return commit([[key, change]]);
}

export async function commit(changes: Changes): Promise<void> {
  announce(
    await transact(['values'], 'readwrite', (transaction) => applyChanges(transaction, changes)),
  );
}

/** The changes as part of a larger transaction; `announce` the answered keys once it has completed. */
export async function applyChanges<N extends StoreNames<Tables>>(
  transaction: Transaction<N | 'values'>,
  changes: Changes,
): Promise<string[]> {
  const values = transaction.objectStore('values');
  const read = [...new Set(changes.flatMap(([key, change]) => (isText(change) ? [] : key)))];
  const texts = await Promise.all(read.map((key) => values.get(key)));
  const stored = new Map(read.map((key, index) => [key, texts[index]]));

  const changed = new Map(stored);
  for (const [key, change] of changes) {
    changed.set(key, isText(change) ? change : change(changed.get(key)));
  }
  for (const [key, text] of changed) {
    if (stored.has(key) && stored.get(key) === text) changed.delete(key);
  }
  await Promise.all(
    Array.from(changed, ([key, text]) =>
      text === undefined ? values.delete(key) : values.put(text, key),
    ),
  );
  return [...changed.keys()];
}

function isText(change: Change | string): change is string {
  return typeof change === 'string';
}

const changed = new Listeners<{ keys: readonly string[]; elsewhere: boolean }>();
const tabs = new BroadcastChannel('store');
tabs.addEventListener('message', ({ data }: MessageEvent<readonly string[]>) =>
  changed.tell({ keys: data, elsewhere: true }),
);

/** Says that these keys have changed: this tab and the others drop their copies. */
export function announce(keys: readonly string[]): void {
  if (keys.length === 0) return;
  changed.tell({ keys, elsewhere: false });
  tabs.postMessage(keys);
}

export function onChanged(
  listener: (keys: readonly string[], elsewhere: boolean) => void,
  signal?: AbortSignal,
): void {
  changed.add(({ keys, elsewhere }) => listener(keys, elsewhere), signal);
}
