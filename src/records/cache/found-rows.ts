/**
 * What the server has found where the user looked for records, such as the tasks of one building. The
 * device keeps what was found last, with what was looked up, and has nothing for any other.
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
  /** Whether the record stays there after a change: as a rule it is open, and still the same person's. */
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
      // An earlier version kept what was looked up as a question.
      const { lookup, question, data } = record(json);
      return { lookup: text(lookup ?? question), data: list(data, decodeRow) };
    },
    undefined,
  );
  /** The rows as the user has left their records: those that they have ended are gone. */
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
    async ids(): Promise<readonly string[]> {
      return (await stored.read())?.data.map(({ serviceRequestId }) => serviceRequestId) ?? [];
    },
    /** Undefined while something else was looked up last; what was read stays, whatever another window looks up. */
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
    /** The step that keeps what was found, with the changes that the server doesn't know of yet. */
    keep(
      lookup: string,
      rows: readonly R[],
      changeOf: (id: string) => Change<T> | undefined,
    ): StoreOp {
      return [stored.key, () => JSON.stringify({ lookup, data: withChanges(rows, changeOf) })];
    },
    /** The step that follows a changed record. */
    updateRow(change: () => Change<T> | undefined): StoreOp {
      return stored.updateOp((found) => {
        const now = change();
        const isIt = (id: string) => id === now?.after.serviceRequestId;
        if (!found?.data.some(({ serviceRequestId }) => isIt(serviceRequestId))) return found;
        return { ...found, data: withChanges(found.data, (id) => (isIt(id) ? now : undefined)) };
      });
    },
  };
}
