/**
 * The client's IndexedDB database. A transaction resolves only when it has completed, and a failure says
 * whether the disk is full. If the browser closes the connection, the next transaction opens it again. While
 * the browser has frozen this window, it leaves the database to the others.
 */
import { openDB, type IDBPDatabase, type IDBPTransaction } from 'idb';
import { awake, frozen } from '../../frozen.ts';
import {
  StorageFailure,
  type DataStorage,
  type Durability,
  type LostValue,
} from '../../services.ts';

interface Table {
  /** Each row gets the next number as its key. This is the first one. */
  readonly numbered?: number;
  /** By name. An existing index is never changed: other fields need a new name. */
  readonly indexes?: Readonly<Record<string, string | readonly string[]>>;
}
export type TableDescriptions = Readonly<Record<string, Table>>;

type Mode = 'readonly' | 'readwrite';

/**
 * The device layer's own table, which is hardly ever read. Every write takes it along, so that the browser runs
 * writes one after the other, those of all windows included: if Chromium dies during two at once, it takes the
 * database for damaged at its next start, and deletes it with all unsent work.
 */
export const OWN_TABLE = 'device';

/** In milliseconds: how long another window may block new tables, by keeping its connection open. */
const BLOCKED_FOR = 5000;
const A_YEAR = 365 * 24 * 60 * 60;
/** How many values are read at once to find a lost one. They may be large. */
const PART = 25;
/** In milliseconds. A value may be unreadable for a moment, such as while too many files are open. */
const SECOND_LOOK = 3000;

