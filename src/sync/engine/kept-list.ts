/**
 * A list that is stored as the server sends it, with its change code. The transaction that stores it also
 * removes the records that it no longer contains.
 */
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { eachUnlessWritten } from '../../core/reads/reads.ts';
import { getKV, remove } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';
import type { ListSource, Row } from './load-list.ts';

/** All keys under which the device stores something of this record. */
export type KeysOf = (id: string) => Promise<readonly string[]>;

export interface KeptSource<R extends Row> extends ListSource<R> {
  readonly read: () => Promise<readonly R[]>;
}

export function keptList<R extends Row>(
  key: () => string,
  decodeRow: (row: unknown) => R,
  keysOf: KeysOf,
) {
  /** The stored rows. */
  async function read(): Promise<readonly R[]> {
    return list(record(decodeJSON(await getKV(key())))['data'], decodeRow);
  }
  return {
    read,
    rows: { ids: async () => (await read()).map(({ id }) => id) },
    decodeRow,
    async code() {
      const [code] = await getChangeCodes([key()]);
      return code;
    },
    async keep({ rows, reply, code }) {
      const listed = new Set(rows.map(({ id }) => id));
      const removed = (await read()).filter(({ id }) => !listed.has(id));
      const keys = await Promise.all(removed.map(({ id }) => keysOf(id)));
      return [[[key(), reply, code]], eachUnlessWritten(remove(keys.flat()))];
    },
  } satisfies Partial<KeptSource<R>>;
}
