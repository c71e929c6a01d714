/**
 * What the phone has lost counts as absent, and stands in the way of nothing else. Only a change that the server
 * doesn't have is missed: it keeps its place as one that can't be read, so that its author hears of it and whatever
 * depends on it is set aside with it.
 */
import type { IDBPIndex, IndexNames, StoreNames } from 'idb';
import type { LostValue, Sealed } from '../../device/services.ts';
import { transact, type Tables, type Transaction } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { announce, VALUES } from '../store/store.ts';

/** What the device has lost of the client's tables. */
export async function replaceLost(lost: readonly LostValue[]): Promise<void> {
  const keysIn = <Key>(table: StoreNames<Tables>) =>
    lost.flatMap((one) => (one.table === table ? [one.key as Key] : []));

  const values = keysIn<string>('values');
  await transact([...VALUES, 'errors', 'requests'], 'readwrite', async (transaction) => {
    for (const key of values) await transaction.objectStore('values').delete(key);
    for (const log of ['errors', 'requests'] as const) {
      for (const key of keysIn<number>(log)) await transaction.objectStore(log).delete(key);
    }
    // A lost record would be fetched again only once its list has changed.
    await transaction.objectStore('codes').clear();
  });
  announce(values);

  const replacing = transact(['calls', 'refused', 'backups'], 'readwrite', async (transaction) => {
    for (const number of keysIn<number>('calls')) await replaceWaiting(transaction, number);
    for (const number of keysIn<number>('refused')) await replaceRefused(transaction, number);
  });
  // On a full disk these have to wait for room. All else can be read by now.
  await tryStore(replacing);
}

const UNREADABLE: Sealed = { iv: new Uint8Array(12), data: new ArrayBuffer(0) };

type Calls = Transaction<'calls' | 'refused' | 'backups'>;

/** Earlier releases have kept no backups: what the indexes say has to do. */
async function replaceWaiting(transaction: Calls, number: number): Promise<void> {
  const calls = transaction.objectStore('calls');
  const [owner, bucket] = (await indexedAs(calls.index('bucket'), number)) ?? [];
  const [, photo = 0] = (await indexedAs(calls.index('photo'), number)) ?? [];
  const [, about] = (await indexedAs(calls.index('about'), number)) ?? [];
  // The user may have deleted it meanwhile.
  if (!owner || !bucket) return;
  const backup = await transaction.objectStore('backups').get(number);
  const known = { login: '', bucket, photo, ...(about && { about }), ...backup, owner };
  await calls.put({ ...known, call: UNREADABLE }, number);
}

async function replaceRefused(transaction: Calls, number: number): Promise<void> {
  const refused = transaction.objectStore('refused');
  const owner = await indexedAs(refused.index('owner'), number);
  const owns = await indexedAs(refused.index('owns'), number);
  if (!owner) return;
  const backup = await transaction.objectStore('backups').get(number);
  const known = { login: '', bucket: 'global', photo: 0, ...(owns && { about: owns }) } as const;
  await refused.put(
    {
      owner,
      ...(owns && { owns }),
      call: { ...known, ...backup, owner, call: UNREADABLE },
      reply: UNREADABLE,
      isLost: true,
      isTold: false,
    },
    number,
  );
}

/** Those of calls that are gone. */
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

/** The key under which an index has this row; undefined where it has none. */
async function indexedAs<N extends 'calls' | 'refused', I extends IndexNames<Tables, N>>(
  index: IDBPIndex<Tables, ('calls' | 'refused' | 'backups')[], N, I, 'readwrite'>,
  number: number,
) {
  let cursor = await index.openKeyCursor();
  while (cursor && cursor.primaryKey !== number) cursor = await cursor.continue();
  return cursor?.key;
}
