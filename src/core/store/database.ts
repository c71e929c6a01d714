/**
 * The tables of the client's database. They are in one database so that a queued call, the record that it
 * changes and that record's row in a list can be stored in one transaction.
 */
import { unwrap, wrap } from 'idb';
import type { DBSchema, IDBPObjectStore, IDBPTransaction, StoreNames } from 'idb';
import { device } from '../../device/bridge.ts';
import { StorageFailure, type Durability, type Sealed } from '../../device/services.ts';

/** Reads wait for the changes that are still to be sent, but not for pictures, which may take long. */
export const PICTURE = {
  none: 0,
  photo: 1,
  /** A signature, or what follows a picture, such as a closing that lists its photos. */
  other: 2,
} as const;

/** A queued call. */
export interface Call {
  /** The user whose call it is, and their server. */
  readonly owner: string;
  /** The name that this user logs in with. */
  readonly login: string;
  /** The user's organization. */
  readonly pmoId: string;
  /** Under which name it counts as unsent. */
  readonly bucket: string;
  /** Whether it sends a picture, or follows one. */
  readonly picture: (typeof PICTURE)[keyof typeof PICTURE];
  /** The key of the record that it changes. For a new record, the keys of those that refer to it follow. */
  readonly recordKeys?: string | readonly string[];
  /** The keys of all values that were changed with it. */
  readonly valueKeys?: readonly string[];
  /** The record's name for the user, which is still known when the call itself can't be read any more. */
  readonly subject: string;
  /** The numbers of the calls that it depends on. */
  readonly dependencies?: readonly number[];
  /** The numbers of the pictures that it must not overtake, and of what follows them. */
  readonly follows?: readonly number[];
  /** Such calls keep their order among each other, as messages to tenants do. */
  readonly keepsOrder: boolean;
  /** The placeholder of the record that it creates, or of what it adds to a record. */
  readonly creates?: string;
  readonly adds?: string;
  readonly call: Sealed;
  /** Its author has sent it again, knowing what others have decided since. */
  readonly ignoresConflicts?: true;
  /** It was refused, and its author has sent it again: its record was read anew, and lacks it. */
  readonly isSentAgain?: true;
  /**
   * The number that a decision is sent under then. If the server knows the first one already, it would ignore
   * the call.
   */
  readonly token?: number;
  /** How often the server has rejected it. */
  readonly rejections?: Tries;
  /** How often it failed or timed out while the server accepted other requests. */
  readonly troubles?: Tries;
  /** How often it couldn't be rebased, since the server didn't give the record's present values. */
  readonly failedReads?: Tries;
  /** A photo or signature that didn't get through, while other calls may. */
  readonly isStuck?: true;
}

/** Failures within one hour. */
export interface Tries {
  readonly count: number;
  /** When the first one was, in milliseconds since 1970. */
  readonly since: number;
}

export interface Tables extends DBSchema {
  /** All values of `store.ts`, as text by key. */
  values: { key: string; value: string };
  /** By key of `values`: the server's change code of the value as it is stored. */
  codes: { key: string; value: string };
  /** The queue, in the order of its numbers. */
  calls: {
    key: number;
    value: Call;
    indexes: {
      owner: string;
      picture: [owner: string, picture: Call['picture']];
      bucket: [owner: string, bucket: string];
      recordKeys: [owner: string, recordKeys: string | string[]];
    };
  };
  /** Copies of the queue's rows without the sealed call: a failing disk loses large values first. */
  backups: { key: number; value: Omit<Call, 'call'> };
  /** Calls that the server has refused for good, under their numbers. */
  refused: {
    key: number;
    value: {
      readonly owner: string;
      readonly call: Call;
      /** The server's reply. */
      readonly reply: Sealed;
      /** The HTTP status, where there was no reply. */
      readonly status?: number;
      /** It can't be sent again: the device has lost the call or its photo. */
      readonly isLost?: boolean;
      /** It was not sent: the reply says what others have decided since. */
      readonly isConflict?: boolean;
      /** Whether the user has seen the refusal. */
      readonly isSeen: boolean;
      /** The parts of the record that newer accepted calls have overwritten. */
      readonly overwritten?: readonly string[];
      /** A message to tenants who have got a later one since. */
      readonly isOvertaken?: boolean;
      /** The key of the record that it creates, which exists only on this device. */
      readonly createdKey?: string;
    };
    indexes: { owner: string; createdKey: string };
  };
  /** By key of `values`: the last call that changed the value. It stays after the call was sent. */
  written: { key: string; value: { call: number }; indexes: { call: number } };
  /** The error log, one entry a row. */
  errors: JournalTable;
  /** The request log, one request a row. */
  requests: JournalTable;
}

