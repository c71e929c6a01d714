/**
 * What the phone has lost counts as absent, and stands in the way of nothing else. Only a change that the server
 * doesn't have is missed: it keeps its place as one that can't be read, so that its author hears of it and whatever
 * depends on it is set aside with it.
 */
import type { IDBPIndex, IndexNames, StoreNames } from 'idb';
import type { LostValue, Sealed } from '../../device/services.ts';
import { transact, type Call, type Tables, type Transaction } from '../store/database.ts';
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
  // The user may have deleted it meanwhile.
  if (!owner || !bucket) return;
  const [, photo = 0] = (await indexedAs(calls.index('photo'), number)) ?? [];
  const record = await indexedAs(calls.index('about'), number);
  // The first call about a record that was made here creates it.
  const isFirst = record && (await calls.index('about').getKey(record)) === number;
  const backup = await transaction.objectStore('backups').get(number);
  const known = backup ?? { login: '', bucket, photo, ...aboutRecord(record?.[1], isFirst) };
  await calls.put({ ...known, owner, call: UNREADABLE }, number);
}

async function replaceRefused(transaction: Calls, number: number): Promise<void> {
  const refused = transaction.objectStore('refused');
  const owner = await indexedAs(refused.index('owner'), number);
  const owns = await indexedAs(refused.index('owns'), number);
  if (!owner) return;
  const backup = await transaction.objectStore('backups').get(number);
  const known = backup ?? { login: '', bucket: 'global', photo: 0, ...aboutRecord(owns, true) };
  await refused.put(
    {
      owner,
      ...(owns && { owns }),
      call: { ...known, owner, call: UNREADABLE },
      reply: UNREADABLE,
      isLost: true,
      isTold: false,
    },
    number,
  );
}

/** What a call says of its record. The key of one that the server doesn't have yet ends in its placeholder. */
function aboutRecord(key: Call['about'], isFirst = false): Pick<Call, 'about' | 'creates'> {
  if (!key) return {};
  const [placeholder] = (isFirst && /VANTRO.*$/.exec([key].flat()[0]!)) || [];
  return { about: key, ...(placeholder && { creates: placeholder }) };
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
