/**
 * Records that the device keeps one by one, and the lists that hold a short row of each. A record is
 * found by its id or by the placeholder under which a phone created it, whatever list it is in. What
 * changes a record changes its rows too, in one transaction, and makes the server's copy be read again.
 */
import { list, record } from '../core/text/decode.ts';
import { getPMO } from '../core/session/session.ts';
import { getCodes } from '../core/store/codes.ts';
import { getKV, remove, type Steps } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { isPlaceholder } from './reference.ts';

interface Identified {
  /** A placeholder until the server has the record. */
  readonly serviceRequestId: string;
  /** The placeholder under which a phone created it, '' for others. */
  readonly externalMapping: string;
  /** The record's change code on the server. */
  readonly fcode: string;
}

export interface Kind<T extends Identified, R extends Identified> {
  readonly key: (id: string) => string;
  readonly decode: (value: unknown) => T;
  readonly toRow: (record: T) => R;
  /** The files that a record brings along. */
  readonly documentsOf: (record: T) => readonly unknown[];
  readonly lists: readonly StoredList<R>[];
}

export type StoredList<R extends Identified> = ReturnType<typeof storedList<R>>;

/**
 * A list of short rows. It stays as the server sent it; rows that have changed since lie beside it
 * under their ids, so that a tap doesn't write thousands of them. The next list takes their place.
 */
export function storedList<R extends Identified>(
  key: () => string,
  decodeRow: (row: unknown) => R,
) {
  const rows = new Stored<readonly R[] | undefined>(
    key,
    (json) => {
      const { data } = record(json);
      return Array.isArray(data) ? list(data, decodeRow) : undefined;
    },
    undefined,
  );
  const changed = new Stored<Readonly<Record<string, R>>>(
    () => `${key()}_changed`,
    (json) =>
      Object.fromEntries(Object.entries(record(json)).map(([id, row]) => [id, decodeRow(row)])),
    {},
  );
  return {
    get key(): string {
      return rows.key;
    },
    /** Whatever changes here changes the list. */
    get keys(): readonly string[] {
      return [rows.key, changed.key];
    },
    /** Undefined while it has never been loaded. */
    async read(): Promise<readonly R[] | undefined> {
      const [all, changes] = await Promise.all([rows.read(), changed.read()]);
      return all?.map((row) => changes[row.serviceRequestId] ?? row);
    },
    /** The steps that put a row in the place of those with these ids, where the list has any. */
    change(ids: readonly string[], row: () => R | undefined): Steps {
      return [
        changed.step((kept) => {
          const now = row();
          return now ? { ...kept, ...Object.fromEntries(ids.map((id) => [id, now])) } : kept;
        }),
      ];
    },
    /** The steps that keep the list as the server has sent it. */
    keep(reply: string, code: string): Steps {
      return [
        [rows.key, reply],
        [changed.key, '{}', code],
      ];
    },
    /** The server's code of the list; none as soon as a row has changed here. */
    async code(): Promise<string | undefined> {
      const [code] = await getCodes([changed.key]);
      return code;
    },
  };
}

/** By placeholder: the id that the server has given the record since. */
const changedLocalIds = new Stored<Readonly<Record<string, string>>>(
  () => `changedLocalIds${getPMO().id}`,
  (json) => record(json) as Record<string, string>,
  {},
);

async function currentId(id: string): Promise<string> {
  return (isPlaceholder(id) && (await changedLocalIds.read())[id]) || id;
}

export function createRecordCache<T extends Identified, R extends Identified>(kind: Kind<T, R>) {
  const documentsKey = (id: string) => `${kind.key(id)}_documents`;

  function decodeReply(reply: string | undefined): T | undefined {
    const [stored] = list(record(decodeJSON(reply))['data'], kind.decode);
    // Without a number nobody would know which one a change is about.
    return Number(stored?.serviceRequestId) === 0 ? undefined : stored;
  }

  function documentsOf(of: T): string {
    return JSON.stringify({
      serviceRequestId: of.serviceRequestId,
      documents: kind.documentsOf(of),
    });
  }

  function keysOf(id: string): readonly string[] {
    return [kind.key(id), documentsKey(id)];
  }

  /** Undefined when the device doesn't have the record. */
  async function read(id: string): Promise<T | undefined> {
    return decodeReply(await getKV(kind.key(await currentId(id))));
  }

  /**
   * The steps that change a record, as it is stored at that moment, and its rows. One that has left
   * the device while it was on screen is changed as it was `shown`.
   */
  async function change(id: string, change: (stored: T) => T, shown?: T): Promise<Steps> {
    const now = await currentId(id);
    let changed: T | undefined;
    return [
      [
        kind.key(now),
        (reply) => {
          const stored = decodeReply(reply) ?? shown;
          changed = stored && change(stored);
          return changed
            ? JSON.stringify({ success: true, hashcode: '', listSize: 1, data: [changed] })
            : reply;
        },
      ],
      [documentsKey(now), (kept) => (changed ? documentsOf(changed) : kept)],
      ...changeRows([now], () => changed),
    ];
  }

  function changeRows(ids: readonly string[], changed: () => T | undefined): Steps {
    const row = () => {
      const record = changed();
      return record && kind.toRow(record);
    };
    return kind.lists.flatMap((one) => one.change(ids, row));
  }

  /** The steps that keep what the server has sent of a record, under its change code. */
  function keep(fresh: T, reply: string, code = fresh.fcode): Steps {
    const { serviceRequestId, externalMapping } = fresh;
    return [
      [kind.key(serviceRequestId), reply, code],
      [documentsKey(serviceRequestId), documentsOf(fresh)],
      ...(externalMapping ? arrived(externalMapping, serviceRequestId) : []),
    ];
  }

  /** The same for a record that was read by itself: its rows follow. Nothing when it is stored already. */
  async function renew(fresh: T, reply: string): Promise<readonly Steps[]> {
    const { serviceRequestId, externalMapping, fcode } = fresh;
    const [code] = await getCodes([kind.key(serviceRequestId)]);
    if (code && code === fcode) return [];
    const ids = externalMapping ? [serviceRequestId, externalMapping] : [serviceRequestId];
    return [keep(fresh, reply), changeRows(ids, () => fresh)];
  }

  /** From now on the record created here is found under the server's id. */
  function arrived(placeholder: string, id: string): Steps {
    return [
      changedLocalIds.step((ids) => ({ ...ids, [placeholder]: id })),
      ...remove(keysOf(placeholder)),
    ];
  }

  return { key: kind.key, keysOf, read, change, keep, renew };
}
