/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** Files asked for at once. */
const PART = 500;

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer;
}

export function webFiles(database: Database): Files {
  const keysIn = (range: IDBKeyRange) =>
    database.transact(
      [FILES_TABLE],
      'readonly',
      (transaction) => transaction.objectStore(FILES_TABLE).getAllKeys(range) as Promise<string[]>,
    );

  return {
    // Cameras give every photo the same name: each file gets an address of its own.
    async write(file, address = `qordata/${crypto.randomUUID()}_${file.name}`) {
      const kept: KeptFile = { name: file.name, type: file.type, bytes: await file.arrayBuffer() };
      await database.transact([FILES_TABLE], 'readwrite', (transaction) =>
        transaction.objectStore(FILES_TABLE).put(kept, address),
      );
      return address;
    },
    async read(address) {
      const file = await database.transact(
        [FILES_TABLE],
        'readonly',
        (transaction) =>
          transaction.objectStore(FILES_TABLE).get(address) as Promise<KeptFile | undefined>,
      );
      return file && new File([file.bytes], file.name, { type: file.type });
    },
    async remove(address) {
      await database.transact([FILES_TABLE], 'readwrite', (transaction) =>
        transaction.objectStore(FILES_TABLE).delete(address),
      );
    },
    async have(addresses) {
      const inOrder = addresses.toSorted();
      const kept = new Set<string>();
      // Neighbours are asked for together: one request for each would hold up the page.
      for (let from = 0; from < inOrder.length; from += PART) {
        const part = inOrder.slice(from, from + PART);
        for (const key of await keysIn(IDBKeyRange.bound(part[0], part.at(-1)))) kept.add(key);
      }
      return addresses.map((address) => kept.has(address));
    },
    addresses: (beginning) => keysIn(IDBKeyRange.bound(beginning, `${beginning}\uffff`)),
  };
}
