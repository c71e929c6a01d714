/**
 * Replaces values that the phone's disk has lost. Stored data is removed, and fetched again. A lost call
 * stays in its place as one that can't be read: so it is refused together with what depends on it, and its
 * author is told.
 */
import type { IDBPIndex, IndexNames, StoreNames } from 'idb';
import type { LostValue, Sealed } from '../../device/services.ts';
import {
  checkWhole,
  PICTURE,
  transact,
  type Call,
  type Tables,
  type Transaction,
} from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { announce, VALUES } from '../store/store.ts';

export async function replaceLost(lost: readonly LostValue[]): Promise<void> {
  const keysIn = <Key>(table: StoreNames<Tables>) =>
    lost.flatMap((one) => (one.table === table ? [one.key as Key] : []));

  const values = keysIn<string>('values');
  await transact([...VALUES, 'errors', 'requests'], 'readwrite', async (transaction) => {
    for (const key of values) await transaction.objectStore('values').delete(key);
    for (const log of ['errors', 'requests'] as const) {
      for (const key of keysIn<number>(log)) await transaction.objectStore(log).delete(key);
    }
    // With its change code a lost record would be taken for current, and not fetched.
    await transaction.objectStore('codes').clear();
  });
  announce(values);

  const replacing = transact(['calls', 'refused', 'backups'], 'readwrite', async (transaction) => {
    for (const number of keysIn<number>('calls')) await replaceWaiting(transaction, number);
    for (const number of keysIn<number>('refused')) await replaceRefused(transaction, number);
  });
  // Fails on a full disk. The next transaction that reads a lost call tries again.
  await tryStore(replacing);
}

/**
 * Has calls and log entries replaced that a power cut has damaged. To be called at the start, before anything
 * reads them. Other values are checked whenever they are read.
 */
export async function replaceDamaged(): Promise<void> {
  const tables = ['calls', 'refused', 'errors', 'requests'] as const;
  const checking = transact(tables, 'readonly', async (transaction) => {
    for (const table of tables) checkWhole(await transaction.objectStore(table).getAll());
  });
  await tryStore(checking);
}

const UNREADABLE: Sealed = { iv: new Uint8Array(12), data: new ArrayBuffer(0) };

type Calls = Transaction<'calls' | 'refused' | 'backups'>;

async function replaceWaiting(transaction: Calls, number: number): Promise<void> {
  const calls = transaction.objectStore('calls');
  const owner = await indexedAs(calls.index('owner'), number);
  // The user may have deleted it meanwhile.
  if (owner) await calls.put(await lostCall(transaction, number, owner), number);
}

async function replaceRefused(transaction: Calls, number: number): Promise<void> {
  const refused = transaction.objectStore('refused');
  const owner = await indexedAs(refused.index('owner'), number);
  const createdKey = await indexedAs(refused.index('createdKey'), number);
  if (!owner) return;
  await refused.put(
    {
      owner,
      ...(createdKey && { createdKey }),
      call: await lostCall(transaction, number, owner),
      reply: UNREADABLE,
      isLost: true,
      isSeen: false,
    },
    number,
  );
}

/** All that is left of a call whose backup is lost, too. */
const UNKNOWN = {
  login: '',
  pmoId: '',
  bucket: 'global',
  picture: PICTURE.none,
  subject: '',
  keepsOrder: false,
};

/** The account of its author may have been created anew since the backup was made, with another `owner`. */
async function lostCall(transaction: Calls, number: number, owner: string): Promise<Call> {
  const backup = await transaction.objectStore('backups').get(number);
  return { ...(backup ?? UNKNOWN), owner, call: UNREADABLE };
}

/** Removes the backups of calls that are no longer stored. */
export async function forgetOldBackups(): Promise<void> {
  await transact(['calls', 'refused', 'backups'], 'readwrite', async (transaction) => {
    const backups = transaction.objectStore('backups');
    const [backedUp, ...kept] = await Promise.all([
      backups.getAllKeys(),
      transaction.objectStore('calls').getAllKeys(),
      transaction.objectStore('refused').getAllKeys(),
    ]);
    const numbers = new Set(kept.flat());
    for (const number of backedUp) if (!numbers.has(number)) await backups.delete(number);
  });
}

/** The key of this row in the index; undefined if it isn't indexed. */
async function indexedAs<N extends 'calls' | 'refused', I extends IndexNames<Tables, N>>(
  index: IDBPIndex<Tables, ('calls' | 'refused' | 'backups')[], N, I, 'readwrite'>,
  number: number,
) {
  let cursor = await index.openKeyCursor();
  while (cursor && cursor.primaryKey !== number) cursor = await cursor.continue();
  return cursor?.key;
}
