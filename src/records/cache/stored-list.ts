/**
 * A list of short rows as the server has sent it. What has happened to its records since lies beside
 * it: rows that are put in, replaced or taken out, so that a tap doesn't write thousands of them. The
 * next list from the server takes their place.
 */
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { getKV, type StoreOp, type StoreOps } from '../../core/store/store.ts';
import { readTogether, Stored } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';
import { isPlaceholder, lastingId, type Identified } from '../reference.ts';
import type { Watched } from '../watch.ts';

/** `before` is undefined for a record that is new here. */
export interface Change<T> {
  readonly before: T | undefined;
  readonly after: T;
}

interface Rows<T, R> {
  readonly key: () => string;
  readonly decodeRow: (row: unknown) => R;
  readonly toRow: (record: T) => R;
  /** Whether the record belongs here, by all that the device knows. */
  readonly holds: (record: T) => boolean;
  /** Whether one stays that the server lists for reasons of its own: as a rule until it ends or is handed on. */
  readonly stays?: (after: T, before: T) => boolean;
}

interface Since<R> {
  readonly row: R;
  /** Undefined where the server's list knows better. */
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
      // Each once, and none that nobody could open.
      return [...new Map(rows.filter(([id]) => id !== '')).values()];
    },
    undefined,
  );
  const since = new Stored<Readonly<Record<string, Since<R>>>>(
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

  /** Undefined while it has never been loaded. */
  async function read(): Promise<readonly R[] | undefined> {
    const [rows, changed] = await readTogether(sent, since);
    if (!rows) return undefined;
    const listed = new Set(rows.map(({ serviceRequestId }) => serviceRequestId));
    const added = Object.entries(changed).filter(([id, { isHere }]) => isHere && !listed.has(id));
    return [
      ...added.map(([, { row }]) => row),
      ...rows.flatMap((row) => {
        const { serviceRequestId: id, externalMapping: placeholder } = row;
        // While the creation counts as unsent, the record that was made here stands for both.
        if (placeholder !== id && changed[placeholder]?.isHere) return [];
        const now = changed[id];
        return now?.isHere === false ? [] : (now?.row ?? row);
      }),
    ];
  }

  async function made(): Promise<readonly R[]> {
    const changed = Object.values(await since.read());
    return changed.flatMap(({ row, isHere }) =>
      isHere && isPlaceholder(lastingId(row)) ? row : [],
    );
  }

  /** Whatever changes here changes the list. */
  const keys = () => [sent.key, since.key];

  return {
    read,
    /**
     * For a screen: the rows that match. Of a list that was never loaded these are the ones that were made
     * here; it isn't there without any, rather than empty.
     */
    shown: (matches: (row: R) => boolean = () => true): Watched<readonly R[] | undefined> => ({
      get keys() {
        return keys();
      },
      async read() {
        const rows = await read();
        const found = (rows ?? (await made())).filter(matches);
        return rows || found.length > 0 ? found : undefined;
      },
    }),
    /** Whether it has ever been loaded, without a look at its rows. */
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
    /** The change code of the server's list; none once a record has changed here. */
    async code(): Promise<string | undefined> {
      const [changed, [code]] = await Promise.all([since.read(), getChangeCodes([sent.key])]);
      return Object.keys(changed).length === 0 ? code : undefined;
    },

    /**
     * The step that follows a changed record: its row is put in or taken out when that is what has
     * changed, and replaced where there is one. `onlyMoves` leaves the last to the next list.
     */
    updateRow(change: () => Change<T> | undefined, onlyMoves = false): StoreOp {
      return since.updateOp((kept) => {
        const now = change();
        if (!now) return kept;
        const { before, after } = now;
        const { serviceRequestId: id, externalMapping } = after;
        const isHere = holds(after);
        const hasMoved = isHere !== (before !== undefined && holds(before));
        if (onlyMoves && !hasMoved) return kept;
        const { [externalMapping]: created, ...others } = kept;
        const known = kept[id] ?? created;
        const hasLeft = !isHere && before !== undefined && !stays(after, before);
        // Its end came to nothing: the server still lists it for its own reasons.
        const goesOn = before !== undefined && !stays(before, before) && stays(after, after);
        const wasHere = goesOn ? undefined : known?.isHere;
        return {
          ...others,
          [id]: { row: toRow(after), isHere: hasMoved || hasLeft ? isHere : wasHere },
        };
      });
    },

    /** The step that takes a record off that was made here and has come to nothing. */
    removeRow: (id: string): StoreOp =>
      since.updateOp((kept) => {
        const { [id]: gone, ...others } = kept;
        return gone ? others : kept;
      }),

    /** The steps that store the server's next list; what is newer than that stays beside it. */
    keep(reply: string, code: string, isNewer: (id: string) => boolean): StoreOps {
      return [
        [sent.key, reply, code],
        since.updateOp((kept) => {
          const newer = Object.entries(kept).filter(([id]) => isNewer(id));
          return newer.length === Object.keys(kept).length ? kept : Object.fromEntries(newer);
        }),
      ];
    },
    /** The ids of those that have left since the last list. */
    async removedIds(): Promise<readonly string[]> {
      const changed = Object.entries(await since.read());
      return changed.filter(([, { isHere }]) => isHere === false).map(([id]) => id);
    },
    /** The ids of all records that were here since the last list, those that have left included. */
    async knownIds(): Promise<readonly string[]> {
      const [rows = [], changed] = await readTogether(sent, since);
      return [...rows.map(({ serviceRequestId }) => serviceRequestId), ...Object.keys(changed)];
    },
  };
}
