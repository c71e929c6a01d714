/**
 * The one database of the client. A result is answered only once it is on the disk; a failure says
 * whether the disk is full. The connection comes back by itself after the browser has closed it.
 */
import { openDB, type IDBPDatabase, type IDBPTransaction } from 'idb';
import { StorageFailure, type Transaction } from '../services.ts';

export interface Table {
  /** Each row gets the next number as its key. */
  readonly numbered?: true;
  readonly indexes?: Readonly<Record<string, string | readonly string[]>>;
}
export type TableDescriptions = Readonly<Record<string, Table>>;

/** How long another window may keep an older form of the tables open before we give up. */
const BLOCKED_FOR = 5000;

type Connection = IDBPDatabase;

export class Database {
  readonly #name: string;
  readonly #tables: TableDescriptions;
  #connection: Promise<Connection> | undefined;

  constructor(name: string, tables: TableDescriptions) {
    this.#name = name;
    this.#tables = tables;
  }

  /** The open connection: another object each time the database had to be opened again. */
  connection(): Promise<Connection> {
    if (!this.#connection) {
      const opening = this.#open();
      this.#connection = opening;
      opening.catch(() => this.#forget(opening));
    }
    return this.#connection;
  }

  async transact<T>(
    tables: readonly string[],
    mode: 'readonly' | 'readwrite',
    work: (transaction: Transaction) => T | Promise<T>,
  ): Promise<T> {
    const transaction = await this.#begin(tables, mode);
    // The abort is reported below; a work that throws first must not leave it unhandled.
    transaction.done.catch(() => {});
    let result: T;
    try {
      result = await work(transaction as unknown as Transaction);
    } catch (error) {
      abort(transaction);
      throw error instanceof DOMException ? failure(error) : error;
    }
    try {
      await transaction.done;
    } catch (error) {
      throw failure(error);
    }
    return result;
  }

  async #begin(tables: readonly string[], mode: 'readonly' | 'readwrite') {
    const begin = (connection: Connection) =>
      connection.transaction([...tables], mode, { durability: 'strict' });
    const opened = this.connection();
    try {
      return begin(await opened);
    } catch (error) {
      if (!(error instanceof DOMException && error.name === 'InvalidStateError')) throw error;
      this.#forget(opened);
      return begin(await this.connection());
    }
  }

  #forget(connection: Promise<Connection>): void {
    if (this.#connection === connection) this.#connection = undefined;
  }

  async #open(): Promise<Connection> {
    let version: number | undefined;
    for (;;) {
      const connection = await this.#openVersion(version);
      if (isComplete(connection, this.#tables)) return connection;
      version = connection.version + 1;
      connection.close();
    }
  }

  async #openVersion(version: number | undefined): Promise<Connection> {
    const tables = this.#tables;
    let giveUp: (error: StorageFailure) => void;
    const blocked = new Promise<never>((_, reject) => {
      giveUp = reject;
    });
    const drop = () => {
      this.#connection = undefined;
    };
    const opening = openDB(this.#name, version, {
      upgrade: (connection, _old, _new, transaction) => build(connection, transaction, tables),
      blocked: () => {
        setTimeout(
          () => giveUp(new StorageFailure('failed', 'Another window keeps the database.')),
          BLOCKED_FOR,
        );
      },
      // Another window wants to change the tables: let it, and open again when needed.
      blocking: (_old, _new, event) => {
        (event.target as IDBDatabase).close();
        drop();
      },
      terminated: drop,
    });
    try {
      return await Promise.race([opening, blocked]);
    } catch (error) {
      // Another window has changed the tables in the meantime: take them as they are.
      if (error instanceof DOMException && error.name === 'VersionError') {
        return this.#openVersion(undefined);
      }
      throw error;
    }
  }
}

function isComplete(connection: Connection, tables: TableDescriptions): boolean {
  const names = Object.keys(tables);
  if (!names.every((name) => connection.objectStoreNames.contains(name))) return false;
  const transaction = connection.transaction(names);
  return names.every((name) => {
    const present = transaction.objectStore(name).indexNames;
    return Object.keys(tables[name]?.indexes ?? {}).every((index) => present.contains(index));
  });
}

function build(
  connection: Connection,
  transaction: IDBPTransaction<unknown, string[], 'versionchange'>,
  tables: TableDescriptions,
): void {
  for (const [name, { numbered, indexes = {} }] of Object.entries(tables)) {
    const store = connection.objectStoreNames.contains(name)
      ? transaction.objectStore(name)
      : connection.createObjectStore(name, { autoIncrement: numbered ?? false });
    for (const [index, path] of Object.entries(indexes)) {
      if (!store.indexNames.contains(index)) {
        store.createIndex(index, typeof path === 'string' ? path : [...path]);
      }
    }
  }
}

function abort(transaction: { abort(): void }): void {
  try {
    transaction.abort();
  } catch {
    // It has aborted by itself.
  }
}

function failure(error: unknown): StorageFailure {
  const { name, message } = error as DOMException;
  return new StorageFailure(name === 'QuotaExceededError' ? 'full' : 'failed', message, error);
}
