/**
 * The tables of the client's database. They share it so that a queued call, the record it changes
 * and that record's list row are kept together or not at all.
 */
import { unwrap, wrap } from 'idb';
import type { DBSchema, IDBPObjectStore, IDBPTransaction, StoreNames } from 'idb';
import { exec } from '../../device/bridge.ts';
import type { Durability, Sealed } from '../../device/services.ts';

/** A queued call. */
export interface Call {
  /** The user and the server that it was made for. */
  readonly owner: string;
  /** The name that this user logs in with. */
  readonly login: string;
  /** The organization that it is for; earlier releases didn't keep it. */
  readonly pmoId?: string;
  /** The counter bucket. */
  readonly bucket: string;
  /** 1 for the upload of a photo, 2 for a closing or a message that waits for one: no read has to wait for these. */
  readonly photo: 0 | 1 | 2;
  /** The key of the record that it changes; of a new one, also those of what names it, such as what it came of. */
  readonly about?: string | readonly string[];
  /** The record that it is about, in the user's words: known also when the device can't read the call any more. */
  readonly subject?: string;
  /** The numbers of those that must have arrived before. */
  readonly after?: readonly number[];
  /** Whether it goes past no other that does so, such as a message to tenants. Earlier releases didn't keep it. */
  readonly keepsOrder?: boolean;
  /** The placeholder of the record that it creates, or of what it adds to one. */
  readonly creates?: string;
  readonly adds?: string;
  readonly call: Sealed;
  /** A photo that takes long, or has failed while all else went well: it goes last. */
  readonly isLate?: true;
  /** The server's noes to it. */
  readonly noes?: Tries;
  /** How often the server was in trouble with it, or gave it no answer, while it was in order otherwise. */
  readonly troubles?: Tries;
  /** How often the server could not say what it has of the record, which this call tells all of. */
  readonly reads?: Tries;
}

/** Counted within an hour. */
export interface Tries {
  readonly count: number;
  /** When the first one was, in milliseconds since 1970. */
  readonly since: number;
}

export interface Tables extends DBSchema {
  /** Everything kept by key, as text. */
  values: { key: string; value: string };
  /** By key of `values`: the server's change code of the value as it is stored. */
  codes: { key: string; value: string };
  /** The transaction queue, in the order of its numbers. */
  calls: {
    key: number;
    value: Call;
    indexes: {
      owner: string;
      photo: [owner: string, photo: Call['photo']];
      bucket: [owner: string, bucket: string];
      about: [owner: string, about: string | string[]];
    };
  };
  /** By number: all but the call itself, which may be large, and large values get lost. */
  backups: { key: number; value: Omit<Call, 'call'> };
  /** Calls that the server has refused for good, under their numbers. */
  refused: {
    key: number;
    value: {
      readonly owner: string;
      readonly call: Call;
      /** What the server said. */
      readonly reply: Sealed;
      /** The HTTP status that came in the place of a reply. */
      readonly status?: number;
      /** Nothing can be sent any more: the device can't read the call, or its photo is gone. */
      readonly isLost?: boolean;
      /** Whether the user has heard of it. */
      readonly isTold: boolean;
      /** The parts of it that newer ones have told the server since. */
      readonly toldAnew?: readonly string[];
      /** As older versions had it: a newer one of its kind was taken, which may have told other parts. */
      readonly isOutdated?: boolean;
      /** The key of the record that it creates, which nobody but this device has. */
      readonly owns?: string;
    };
    indexes: { owner: string; owns: string };
  };
  /** By key of `values`: the number of the last queued call that changed it, kept after it was sent. */
  written: { key: string; value: { call: number }; indexes: { call: number } };
  /** The error log, one entry a row. */
  errors: JournalTable;
  /** The request log, one request a row. */
  requests: JournalTable;
}

interface JournalTable {
  key: number;
  /** `end` counts the characters written up to the end of this row since the first one ever. */
  value: { text: string; end: number };
}

/** What the device builds the tables from: numbered tables give each row its number. */
export const TABLES = {
  values: {},
  codes: {},
  calls: {
    /**
     * The server takes a call's number from a user once and has room for eight digits. Each device counts
     * from somewhere else, so that two phones of one user don't meet, nor one that was cleared itself.
     */
    get numbered() {
      return 1 + Math.floor(Math.random() * 90_000_000);
    },
    indexes: {
      owner: 'owner',
      photo: ['owner', 'photo'],
      bucket: ['owner', 'bucket'],
      about: ['owner', 'about'],
    },
  },
  backups: {},
  refused: { indexes: { owner: 'owner', owns: 'owns' } },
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
 * One transaction, answered once it has completed. Inside it only its own operations may be awaited.
 * `relaxed` is for what can be had again should the power fail; the user's own work can't.
 */
export async function transact<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite', T>(
  tables: readonly N[],
  mode: M,
  work: (transaction: Transaction<N, M>) => T | Promise<T>,
  durability?: Durability,
): Promise<T> {
  return (await exec('DataStorage', 'transact', [
    tables,
    mode,
    (transaction) => work(transaction as unknown as Transaction<N, M>),
    durability,
  ])) as T;
}

/** Texts of one table. */
type Texts = Pick<IDBPObjectStore<Tables, ['values'], 'values'>, 'name'>;

/** Asked for in one go; after it the page may answer its user. */
const PART = 100;

/**
 * The texts under these keys, in their order. A transaction ends its requests one after the other, so
 * only the last of a part is listened to: thousands cost little more than their texts.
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
    texts.push(...requests.map(({ result }) => result));
  }
  return texts;
}

/** Stores texts, and removes those that are undefined. What fails undoes the transaction. */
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