export class Database implements DataStorage {
  readonly #name: string;
  readonly #tables: TableDescriptions;
  #connection: Promise<IDBPDatabase> | undefined;
  #wasOpen = false;
  #resolveCleared!: () => void;
  readonly #cleared = new Promise<void>((resolve) => {
    this.#resolveCleared = resolve;
  });
  #evict = async () => false;
  #evicting: Promise<boolean> | undefined;
  #tablesToSearch: readonly string[] = [];
  #replace = async (_lost: readonly LostValue[]) => {};
  #replacing: Promise<void> | undefined;

  constructor(name: string, tables: TableDescriptions) {
    this.#name = name;
    this.#tables = { ...tables, [OWN_TABLE]: {} };
  }

  /** The open connection: a new object each time the database was opened. */
  connection(): Promise<IDBPDatabase> {
    if (this.#connection) return this.#connection;
    const opening = awake()
      .then(() => this.#open())
      .catch((error: unknown) => this.#fail(error));
    this.#connection = opening;
    opening.then(
      (connection) => {
        const close = () => {
          connection.close();
          this.#forget(opening);
        };
        connection.addEventListener('close', () => this.#forget(opening));
        // Another window adds tables, and needs this connection closed. The next transaction opens a new one.
        connection.addEventListener('versionchange', close);
        // A frozen window couldn't do that any more.
        frozen().addEventListener('abort', close);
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
    let wasReplaced = false;
    for (;;) {
      try {
        return await this.transactOnce(tables, mode, work, durability);
      } catch (error) {
        const reason = error instanceof StorageFailure && error.reason;
        if (reason === 'lost' && !wasReplaced) {
          await this.#replaceLost();
          wasReplaced = true;
          continue;
        }
        // A read is `full` only if the database can't be opened at all: then nothing can be evicted either.
        if (reason !== 'full' || mode === 'readonly' || !(await this.#freeSpace())) throw error;
      }
    }
  }

  /** The same, but without evicting anything, replacing lost values or trying again. */
  async transactOnce<M extends Mode, T>(
    tables: readonly string[],
    mode: M,
    work: (transaction: IDBPTransaction<unknown, string[], M>) => T | Promise<T>,
    durability: Durability = 'strict',
  ): Promise<T> {
    const freezing = frozen();
    try {
      return await complete(await this.#begin(tables, mode, durability), work, freezing);
    } catch (error) {
      if (!freezing.aborted) return this.#fail(error);
      // Undone since the window froze: it begins anew when that wakes up.
      return this.transactOnce(tables, mode, work, durability);
    }
  }

  async persist(): Promise<boolean> {
    return (await navigator.storage?.persist()) ?? false;
  }

  whenCleared(): Promise<void> {
    return this.#cleared;
  }

  onFull(evict: () => Promise<boolean>): void {
    this.#evict = evict;
  }

  /** Transactions that fail at the same time share one eviction. */
  #freeSpace(): Promise<boolean> {
    this.#evicting ??= this.#evict()
      // On a completely full disk, even deleting fails.
      .catch(() => false)
      .finally(() => {
        this.#evicting = undefined;
      });
    return this.#evicting;
  }

  onLost(tables: readonly string[], replace: (lost: readonly LostValue[]) => Promise<void>): void {
    this.#tablesToSearch = tables;
    this.#replace = replace;
  }

  /**
   * Transactions that find a lost value at the same time share one search. A lock lets only one window search
   * at a time, so that a second one finds the values that the first has replaced already.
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

  /** Reads all values in parts, and then those of a part that fails one by one. */
  async #findLost(): Promise<readonly LostValue[]> {
    const unreadable: LostValue[] = [];
    for (const table of this.#tablesToSearch) {
      const keys = await this.transactOnce([table], 'readonly', (transaction) =>
        transaction.objectStore(table).getAllKeys(),
      );
      for (let from = 0; from < keys.length; from += PART) {
        const part = keys.slice(from, from + PART);
        if (!(await this.#isUnreadable(table, ...part))) continue;
        for (const key of part) {
          if (await this.#isUnreadable(table, key)) unreadable.push({ table, key });
        }
      }
    }
    return this.amongLost(unreadable);
  }

  /** Those of these unreadable values that stay so. */
  async amongLost(unreadable: readonly LostValue[]): Promise<readonly LostValue[]> {
    if (unreadable.length > 0) await new Promise((resolve) => setTimeout(resolve, SECOND_LOOK));
    const lost: LostValue[] = [];
    for (const one of unreadable) if (await this.#isUnreadable(one.table, one.key)) lost.push(one);
    return lost;
  }

  /** Whether one of these values can't be read: the browser aborts the transaction, or gives null. */
  async #isUnreadable(table: string, ...keys: readonly IDBValidKey[]): Promise<boolean> {
    try {
      const values = await this.transactOnce([table], 'readonly', (transaction) =>
        Promise.all(keys.map((key) => transaction.objectStore(table).get(key) as Promise<unknown>)),
      );
      return values.includes(null);
    } catch (error) {
      if (error instanceof StorageFailure && error.reason === 'lost') return true;
      throw error;
    }
  }

  async #begin<M extends Mode>(tables: readonly string[], mode: M, durability: Durability) {
    const scope = mode === 'readonly' ? tables : new Set([...tables, OWN_TABLE]);
    const begin = (connection: IDBPDatabase) =>
      connection.transaction([...scope], mode, { durability });
    const opening = this.connection();
    const connection = await opening;
    try {
      return begin(connection);
    } catch (error) {
      if (!isNamed(error, 'InvalidStateError')) throw error;
      // The browser has closed the connection, and its `close` event is still to come.
      this.#forget(opening);
      return begin(await this.connection());
    }
  }

  /** Throws, unless only a new page can go on: that one finds the drafts, as after every restart. */
  async #fail(error: unknown): Promise<never> {
    if (this.#wasOpen && error instanceof DOMException && CUT_OFF.test(error.message)) {
      location.reload();
      await new Promise(() => {});
    }
    throw asFailure(error);
  }

  #forget(opening: Promise<IDBPDatabase>): void {
    if (this.#connection === opening) this.#connection = undefined;
  }

  /** Opens the existing database. If tables or indexes are missing, its next version adds them. */
  async #open(version?: number): Promise<IDBPDatabase> {
    let connection: IDBPDatabase;
    try {
      connection = await this.#openVersion(version);
    } catch (error) {
      // Another window has upgraded the database already.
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
          // A failure here also rejects `openDB`, where it is handled.
          transaction.done.catch(() => {});
          if (oldVersion === 0 && (this.#wasOpen || wasKept(this.#name))) this.#resolveCleared();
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
  freezing: AbortSignal,
): Promise<T> {
  const undo = () => abort(transaction);
  freezing.addEventListener('abort', undo);
  // `done` rejects at the first failed request, when the reason for the abort isn't known yet.
  const completed = new Promise<void>((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve());
    transaction.addEventListener('abort', () =>
      // WebKit gives no reason when a full disk has undone it.
      reject(transaction.error ?? new DOMException('Undone by the browser.', 'QuotaExceededError')),
    );
  });
  completed.catch(() => {});
  transaction.done.catch(() => {});
  // A lost value fails only its own request: neither the abort nor other requests name the reason.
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
    undo();
    throw lost ?? transaction.error ?? error;
  } finally {
    freezing.removeEventListener('abort', undo);
  }
}

function abort(transaction: { abort(): void }): void {
  try {
    transaction.abort();
  } catch {
    // It has already ended.
  }
}

/** Chromium's errors when the disk has less space than the browser has assumed, and WebKit's for a full one. */
const NO_ROOM = /NO_SPACE|write blobs|Unable to store record/;
/** Chromium's errors for a missing and a damaged file: it stores values above some 64 KB in separate files. */
const LOST = /Data lost due to missing file|Failed to read large IndexedDB value/;

/**
 * WebKit's error in each page that was open when its storage process ended. iPhones end it in the background, and
 * the page never gets another one.
 */
const CUT_OFF = /Indexed Database server lost/;

/** Turns the browser's storage errors into a `StorageFailure`. */
function asFailure(error: unknown): unknown {
  if (!(error instanceof DOMException)) return error;
  // The error of a full disk has no message.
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
  // The next key is one above the highest that was ever used, so a deleted row sets the first number.
  for (const request of [table.put('', first - 1), table.delete(first - 1)])
    request.catch(() => {});
  return table;
}

/**
 * Sets a cookie that says that this database exists. When the system runs out of space, it clears all storage
 * of a site except for its cookies: that is how a cleared database is recognized.
 */
function markKept(name: string): void {
  document.cookie = `kept=${encodeURIComponent(name)}; max-age=${A_YEAR}; samesite=strict`;
}

function wasKept(name: string): boolean {
  return document.cookie.split('; ').includes(`kept=${encodeURIComponent(name)}`);
}
