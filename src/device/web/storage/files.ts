/** Stores files in the database, as bytes: some browsers can't store Blobs in private windows. */
import type { IDBPTransaction } from 'idb';
import { StorageFailure, type Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';
/** The size of each file in bytes, so that it is known without reading the file. */
export const SIZES_TABLE = 'sizes';
/** Small copies of pictures that were shown in lists. */
export const THUMBNAILS_TABLE = 'thumbnails';
/** All are by address. */
const TABLES = [FILES_TABLE, SIZES_TABLE, THUMBNAILS_TABLE];
/** How many addresses are read at once: thousands would block the page. */
const PART = 250;
/** In bytes: how much of copies is written in one transaction. What the user saves meanwhile waits for it. */
const MOST_AT_ONCE = 1_000_000;

/**
 * Chromium rewrites its database now and then, but stores Blobs in files beside it. So the many copies are Blobs
 * there, and the database stays small.
 */
const KEEPS_BLOBS_APART = navigator.userAgent.includes('Chrom');

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: ArrayBuffer | Blob;
}

type Entry = readonly [file: KeptFile, address: string];

const sizeOf = ({ bytes }: KeptFile) => (bytes instanceof Blob ? bytes.size : bytes.byteLength);

export function webFiles(database: Database): Omit<Files, 'readThumbnail'> {
  /** A lost file counts as absent, and is deleted, so that it is downloaded again. */
  async function get(address: string): Promise<KeptFile | undefined> {
    const reading = database.transactOnce(
      [FILES_TABLE],
      'readonly',
      (transaction) =>
        transaction.objectStore(FILES_TABLE).get(address) as Promise<KeptFile | null | undefined>,
    );
    const file = await reading.catch((error: unknown) => {
      if (error instanceof StorageFailure && error.reason === 'lost') return null;
      throw error;
    });
    if (file !== null) return file;
    const lost = await database.amongLost([{ table: FILES_TABLE, key: address }]);
    if (lost.length === 0) return get(address);
    await remove(address);
    return undefined;
  }

  async function remove(...addresses: readonly string[]): Promise<void> {
    // `transactOnce`, since this is what evicts files when the disk is full.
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
      const thumbnails = transaction.objectStore(THUMBNAILS_TABLE);
      return Promise.all(
        entries.flatMap(([file, address]) => [
          files.put(file, address),
          sizes.put(sizeOf(file), address),
          thumbnails.delete(address),
        ]),
      );
    };

  let copies: { readonly entries: Entry[]; bytes: number } | undefined;
  let written: Promise<unknown> = Promise.resolve();
  /** Copies that arrive while others are written are stored together next, as long as that doesn't take long. */
  function putCopy(...copy: Entry): Promise<unknown> {
    const bytes = sizeOf(copy[0]);
    if (!copies || copies.bytes + bytes > MOST_AT_ONCE) {
      const next = { entries: [], bytes: 0 };
      const putAll = () => {
        if (copies === next) copies = undefined;
        return database.transactOnce(TABLES, 'readwrite', put(next.entries), 'relaxed');
      };
      written = written.then(putAll, putAll);
      copies = next;
    }
    copies.entries.push(copy);
    copies.bytes += bytes;
    return written;
  }

  /** The first stored addresses of a range, with the sizes of their files. */
  async function firstIn(range: IDBKeyRange): Promise<readonly (readonly [string, number])[]> {
    const [addresses, sizes] = await database.transact([SIZES_TABLE], 'readonly', (transaction) => {
      const table = transaction.objectStore(SIZES_TABLE);
      return Promise.all([
        table.getAllKeys(range, PART) as Promise<string[]>,
        table.getAll(range, PART) as Promise<number[]>,
      ]);
    });
    return addresses.map((address, index) => [address, sizes[index]!]);
  }

  return {
    // The address has a random part, since cameras give every photo the same name.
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
      // A lost Blob fails only when its content is read.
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
      // Reads the stored addresses in parts, and skips those between two wanted ones that are far apart.
      for (let next = inOrder[0]; next !== undefined;) {
        const found = await firstIn(IDBKeyRange.bound(next, inOrder.at(-1)));
        for (const [address] of found) kept.add(address);
        const last = found.length === PART ? found.at(-1)![0] : inOrder.at(-1)!;
        next = inOrder.find((address) => address > last);
      }
      return addresses.map((address) => kept.has(address));
    },
    async sizes(prefix) {
      const sizes = new Map<string, number>();
      for (let last = prefix; ;) {
        const found = await firstIn(IDBKeyRange.bound(last, `${prefix}\uffff`, true));
        if (found.length === 0) return sizes;
        for (const [address, size] of found) sizes.set(address, size);
        last = found.at(-1)![0];
      }
    },
  };
}
