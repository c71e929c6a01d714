/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { IDBPTransaction } from 'idb';
import { StorageFailure, type Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** In bytes, by address: no file is read to be measured. */
export const SIZES_TABLE = 'sizes';
const TABLES = [FILES_TABLE, SIZES_TABLE];
/** Addresses read at once: thousands would hold up the page. */
const PART = 250;

/**
 * Chromium's database puts itself in order now and then, needs as much room again for that, and is lost where
 * the disk has none. What lies in Blobs stays out of it: copies do, since there are many.
 */
const KEEPS_BLOBS_APART = navigator.userAgent.includes('Chrom');

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer | Blob;
}

type Entry = readonly [file: KeptFile, address: string];

const sizeOf = ({ bytes }: KeptFile) => (bytes instanceof Blob ? bytes.size : bytes.byteLength);

export function webFiles(database: Database): Files {
  /** The first addresses there. */
  const firstIn = (range: IDBKeyRange) =>
    database.transact(
      [FILES_TABLE],
      'readonly',
      (transaction) =>
        transaction.objectStore(FILES_TABLE).getAllKeys(range, PART) as Promise<string[]>,
    );

  /** One that the phone has lost counts as absent, and goes: only then is it fetched again. */
  async function get(address: string): Promise<KeptFile | undefined> {
    try {
      return await database.transactOnce(
        [FILES_TABLE],
        'readonly',
        (transaction) =>
          transaction.objectStore(FILES_TABLE).get(address) as Promise<KeptFile | undefined>,
      );
    } catch (error) {
      const isLost = error instanceof StorageFailure && error.reason === 'lost';
      // Read again, to be sure.
      if (!isLost || !(await database.isLost(FILES_TABLE, address))) throw error;
      await remove(address);
      return undefined;
    }
  }

  async function remove(...addresses: readonly string[]): Promise<void> {
    // Nothing makes way for it: it is what makes way.
    await database.transactOnce(TABLES, 'readwrite', (transaction) =>
      Promise.all(
        TABLES.flatMap((name) =>
          addresses.map((address) => transaction.objectStore(name).delete(address)),
        ),
      ),
    );
  }

  const put =
    (entries: readonly Entry[]) =>
    (transaction: IDBPTransaction<unknown, string[], 'readwrite'>): Promise<unknown> => {
      const files = transaction.objectStore(FILES_TABLE);
      const sizes = transaction.objectStore(SIZES_TABLE);
      return Promise.all(
        entries.flatMap(([file, address]) => [
          files.put(file, address),
          sizes.put(sizeOf(file), address),
        ]),
      );
    };

  let copies: Entry[] = [];
  let written: Promise<unknown> = Promise.resolve();
  /** Copies that come while others are written go together: one transaction waits for the other. */
  function putCopy(...copy: Entry): Promise<unknown> {
    copies.push(copy);
    if (copies.length === 1) {
      const putAll = () =>
        database.transactOnce(TABLES, 'readwrite', put(copies.splice(0)), 'relaxed');
      written = written.then(putAll, putAll);
    }
    return written;
  }

  async function sizesIn(range: IDBKeyRange): Promise<ReadonlyMap<string, number>> {
    const [addresses, sizes] = await database.transact([SIZES_TABLE], 'readonly', (transaction) => {
      const table = transaction.objectStore(SIZES_TABLE);
      return Promise.all([
        table.getAllKeys(range) as Promise<string[]>,
        table.getAll(range) as Promise<number[]>,
      ]);
    });
    return new Map(addresses.map((address, index) => [address, sizes[index]!]));
  }

  /** Earlier versions of the client have kept files without their sizes. */
  async function measure(address: string): Promise<number> {
    const file = await get(address);
    const size = file ? sizeOf(file) : 0;
    try {
      await database.transactOnce(
        [SIZES_TABLE],
        'readwrite',
        (transaction) => transaction.objectStore(SIZES_TABLE).put(size, address),
        'relaxed',
      );
    } catch (error) {
      // Without room it is measured again.
      if (!(error instanceof StorageFailure)) throw error;
    }
    return size;
  }

  return {
    // Cameras give every photo the same name: each file gets an address of its own.
    async write(file, copyOf) {
      const address = copyOf ?? `qordata/${crypto.randomUUID()}_${file.name}`;
      const isApart = copyOf !== undefined && KEEPS_BLOBS_APART;
      const bytes = isApart ? file : await file.arrayBuffer();
      const kept: KeptFile = { name: file.name, type: file.type, bytes };
      if (copyOf === undefined)
        await database.transact(TABLES, 'readwrite', put([[kept, address]]));
      else await putCopy(kept, address);
      return address;
    },
    async read(address) {
      const file = await get(address);
      if (!file) return undefined;
      const { name, type, bytes } = file;
      // That a copy is lost shows only here.
      const content =
        bytes instanceof Blob ? await bytes.arrayBuffer().catch(() => undefined) : bytes;
      if (content) return new File([content], name, { type });
      await remove(address);
      return undefined;
    },
    remove,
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
    async sizes(beginning) {
      const all = new Map<string, number>();
      for (let last = beginning; ;) {
        const found = await firstIn(IDBKeyRange.bound(last, `${beginning}\uffff`, true));
        if (found.length === 0) return all;
        last = found.at(-1)!;
        const known = await sizesIn(IDBKeyRange.bound(found[0], last));
        for (const address of found) {
          all.set(address, known.get(address) ?? (await measure(address)));
        }
      }
    },
  };
}
