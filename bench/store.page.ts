/** The store beside one bare transaction over the same 5,000 texts of 1 KB. */
import { TABLES } from '../src/core/store/database.ts';
import { commit, getKVs } from '../src/core/store/store.ts';
import { provide } from '../src/device/bridge.ts';
import { webServices } from '../src/device/web/services.ts';
import { compare, time, type Figure } from './figure.ts';

/**
 * Both sides write and read these same keys, in this order.
 */
const KEYS = Array.from({ length: 5000 }, (_, index) => `wo_501_${index}`);

export async function bench(): Promise<Figure[]> {
  provide(webServices({ database: 'store', tables: TABLES }));
  const bare = await openBare();
  // Shared by both sides, so that no write repeats an earlier text: the store gets 0, 2, 4 and the
  // bare table 1, 3, 5.
  let round = 0;

  return [
    await compare('Write 5,000 keys', {
      value: () => {
        // Made before the clock starts: round 0 gives a 0 and 999 dots.
        const text = `${round++}`.padEnd(1000, '.');
        return time(() => commit(KEYS.map((key) => [key, text])));
      },
      baseline: () => {
        const text = `${round++}`.padEnd(1000, '.');
        return time(() => run(bare, 'readwrite', (table, key) => table.put(text, key)));
      },
    }),
    await compare('Read 5,000 keys', {
      // Reads what the comparison above has written, so it has to come second.
      value: () => time(() => getKVs(KEYS)),
      baseline: () => time(() => run(bare, 'readonly', (table, key) => table.get(key))),
    }),
  ];
}

function openBare(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('bare');
    // Fires only when the database is new, and before success. The table has no key path, so put
    // takes the key as its second argument.
    opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore('values'));
    opening.addEventListener('success', () => resolve(opening.result));
    opening.addEventListener('error', () => reject(opening.error!));
  });
}

/** One request for each key in one transaction, as durable as the store's. */
function run(
  database: IDBDatabase,
  mode: IDBTransactionMode,
  ask: (table: IDBObjectStore, key: string) => IDBRequest,
): Promise<void> {
  return new Promise((resolve, reject) => {
    // With strict durability, complete waits until the data is flushed to the disk.
    const transaction = database.transaction('values', mode, { durability: 'strict' });
    // All requests are made without a pause, since a transaction commits by itself once none is
    // pending. Their results aren't looked at: a failed one aborts the transaction, which rejects
    // the promise.
    for (const key of KEYS) ask(transaction.objectStore('values'), key);
    transaction.addEventListener('complete', () => resolve());
    transaction.addEventListener('abort', () => reject(transaction.error!));
  });
}
