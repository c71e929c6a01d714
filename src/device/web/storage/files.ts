/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { Durability, Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** Addresses read at once: thousands would hold up the page. */
const PART = 250;

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer;
}

type Entry = readonly [file: KeptFile, address: string];

export function webFiles(database: Database): Files {
  /** The first addresses there. */
  const firstIn = (range: IDBKeyRange) =>
    database.transact(
      [FILES_TABLE],
      'readonly',
      (transaction) =>
        transaction.objectStore(FILES_TABLE).getAllKeys(range, PART) as Promise<string[]>,
    );

  const put = (files: readonly Entry[], durability: Durability) =>
    database.transact(
      [FILES_TABLE],
      'readwrite',
      (transaction) => {
        const table = transaction.objectStore(FILES_TABLE);
        return Promise.all(files.map(([file, address]) => table.put(file, address)));
      },
      durability,
    );

  let copies: Entry[] = [];
  let written: Promise<unknown> = Promise.resolve();
  /** Copies that come while others are written go together: one transaction waits for the other. */
  function putCopy(...copy: Entry): Promise<unknown> {
    copies.push(copy);
    if (copies.length === 1) {
      const putAll = () => put(copies.splice(0), 'relaxed');
      written = written.then(putAll, putAll);
    }
    return written;
  }

  return {
    // Cameras give every photo the same name: each file gets an address of its own.
    async write(file, copyOf) {
      const address = copyOf ?? `qordata/${crypto.randomUUID()}_${file.name}`;
      const kept: KeptFile = { name: file.name, type: file.type, bytes: await file.arrayBuffer() };
      await (copyOf === undefined ? put([[kept, address]], 'strict') : putCopy(kept, address));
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
