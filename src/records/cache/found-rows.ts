/**
 * The results of the user's last lookup on the server, such as the tasks of one building. Only the last
 * one is stored, together with what was looked up.
 */
import type { StoreOp } from '../../core/store/store.ts';
import { Stored } from '../../core/store/stored.ts';
import { list, record, text } from '../../core/text/decode.ts';
import type { Identified } from '../reference.ts';
import type { Watched } from '../watch.ts';
import type { Change } from './stored-list.ts';

interface Rows<T, R> {
  readonly key: () => string;
  readonly decodeRow: (row: unknown) => R;
  readonly toRow: (record: T) => R;
  /** Whether a changed record stays in the results: as a rule while it is open and has the same assignee. */
  readonly stays: (after: T, before: T) => boolean;
}

interface Found<R> {
  readonly lookup: string;
  readonly data: readonly R[];
}

export type FoundRows<T extends Identified, R extends Identified> = ReturnType<
  typeof foundRows<T, R>
>;

export function foundRows<T extends Identified, R extends Identified>({
  key,
  decodeRow,
  toRow,
  stays,
}: Rows<T, R>) {
  const stored = new Stored<Found<R> | undefined>(
    key,
    (json) => {
      const { lookup, data } = record(json);
      return { lookup: text(lookup), data: list(data, decodeRow) };
    },
    undefined,
  );
  const known = async (): Promise<readonly R[]> => (await stored.read())?.data ?? [];
  /** The rows with the changes of their records; without records that were closed or reassigned. */
  const withChanges = (rows: readonly R[], changeOf: (id: string) => Change<T> | undefined) =>
    rows.flatMap((row) => {
      const change = changeOf(row.serviceRequestId);
      if (!change) return row;
      const { before = change.after, after } = change;
      return stays(after, before) ? toRow(after) : [];
    });

  return {
    get key(): string {
      return stored.key;
    },
    known,
    async ids(): Promise<readonly string[]> {
      return (await known()).map(({ serviceRequestId }) => serviceRequestId);
    },
    /**
     * The rows of this lookup; undefined if another one was stored last. Rows that were read once stay, even
     * if another window looks up something else.
     */
    for(lookup: string): Watched<readonly R[] | undefined> {
      let rows: readonly R[] | undefined;
      return {
        get keys() {
          return [stored.key];
        },
        async read() {
          const found = await stored.read();
          if (found?.lookup === lookup) rows = found.data;
          return rows;
        },
      };
    },
    /** The operation that stores the results, with changes that the server doesn't have yet. */
    keep(
      lookup: string,
      rows: readonly R[],
      changeOf: (id: string) => Change<T> | undefined,
    ): StoreOp {
      return [stored.key, () => JSON.stringify({ lookup, data: withChanges(rows, changeOf) })];
    },
    /** The operation that updates the row of a changed record. */
    updateRow(change: () => Change<T> | undefined): StoreOp {
      return stored.updateOp((found) => {
        const changed = change();
        const isChanged = (id: string) => id === changed?.after.serviceRequestId;
        if (!found?.data.some(({ serviceRequestId }) => isChanged(serviceRequestId))) return found;
        const changeOf = (id: string) => (isChanged(id) ? changed : undefined);
        return { ...found, data: withChanges(found.data, changeOf) };
      });
    },
  };
}

/** Those of these lookups whose results include the record. */
export async function foundWith<T extends Identified, R extends Identified>(
  lookups: readonly FoundRows<T, R>[],
  id: string,
): Promise<readonly FoundRows<T, R>[]> {
  const ids = await Promise.all(lookups.map((one) => one.ids()));
  return lookups.filter((_, index) => ids[index]!.includes(id));
}
