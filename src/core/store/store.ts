/**
 * The key-value store: texts by key, on the device. A write resolves when it is on the disk. An update gets
 * the value as it is stored at that moment, so that changes by several windows don't overwrite each other.
 */
import { hear } from '../windows.ts';
import type { StoreNames } from 'idb';
import {
  checkWhole,
  getMany,
  putMany,
  transact,
  type Tables,
  type Transaction,
} from './database.ts';
import { Listeners } from '../listeners.ts';
import { keptCode } from './change-codes.ts';

/** Gets the stored text and returns the new one. Undefined means that nothing is stored. */
type Update = (stored: string | undefined) => string | undefined;

/** Stores, updates or removes one value. `code` is the server's change code of the new value. */
export type StoreOp = readonly [key: string, value: string | Update, code?: string];
/** Operations that are applied in this order, in one transaction. */
export type StoreOps = readonly StoreOp[];

/** The tables that the operations need in their transaction. */
export const VALUES = ['values', 'codes'] as const;

export async function getKV(key: string, fallback = ''): Promise<string> {
  const [stored] = await getKVs([key]);
  return stored ?? fallback;
}

/** Reads that begin at the same moment share a transaction, which costs more than many texts. */
let batch: { readonly keys: string[]; readonly texts: ReturnType<typeof getKVs> } | undefined;

export async function getKVs(keys: readonly string[]): Promise<(string | undefined)[]> {
  batch ??= { keys: [], texts: Promise.resolve().then(readBatch) };
  const { keys: batchKeys, texts } = batch;
  const from = batchKeys.length;
  batchKeys.push(...keys);
  return (await texts).slice(from, from + keys.length);
}

function readBatch(): ReturnType<typeof getKVs> {
  const { keys } = batch!;
  batch = undefined;
  return transact(['values'], 'readonly', (transaction) =>
    getMany(transaction.objectStore('values'), keys),
  );
}

/** Whether something is stored under the key, without reading it. */
export async function hasKV(key: string): Promise<boolean> {
  const found = await transact(['values'], 'readonly', (transaction) =>
    transaction.objectStore('values').getKey(key),
  );
  return found !== undefined;
}

const KEYS_AT_ONCE = 250;

/** All stored keys, in parts, so that other transactions don't wait for long. */
export async function* storedKeys(): AsyncGenerator<readonly string[]> {
  for (let last: string | undefined = ''; last !== undefined;) {
    const remaining = IDBKeyRange.lowerBound(last, true);
    const keys = await transact(['values'], 'readonly', (transaction) =>
      transaction.objectStore('values').getAllKeys(remaining, KEYS_AT_ONCE),
    );
    yield keys;
    last = keys.at(-1);
  }
}

/** For each prefix, all stored keys that begin with it. */
export function keysUnder(prefixes: readonly string[]): Promise<string[][]> {
  return transact(['values'], 'readonly', (transaction) => {
    const values = transaction.objectStore('values');
    const range = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);
    return Promise.all(prefixes.map((prefix) => values.getAllKeys(range(prefix))));
  });
}

const TEXTS_AT_ONCE = 25;

/** All stored texts whose key begins with the prefix, by key, in parts. */
export async function* storedUnder(prefix: string): AsyncGenerator<ReadonlyMap<string, string>> {
  for (let last: string | undefined = prefix; last !== undefined;) {
    const remaining = IDBKeyRange.bound(last, `${prefix}\uffff`, true);
    const [keys, texts] = await transact(['values'], 'readonly', async (transaction) => {
      const values = transaction.objectStore('values');
      const found = await Promise.all([
        values.getAllKeys(remaining, TEXTS_AT_ONCE),
        values.getAll(remaining, TEXTS_AT_ONCE),
      ]);
      checkWhole(found[1]);
      return found;
    });
    yield new Map(keys.map((key, index) => [key, texts[index]!]));
    last = keys.at(-1);
  }
}

export function setKV(key: string, value: string | number | boolean): Promise<void> {
  return commit([[key, String(value)]]);
}

export function delKV(key: string): Promise<void> {
  return update(key, () => undefined);
}

export function update(key: string, change: Update): Promise<void> {
  return commit([[key, change]]);
}

/** Operations that remove these keys. */
export function remove(keys: readonly string[]): StoreOps {
  return keys.map((key) => [key, () => undefined]);
}

export async function commit(ops: StoreOps): Promise<void> {
  announce(await transact(VALUES, 'readwrite', (transaction) => applyOps(transaction, ops)));
}

/**
 * Applies the operations within a larger transaction. Returns the keys whose values have changed: pass them
 * to `announce` once the transaction has completed.
 */
export async function applyOps<N extends StoreNames<Tables>>(
  transaction: Transaction<N | (typeof VALUES)[number]>,
  ops: StoreOps,
): Promise<string[]> {
  const values = transaction.objectStore('values');
  const codes = transaction.objectStore('codes');
  const keys = [...new Set(ops.map(([key]) => key))];
  const texts = await getMany(values, keys);
  const stored = new Map(keys.map((key, index) => [key, texts[index]]));

  const updated = new Map(stored);
  const codesToSet = new Map<string, string | undefined>();
  for (const [key, value, code] of ops) {
    const before = updated.get(key);
    const after = typeof value === 'string' ? value : value(before);
    updated.set(key, after);
    if (after !== before || code !== undefined) codesToSet.set(key, keptCode(code));
  }
  const changed = keys.filter((key) => updated.get(key) !== stored.get(key));
  // A key without a stored value has no code to remove.
  const changedCodes = [...codesToSet].filter(
    ([key, code]) => (code ?? stored.get(key)) !== undefined,
  );
  putMany(
    values,
    changed.map((key) => [key, updated.get(key)]),
  );
  putMany(codes, changedCodes);
  return changed;
}

const changed = new Listeners<{ keys: readonly string[]; elsewhere: boolean }>();
const windows = new BroadcastChannel('store');
hear<readonly string[]>(windows, (keys) => changed.emit({ keys, elsewhere: true }));

/** Emits that these values have changed: this window and all others drop their copies in memory. */
export function announce(keys: readonly string[]): void {
  if (keys.length === 0) return;
  changed.emit({ keys, elsewhere: false });
  windows.postMessage(keys);
}

export function onChanged(
  listener: (keys: readonly string[], elsewhere: boolean) => void,
  signal?: AbortSignal,
): void {
  changed.add(({ keys, elsewhere }) => listener(keys, elsewhere), signal);
}
