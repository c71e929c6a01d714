/**
 * The one database of the client. A result is answered only once it is on the disk; a failure says
 * whether the disk is full. The connection comes back by itself after the browser has closed it.
 */
import { openDB, type IDBPDatabase, type IDBPTransaction } from 'idb';
import {
  StorageFailure,
  type DataStorage,
  type Durability,
  type LostValue,
} from '../../services.ts';

interface Table {
  /** Each row gets the next number as its key, the first one this. */
  readonly numbered?: number;
  /** An index stays as it was first made; other fields need another name. */
  readonly indexes?: Readonly<Record<string, string | readonly string[]>>;
}
export type TableDescriptions = Readonly<Record<string, Table>>;

type Mode = 'readonly' | 'readwrite';

/** How long another window may keep the older form of the tables in use. */
const BLOCKED_FOR = 5000;
const A_YEAR = 365 * 24 * 60 * 60;
/** Values read at once where a lost one is looked for: they may be large. */
const PART = 25;

export class Database implements DataStorage {
  readonly #name: string;
  readonly #tables: TableDescriptions;
  #connection: Promise<IDBPDatabase> | undefined;
  #wasOpen = false;
  #tellCleared!: () => void;
  readonly #cleared = new Promise<void>((resolve) => {
    this.#tellCleared = resolve;
  });
  #makeWay = async () => false;
  #makingWay: Promise<boolean> | undefined;
  #tablesToSearch: readonly string[] = [];
  #replace = async (_lost: readonly LostValue[]) => {};
  #replacing: Promise<void> | undefined;

  constructor(name: string, tables: TableDescriptions) {
    this.#name = name;
    this.#tables = tables;
  }

  /** The open connection; another object each time the database had to be opened again. */
  connection(): Promise<IDBPDatabase> {
    if (this.#connection) return this.#connection;
    const opening = this.#open().catch((error: unknown) => {
      throw asFailure(error);
    });
    this.#connection = opening;
    opening.then(
      (connection) => {
        connection.addEventListener('close', () => this.#forget(opening));
        // Another window brings new tables: make way, and open again when needed.
        connection.addEventListener('versionchange', () => {
          connection.close();
          this.#forget(opening);
        });
      },
      () => this.#forget(opening),
    );
    return opening;
  }

  async transact<M extends Mode, T>(
    tables: readonly string[],
    mode: M,
    work: (transaction: IDBPTransaction<unknown, string[], M>) => T | Promise<T>,
    durability?: Durability,
  ): Promise<T> {
    let isSearched = false;
    for (;;) {
      try {
        return await this.transactOnce(tables, mode, work, durability);
      } catch (error) {
        const reason = error instanceof StorageFailure && error.reason;
        if (reason === 'lost' && !isSearched) {
          await this.#replaceLost();
          isSearched = true;
          continue;
        }
        // A read fails so where nothing opens any more, and what could make way can't be read either.
        if (reason !== 'full' || mode === 'readonly' || !(await this.#makeRoom())) throw error;
      }
    }
  }

  /** The same where nothing is to make way for it, or to be replaced. */
  async transactOnce<M extends Mode, T>(
    tables: readonly string[],
    mode: M,
    work: (transaction: IDBPTransaction<unknown, string[], M>) => T | Promise<T>,
    durability: Durability = 'strict',
  ): Promise<T> {
    try {
      return await complete(await this.#begin(tables, mode, durability), work);
    } catch (error) {
      throw asFailure(error);
    }
  }

  async persist(): Promise<boolean> {
    return (await navigator.storage?.persist()) ?? false;
  }

  whenCleared(): Promise<void> {
    return this.#cleared;
  }

  onFull(makeWay: () => Promise<boolean>): void {
    this.#makeWay = makeWay;
  }

  /** Whoever needs some at the same moment shares it. */
  #makeRoom(): Promise<boolean> {
    this.#makingWay ??= this.#makeWay()
      // A disk that is full to its last byte doesn't even let go.
      .catch(() => false)
      .finally(() => {
        this.#makingWay = undefined;
      });
    return this.#makingWay;
  }

  onLost(tables: readonly string[], replace: (lost: readonly LostValue[]) => Promise<void>): void {
    this.#tablesToSearch = tables;
    this.#replace = replace;
  }

  /**
   * Whoever meets a lost value at the same moment shares the search. Windows take turns: what one has stored anew,
   * another must not take for lost.
   */
  #replaceLost(): Promise<void> {
    this.#replacing ??= navigator.locks
      .request(`lost values of ${this.#name}`, async () => {
        const lost = await this.#findLost();
        if (lost.length > 0) await this.#replace(lost);
      })
      .finally(() => {
        this.#replacing = undefined;
      });
    return this.#replacing;
  }

  /** Each is read twice, to be sure: with its neighbours and alone. */
  async #findLost(): Promise<readonly LostValue[]> {
    const lost: LostValue[] = [];
    for (const table of this.#tablesToSearch) {
      const keys = await this.transactOnce([table], 'readonly', (transaction) =>
        transaction.objectStore(table).getAllKeys(),
      );
      for (let from = 0; from < keys.length; from += PART) {
        const part = keys.slice(from, from + PART);
        if (!(await this.isLost(table, ...part))) continue;
        for (const key of part) if (await this.isLost(table, key)) lost.push({ table, key });
      }
    }
    return lost;
  }

  /** Whether one of these can't be read any more. The browser ends a transaction that has met one. */
  async isLost(table: string, ...keys: readonly IDBValidKey[]): Promise<boolean> {
    try {
      await this.transactOnce([table], 'readonly', (transaction) =>
        Promise.all(keys.map((key) => transaction.objectStore(table).get(key))),
      );
      return false;
    } catch (error) {
      if (error instanceof StorageFailure && error.reason === 'lost') return true;
      throw error;
    }
  }

  async #begin<M extends Mode>(tables: readonly string[], mode: M, durability: Durability) {
    const begin = (connection: IDBPDatabase) =>
      connection.transaction([...tables], mode, { durability });
    const opening = this.connection();
    const connection = await opening;
    try {
      return begin(connection);
    } catch (error) {
      if (!isNamed(error, 'InvalidStateError')) throw error;
      // Closed by the browser, which hasn't told us yet.
      this.#forget(opening);
      return begin(await this.connection());
    }
  }

  #forget(opening: Promise<IDBPDatabase>): void {
    if (this.#connection === opening) this.#connection = undefined;
  }

  /** Opens what is there, and adds the tables that it lacks as its next version. */
  async #open(version?: number): Promise<IDBPDatabase> {
    let connection: IDBPDatabase;
    try {
      connection = await this.#openVersion(version);
    } catch (error) {
      // Another window was faster: take its version.
      if (isNamed(error, 'VersionError')) return this.#open();
      throw error;
    }
    if (hasAll(connection, this.#tables)) return connection;
    connection.close();
    return this.#open(connection.version + 1);
  }

  #openVersion(version: number | undefined): Promise<IDBPDatabase> {
    return new Promise((resolve, reject) => {
      let gaveUp = false;
      const giveUp = () => {
        gaveUp = true;
        reject(new StorageFailure('failed', 'Another window holds the database.'));
      };
      openDB(this.#name, version, {
        upgrade: (connection, oldVersion, _, transaction) => {
          // What fails here fails the opening, which says so.
          transaction.done.catch(() => {});
          if (oldVersion === 0 && (this.#wasOpen || wasKept(this.#name))) this.#tellCleared();
          build(connection, transaction, this.#tables);
        },
        blocked: () => setTimeout(giveUp, BLOCKED_FOR),
      }).then((connection) => {
        if (gaveUp) return connection.close();
        markKept(this.#name);
        this.#wasOpen = true;
        resolve(connection);
      }, reject);
    });
  }
}

async function complete<M extends Mode, T>(
  transaction: IDBPTransaction<unknown, string[], M>,
  work: (transaction: IDBPTransaction<unknown, string[], M>) => T | Promise<T>,
): Promise<T> {
  // `done` fails with the first failed request already, before the reason of the abort is known.
  const completed = new Promise<void>((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve());
    transaction.addEventListener('abort', () =>
      reject(transaction.error ?? new DOMException('Undone by the browser.', 'AbortError')),
    );
  });
  completed.catch(() => {});
  transaction.done.catch(() => {});
  // Neither the abort nor whoever waits for another request hears why.
  let lost: DOMException | undefined;
  transaction.addEventListener('error', ({ target }) => {
    const { error } = target as IDBRequest;
    if (error && LOST.test(error.message)) lost = error;
  });
  try {
    const result = await work(transaction);
    await completed;
    return result;
  } catch (error) {
    undo(transaction);
    throw lost ?? transaction.error ?? error;
  }
}

function undo(transaction: { abort(): void }): void {
  try {
    transaction.abort();
  } catch {
    // It has ended by itself.
  }
}

/** Where the disk has less room than the browser thought, Chromium tells of files that it couldn't write. */
const NO_ROOM = /NO_SPACE|write blobs/;
/** It keeps values above some 64 KB in files of their own, and says so where one is gone. */
const LOST = /Data lost due to missing file/;

/** What the browser says of its storage, in our own terms. */
function asFailure(error: unknown): unknown {
  if (!(error instanceof DOMException)) return error;
  // A full disk comes without a word.
  return new StorageFailure(reasonOf(error), error.message || error.name, error);
}

function reasonOf(error: DOMException): StorageFailure['reason'] {
  if (LOST.test(error.message)) return 'lost';
  return isNamed(error, 'QuotaExceededError') || NO_ROOM.test(error.message) ? 'full' : 'failed';
}

function isNamed(error: unknown, name: string): boolean {
  return error instanceof DOMException && error.name === name;
}

function hasAll(connection: IDBPDatabase, tables: TableDescriptions): boolean {
  const names = Object.keys(tables);
  if (!names.every((name) => connection.objectStoreNames.contains(name))) return false;
  const transaction = connection.transaction(names);
  return Object.entries(tables).every(([name, { indexes = {} }]) => {
    const { indexNames } = transaction.objectStore(name);
    return Object.keys(indexes).every((index) => indexNames.contains(index));
  });
}

function build(
  connection: IDBPDatabase,
  transaction: IDBPTransaction<unknown, string[], 'versionchange'>,
  tables: TableDescriptions,
): void {
  for (const [name, { numbered, indexes = {} }] of Object.entries(tables)) {
    const table = connection.objectStoreNames.contains(name)
      ? transaction.objectStore(name)
      : create(connection, name, numbered);
    for (const [index, path] of Object.entries(indexes)) {
      if (!table.indexNames.contains(index)) table.createIndex(index, path as string | string[]);
    }
  }
}

function create(connection: IDBPDatabase, name: string, first: number | undefined) {
  if (first === undefined) return connection.createObjectStore(name);
  const table = connection.createObjectStore(name, { autoIncrement: true });
  // Numbers go on from the highest that there ever was.
  for (const step of [table.put('', first - 1), table.delete(first - 1)]) step.catch(() => {});
  return table;
}

/**
 * A cookie says that there was a database: when the system runs out of room, it clears all that a
 * site has stored, but not its cookies.
 */
function markKept(name: string): void {
  document.cookie = `kept=${encodeURIComponent(name)}; max-age=${A_YEAR}; samesite=strict`;
}

function wasKept(name: string): boolean {
  return document.cookie.split('; ').includes(`kept=${encodeURIComponent(name)}`);
}