interface JournalTable {
  key: number;
  /** `end` counts all characters ever written to the table, up to the end of this row. */
  value: { text: string; end: number };
}

/** From this the device creates the tables. A numbered table gives each row the next number as its key. */
export const TABLES = {
  values: {},
  codes: {},
  calls: {
    /**
     * The server accepts each number only once from a user, with up to eight digits. The first one is random,
     * so that two phones of a user don't use the same, nor does a phone whose storage was cleared.
     */
    get numbered() {
      return 1 + Math.floor(Math.random() * 90_000_000);
    },
    indexes: {
      owner: 'owner',
      picture: ['owner', 'picture'],
      bucket: ['owner', 'bucket'],
      recordKeys: ['owner', 'recordKeys'],
    },
  },
  backups: {},
  refused: { indexes: { owner: 'owner', createdKey: 'createdKey' } },
  written: { indexes: { call: 'call' } },
  errors: { numbered: 1 },
  requests: { numbered: 1 },
} as const satisfies Record<
  StoreNames<Tables>,
  { numbered?: number; indexes?: Record<string, string | readonly string[]> }
>;

export type Transaction<
  N extends StoreNames<Tables>,
  M extends 'readonly' | 'readwrite' = 'readwrite',
> = IDBPTransaction<Tables, N[], M>;

/**
 * Runs one transaction, and resolves when it has completed. Inside it only its own operations may be awaited.
 * `relaxed` is faster, but may be lost when the power fails: only for data that the server can give again.
 */
export function transact<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite', T>(
  tables: readonly N[],
  mode: M,
  work: (transaction: Transaction<N, M>) => T | Promise<T>,
  durability?: Durability,
): Promise<T> {
  return device.storage.transact(
    tables,
    mode,
    (transaction) => work(transaction as unknown as Transaction<N, M>),
    durability,
  );
}

/**
 * Throws if one of these values reads as nothing, because the file of a large one was damaged. It is replaced
 * then, and the transaction runs again.
 */
export function checkWhole(values: readonly unknown[]): void {
  if (values.includes(null)) throw new StorageFailure('lost', 'A stored value reads as nothing.');
}

/** A table of texts. */
type Texts = Pick<IDBPObjectStore<Tables, ['values'], 'values'>, 'name'>;

/** How many texts are read at once; between two parts the page can react to its user. */
const PART = 100;

/**
 * The texts under these keys, in their order. Requests of a transaction complete in order, so it is enough to
 * await the last one of each part; awaiting thousands would take most of the time.
 */
export async function getMany(
  table: Texts,
  keys: readonly string[],
): Promise<(string | undefined)[]> {
  const plain = unwrap(table as unknown as IDBPObjectStore);
  const texts: (string | undefined)[] = [];
  for (let from = 0; from < keys.length; from += PART) {
    const part = keys.slice(from, from + PART);
    const requests = part.map((key) => plain.get(key) as IDBRequest<string | undefined>);
    await wrap(requests.at(-1)!);
    const found = requests.map(({ result }) => result);
    checkWhole(found);
    texts.push(...found);
  }
  return texts;
}

/** Stores texts, and removes the keys whose text is undefined. A failure aborts the transaction. */
export function putMany(
  table: Texts,
  entries: readonly (readonly [key: string, text: string | undefined])[],
): void {
  const plain = unwrap(table as unknown as IDBPObjectStore);
  for (const [key, text] of entries) {
    if (text === undefined) plain.delete(key);
    else plain.put(text, key);
  }
}
