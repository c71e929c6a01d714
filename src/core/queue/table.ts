/**
 * The stored queue: one sealed row a call, in the order of their numbers. Keeping, finding the first
 * and removing cost the same however many wait.
 */
import type { StoreNames } from 'idb';
import { exec } from '../../device/bridge.ts';
import { transact, type Tables, type Transaction } from '../store/database.ts';
import { BUCKETS, type Bucket, type WriteProps } from '../requests/builders.ts';
import { announce, applySteps, VALUES, type Steps } from '../store/store.ts';

export interface Waiting {
  readonly number: number;
  readonly write: WriteProps;
}

type Row = Tables['calls']['value'];

/** Keeps the writes and the changes together or not at all. */
export async function keep(
  user: { owner: string; login: string },
  writes: readonly WriteProps[],
  changes: Steps,
): Promise<void> {
  const rows: Row[] = await Promise.all(
    writes.map(async (write) => ({
      owner: user.owner,
      login: user.login,
      bucket: write.module_name,
      photo: write.fileToUpload ? 1 : 0,
      call: await exec('Vault', 'seal', [JSON.stringify(write)]),
    })),
  );
  const changed = await transact(
    ['calls', 'written', ...VALUES],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('calls');
      const written = transaction.objectStore('written');
      const numbers = await Promise.all(rows.map((row) => calls.add(row)));
      const call = numbers.findLast((_, index) => !rows[index]!.photo);
      const keys = await applySteps(transaction, changes);
      if (call) await Promise.all(keys.map((key) => written.put({ call }, key)));
      return keys;
    },
  );
  announce(changed);
}

/** In calls, more than are ever made while one read lasts. */
const LONG_AGO = 1000;

/** Forgets which values were changed by calls that were sent long ago: no read can be older. */
export async function forgetOldChanges(): Promise<void> {
  await transact(['calls', 'written'], 'readwrite', async (transaction) => {
    const written = transaction.objectStore('written');
    const [unsent, last] = await Promise.all([
      transaction.objectStore('calls').openKeyCursor(),
      written.index('call').openKeyCursor(null, 'prev'),
    ]);
    const current = Math.min(unsent?.key ?? Infinity, last?.key ?? 0);
    const old = IDBKeyRange.upperBound(current - LONG_AGO);
    const keys = await written.index('call').getAllKeys(old);
    await Promise.all(keys.map((key) => written.delete(key)));
  });
}

export async function first(owner: string): Promise<Waiting | undefined> {
  return open(await transact(['calls'], 'readonly', (transaction) => find(transaction, owner)));
}

export async function all(owner: string): Promise<Waiting[]> {
  const [numbers, rows] = await transact(['calls'], 'readonly', (transaction) => {
    const calls = transaction.objectStore('calls').index('owner');
    return Promise.all([calls.getAllKeys(owner), calls.getAll(owner)]);
  });
  return Promise.all(rows.map((row, index) => unseal(numbers[index]!, row)));
}

/**
 * Removes a call and whatever was kept only to be sent with it. Nothing is written, so that it
 * works on a full disk. Says whether the call was still there, and which one is the first now.
 */
export async function remove(
  owner: string,
  { number, write }: Waiting,
  changes: Steps = [],
): Promise<{ removed: boolean; next: Waiting | undefined }> {
  const sentWith = [write.templateJSONKey, write.b64dataKey].filter((key) => key !== undefined);
  const gone = sentWith.map((key) => [key, () => undefined] as const);
  const [removed, , next, changed] = await transact(
    ['calls', ...VALUES],
    'readwrite',
    (transaction) => {
      const calls = transaction.objectStore('calls');
      // All asked at once: the queue stands still until they are answered.
      return Promise.all([
        calls.getKey(number),
        calls.delete(number),
        find(transaction, owner),
        applySteps(transaction, [...gone, ...changes]),
      ]);
    },
    // A call that came back would be sent again, and the server knows its number.
    'relaxed',
  );
  announce(changed);
  return { removed: removed !== undefined, next: await open(next) };
}

type Found = { readonly primaryKey: number; readonly value: Row } | null;

function find<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite'>(
  transaction: Transaction<N | 'calls', M>,
  owner: string,
): Promise<Found> {
  return transaction.objectStore('calls').index('owner').openCursor(owner);
}

async function open(found: Found): Promise<Waiting | undefined> {
  return found ? unseal(found.primaryKey, found.value) : undefined;
}

async function unseal(number: number, { call }: Row): Promise<Waiting> {
  return { number, write: JSON.parse(await exec('Vault', 'unseal', [call])) as WriteProps };
}

export function isWaiting(owner: string, includePhotos: boolean): Promise<boolean> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const one = await (includePhotos
      ? calls.index('owner').getKey(owner)
      : calls.index('photo').getKey([owner, 0]));
    return one !== undefined;
  });
}

export function count(owner: string): Promise<Record<Bucket, number>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('bucket');
    const counts = await Promise.all(
      BUCKETS.map(async (bucket) => [bucket, await calls.count([owner, bucket])] as const),
    );
    return Object.fromEntries(counts) as Record<Bucket, number>;
  });
}
