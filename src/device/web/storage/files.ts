/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** Addresses read at once: thousands would hold up the page. */
const PART = 250;

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer;
}

export function webFiles(database: Database): Files {
  /** The first addresses there. */
  const firstIn = (range: IDBKeyRange) =>
    database.transact(
      [FILES_TABLE],
      'readonly',
      (transaction) =>
        transaction.objectStore(FILES_TABLE).getAllKeys(range, PART) as Promise<string[]>,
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
      const kept = new Set<string>();
      const inOrder = addresses.toSorted();
      // Neighbours are found together, and what lies between two that are far apart is left out.
      for (let next = inOrder[0]; next !== undefined;) {
        const found = await firstIn(IDBKeyRange.bound(next, inOrder.at(-1)));
        for (const address of found) kept.add(address);
        const last = found.length === PART ? found.at(-1)! : inOrder.at(-1)!;
        next = inOrder.find((address) => address > last);
      }
      return addresses.map((address) => kept.has(address));
    },
    async addresses(beginning) {
      const all: string[] = [];
      for (let last: string | undefined = beginning; last !== undefined;) {
        const found = await firstIn(IDBKeyRange.bound(last, `${beginning}\uffff`, true));
        all.push(...found);
        last = found.at(-1);
      }
      return all;
    },
  };
}
