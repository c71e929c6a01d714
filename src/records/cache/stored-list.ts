/**
 * A list of short rows as the server has sent it. Later changes are stored beside it, as rows to add, to
 * replace or to remove, so that a tap doesn't write thousands of rows. The server's next list replaces them.
 */
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { getKV, type StoreOp, type StoreOps } from '../../core/store/store.ts';
import { readTogether, Stored } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';
import { isPlaceholder, lastingId, type Identified } from '../reference.ts';
import type { Watched } from '../watch.ts';

/** `before` is undefined for a record that the device didn't have. */
export interface Change<T> {
  readonly before: T | undefined;
  readonly after: T;
}

interface Rows<T, R> {
  readonly key: () => string;
  readonly decodeRow: (row: unknown) => R;
  readonly toRow: (record: T) => R;
  /** Whether the record belongs in this list, as far as the device can tell. */
  readonly holds: (record: T) => boolean;
  /**
   * The server may list records that `holds` doesn't expect. Whether such a record stays after a change: as a
   * rule until it is closed or reassigned.
   */
  readonly stays?: (after: T, before: T) => boolean;
}

interface ChangedRow<R> {
  readonly row: R;
  /** Whether the record is in the list now; undefined if it is wherever the server's list has it. */
  readonly isHere: boolean | undefined;
}

export type StoredList<T extends Identified, R extends Identified> = ReturnType<
  typeof storedList<T, R>
>;

export function storedList<T extends Identified, R extends Identified>({
  key,
  decodeRow,
  toRow,
  holds,
  stays = () => true,
}: Rows<T, R>) {
  const sent = new Stored<readonly R[] | undefined>(
    key,
    (json) => {
      const { data } = record(json);
      if (!Array.isArray(data)) return undefined;
      const rows = list(data, decodeRow).map((row) => [row.serviceRequestId, row] as const);
      // Each once, and none without an id, which nobody could open.
      return [...new Map(rows.filter(([id]) => id !== '')).values()];
    },
    undefined,
  );
  const changes = new Stored<Readonly<Record<string, ChangedRow<R>>>>(
    () => `${key()}_since`,
    (json) =>
      Object.fromEntries(
        Object.entries(record(json)).map(([id, value]) => {
          const { row, isHere } = record(value);
          return [id, { row: decodeRow(row), isHere: isHere as boolean | undefined }];
        }),
      ),
    {},
  );

  /** Undefined if the list was never loaded. */
  async function read(): Promise<readonly R[] | undefined> {
    const [rows, changed] = await readTogether(sent, changes);
    if (!rows) return undefined;
    const listed = new Set(rows.map(({ serviceRequestId }) => serviceRequestId));
    const added = Object.entries(changed).filter(([id, { isHere }]) => isHere && !listed.has(id));
    return [
      ...added.map(([, { row }]) => row),
      ...rows.flatMap((row) => {
        const { serviceRequestId: id, externalMapping: placeholder } = row;
        // As long as the record is stored under its placeholder, that row is shown instead of the server's, or none.
        if (placeholder !== id && changed[placeholder]?.isHere !== undefined) return [];
        const change = changed[id];
        return change?.isHere === false ? [] : (change?.row ?? row);
      }),
    ];
  }

  async function createdHere(): Promise<readonly R[]> {
    const changed = Object.values(await changes.read());
    return changed.flatMap(({ row, isHere }) =>
      isHere && isPlaceholder(lastingId(row)) ? row : [],
    );
  }

  /** A new value under one of these keys changes the list. */
  const keys = () => [sent.key, changes.key];

  return {
    read,
    /**
     * For a screen: the rows that match. Before the first load these are only the records created here; if
     * there are none, the list is undefined instead of empty.
     */
    shown: (matches: (row: R) => boolean = () => true): Watched<readonly R[] | undefined> => ({
      get keys() {
        return keys();
      },
      async read() {
        const rows = await read();
        const found = (rows ?? (await createdHere())).filter(matches);
        return rows || found.length > 0 ? found : undefined;
      },
    }),
    /** Whether the list was ever loaded; its rows aren't read for that. */
    wasLoaded: async (): Promise<boolean> => (await getKV(sent.key)) !== '',
    get key(): string {
      return sent.key;
    },
    get keys(): readonly string[] {
      return keys();
    },
    async ids(): Promise<readonly string[]> {
      return (await read())?.map(({ serviceRequestId }) => serviceRequestId) ?? [];
    },
    /** The change code of the server's list; undefined once a record has changed here. */
    async code(): Promise<string | undefined> {
      const [changed, [code]] = await Promise.all([changes.read(), getChangeCodes([sent.key])]);
      return Object.keys(changed).length === 0 ? code : undefined;
    },

    /**
     * The operation that adds, replaces or removes the row of a changed record. With `onlyMoves` a row isn't
     * replaced: the server's next list brings it.
     */
    updateRow(change: () => Change<T> | undefined, onlyMoves = false): StoreOp {
      return changes.updateOp((kept) => {
        const changed = change();
        if (!changed) return kept;
        const { before, after } = changed;
        const { serviceRequestId: id, externalMapping } = after;
        const isHere = holds(after);
        const hasMoved = isHere !== (before !== undefined && holds(before));
        if (onlyMoves && !hasMoved) return kept;
        const { [externalMapping]: created, ...others } = kept;
        const known = kept[id] ?? created;
        const hasLeft = !isHere && before !== undefined && !stays(after, before);
        // Its closing was refused: whether it is in the list is up to the server again.
        const isOpenAgain = before !== undefined && !stays(before, before) && stays(after, after);
        const wasHere = isOpenAgain ? undefined : known?.isHere;
        return {
          ...others,
          [id]: { row: toRow(after), isHere: hasMoved || hasLeft ? isHere : wasHere },
        };
      });
    },

    /** The operation that removes a record whose unsent creation was deleted. */
    removeRow: (id: string): StoreOp =>
      changes.updateOp((kept) => {
        const { [id]: gone, ...others } = kept;
        return gone ? others : kept;
      }),

    /** The operations that store the server's next list. Changes that are newer than that list stay. */
    keep(reply: string, code: string, isNewer: (row: R) => boolean): StoreOps {
      return [
        [sent.key, reply, code],
        changes.updateOp((kept) => {
          const newer = Object.entries(kept).filter(([, { row }]) => isNewer(row));
          return newer.length === Object.keys(kept).length ? kept : Object.fromEntries(newer);
        }),
      ];
    },
    /** The ids of the records that were removed since the server's last list. */
    async removedIds(): Promise<readonly string[]> {
      const changed = Object.entries(await changes.read());
      return changed.filter(([, { isHere }]) => isHere === false).map(([id]) => id);
    },
    /** The rows of all records in the server's last list or added since, removed ones included. */
    async known(): Promise<readonly R[]> {
      const [rows = [], changed] = await readTogether(sent, changes);
      return [...rows, ...Object.values(changed).map(({ row }) => row)];
    },
  };
}
