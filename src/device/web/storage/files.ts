/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** Files asked for at once. */
const PART = 100;

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer;
}

export function webFiles(database: Database): Files {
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
    have(addresses) {
      return database.transact([FILES_TABLE], 'readonly', async (transaction) => {
        const files = transaction.objectStore(FILES_TABLE);
        const kept: boolean[] = [];
        // Between the parts the page goes on answering.
        for (let from = 0; from < addresses.length; from += PART) {
          const part = addresses.slice(from, from + PART);
          const keys = await Promise.all(part.map((address) => files.getKey(address)));
          kept.push(...keys.map((key) => key !== undefined));
        }
        return kept;
      });
    },
    addresses(beginning) {
      const range = IDBKeyRange.bound(beginning, `${beginning}\uffff`);
      return database.transact(
        [FILES_TABLE],
        'readonly',
        (transaction) =>
          transaction.objectStore(FILES_TABLE).getAllKeys(range) as Promise<string[]>,
      );
    },
  };
}
