/**
 * Texts by key, kept on the device. A write is answered once it is on the disk, and a change gets
 * what is stored at that moment: none is lost, whichever tab it comes from.
 */
import type { StoreNames } from 'idb';
import { getMany, putMany, transact, type Tables, type Transaction } from './database.ts';
import { Listeners } from '../listeners.ts';
import { keptCode } from './change-codes.ts';

/** Gets the stored text and answers the new one; undefined stands for nothing stored. */
type Update = (stored: string | undefined) => string | undefined;

/** One value is stored, updated or removed; stored with the change code that the server gave with it. */
export type StoreOp = readonly [key: string, value: string | Update, code?: string];
/** Taken in this order, in one transaction. */
export type StoreOps = readonly StoreOp[];

/** The tables that steps need in their transaction. */
export const VALUES = ['values', 'codes'] as const;

export async function getKV(key: string, fallback = ''): Promise<string> {
  const [stored] = await getKVs([key]);
  return stored ?? fallback;
}

/** Whoever asks at the same moment shares a transaction: each costs more than many texts. */
let asked: { readonly keys: string[]; readonly texts: ReturnType<typeof getKVs> } | undefined;

export async function getKVs(keys: readonly string[]): Promise<(string | undefined)[]> {
  asked ??= { keys: [], texts: Promise.resolve().then(readAsked) };
  const { keys: all, texts } = asked;
  const from = all.length;
  all.push(...keys);
  return (await texts).slice(from, from + keys.length);
}

function readAsked(): ReturnType<typeof getKVs> {
  const { keys } = asked!;
  asked = undefined;
  return transact(['values'], 'readonly', (transaction) =>
    getMany(transaction.objectStore('values'), keys),
  );
}

/** Whether something is stored there; however long it is, it isn't read. */
export async function hasKV(key: string): Promise<boolean> {
  const found = await transact(['values'], 'readonly', (transaction) =>
    transaction.objectStore('values').getKey(key),
  );
  return found !== undefined;
}

const KEYS = 250;

/** All keys that hold something, in parts, so that nobody waits for them. */
export async function* storedKeys(): AsyncGenerator<readonly string[]> {
  for (let last: string | undefined = ''; last !== undefined;) {
    const rest = IDBKeyRange.lowerBound(last, true);
    const keys = await transact(['values'], 'readonly', (transaction) =>
      transaction.objectStore('values').getAllKeys(rest, KEYS),
    );
    yield keys;
    last = keys.at(-1);
  }
}

/** For each of these beginnings, all keys that begin so. */
export function keysUnder(beginnings: readonly string[]): Promise<string[][]> {
  return transact(['values'], 'readonly', (transaction) => {
    const values = transaction.objectStore('values');
    const range = (beginning: string) => IDBKeyRange.bound(beginning, `${beginning}\uffff`);
    return Promise.all(beginnings.map((beginning) => values.getAllKeys(range(beginning))));
  });
}

const TEXTS = 25;

/** By key, all that is stored under keys that begin so, in parts like these. */
export async function* storedUnder(beginning: string): AsyncGenerator<ReadonlyMap<string, string>> {
  for (let last: string | undefined = beginning; last !== undefined;) {
    const rest = IDBKeyRange.bound(last, `${beginning}\uffff`, true);
    const [keys, texts] = await transact(['values'], 'readonly', (transaction) => {
      const values = transaction.objectStore('values');
      return Promise.all([values.getAllKeys(rest, TEXTS), values.getAll(rest, TEXTS)]);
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

/** Steps that remove these keys. */
export function remove(keys: readonly string[]): StoreOps {
  return keys.map((key) => [key, () => undefined]);
}

export async function commit(steps: StoreOps): Promise<void> {
  announce(await transact(VALUES, 'readwrite', (transaction) => applyOps(transaction, steps)));
}

/**
 * The steps as part of a larger transaction. Answers the keys whose values have changed; `announce`
 * them once it has completed.
 */
export async function applyOps<N extends StoreNames<Tables>>(
  transaction: Transaction<N | (typeof VALUES)[number]>,
  steps: StoreOps,
): Promise<string[]> {
  const values = transaction.objectStore('values');
  const codes = transaction.objectStore('codes');
  const keys = [...new Set(steps.map(([key]) => key))];
  const texts = await getMany(values, keys);
  const stored = new Map(keys.map((key, index) => [key, texts[index]]));

  const now = new Map(stored);
  const coded = new Map<string, string | undefined>();
  for (const [key, value, code] of steps) {
    const before = now.get(key);
    const after = typeof value === 'string' ? value : value(before);
    now.set(key, after);
    if (after !== before || code !== undefined) coded.set(key, keptCode(code));
  }
  const changed = keys.filter((key) => now.get(key) !== stored.get(key));
  // Where nothing was stored there was no code.
  const recoded = [...coded].filter(([key, code]) => (code ?? stored.get(key)) !== undefined);
  putMany(
    values,
    changed.map((key) => [key, now.get(key)]),
  );
  putMany(codes, recoded);
  return changed;
}

const changed = new Listeners<{ keys: readonly string[]; elsewhere: boolean }>();
const tabs = new BroadcastChannel('store');
tabs.addEventListener('message', ({ data }: MessageEvent<readonly string[]>) =>
  changed.emit({ keys: data, elsewhere: true }),
);

/** Says that these keys have changed: this tab and the others drop their copies. */
export function announce(keys: readonly string[]): void {
  if (keys.length === 0) return;
  changed.emit({ keys, elsewhere: false });
  tabs.postMessage(keys);
}

export function onChanged(
  listener: (keys: readonly string[], elsewhere: boolean) => void,
  signal?: AbortSignal,
): void {
  changed.add(({ keys, elsewhere }) => listener(keys, elsewhere), signal);
}
