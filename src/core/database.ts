/**
 * The tables of the client's database. They share it so that a queued call, the record it changes
 * and that record's list row are kept together or not at all.
 */
import type { DBSchema, IDBPTransaction, StoreNames } from 'idb';
import { exec } from '../device/bridge.ts';
import type { Sealed } from '../device/services.ts';

export interface Tables extends DBSchema {
  /** Everything kept by key, as text. */
  values: { key: string; value: string };
  /** The transaction queue, in the order of its numbers. */
  calls: {
    key: number;
    value: {
      /** The user and the server that the call was made for. */
      owner: string;
      /** The counter bucket. */
      bucket: string;
      reqId: string;
      call: Sealed;
    };
    indexes: { owner: string; bucket: [owner: string, bucket: string]; reqId: string };
  };
  /** The error log, one entry a row. */
  errors: JournalTable;
}

interface JournalTable {
  key: number;
  /** `end` counts the characters written up to the end of this row since the first one ever. */
  value: { text: string; end: number };
}

/** What the device builds the tables from: numbered tables give each row its number. */
export const TABLES = {
  values: {},
  calls: {
    numbered: true,
    indexes: { owner: 'owner', bucket: ['owner', 'bucket'], reqId: 'reqId' },
  },
  errors: { numbered: true },
} as const satisfies Record<
  StoreNames<Tables>,
  { numbered?: true; indexes?: Record<string, string | readonly string[]> }
>;

export type Transaction<
  N extends StoreNames<Tables>,
  M extends 'readonly' | 'readwrite' = 'readwrite',
> = IDBPTransaction<Tables, N[], M>;

/** One transaction, answered once it has completed. Inside it only its own operations may be awaited. */
export async function transact<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite', T>(
  tables: readonly N[],
  mode: M,
  work: (transaction: Transaction<N, M>) => T | Promise<T>,
): Promise<T> {
  return (await exec('DataStorage', 'transact', [
    tables,
    mode,
    (transaction) => work(transaction as unknown as Transaction<N, M>),
  ])) as T;
}
