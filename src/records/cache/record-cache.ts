/**
 * Stores the records of one kind, each under a key of its own. A record is found by its id or by the
 * placeholder under which a phone created it. A change of a record, made here or on the server, updates
 * its rows in lists in the same transaction.
 */
import type { Group } from '../../core/reads/reads.ts';
import { onQueue } from '../../core/queue/events.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { tryStore } from '../../core/store/try-store.ts';
import {
  commit,
  getKV,
  keysUnder,
  remove,
  type StoreOp,
  type StoreOps,
} from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';
import type { Fresh, Row } from '../../sync/engine/load-list.ts';
import { removeMyTasksItem } from '../stored-tasks.ts';
import { isPlaceholder, withoutLinks, type Identified } from '../reference.ts';
import type { WriteSettings, Editable } from '../save.ts';
import type { FoundRows } from './found-rows.ts';
import { serverIds, currentId } from './server-ids.ts';
import { documentsKey, filesUnder, isDocumentsKey } from './record-files.ts';
import type { Change, StoredList } from './stored-list.ts';

export interface Kind<T extends Editable, R extends Identified> extends WriteSettings<T> {
  readonly key: (id: string) => string;
  readonly decode: (value: unknown) => T;
  /** The files of a record. */
  readonly documentsOf: (record: T) => readonly unknown[];
  /** For records that are tasks: a closed one is removed from the user's tasks. */
  readonly isOpen?: (record: T) => boolean;
  readonly lists: readonly StoredList<T, R>[];
  /** The lists of a record where they depend on it: equipment has one for each building. */
  readonly listsOf?: (record: T) => readonly StoredList<T, R>[];
  /** The results of the user's lookups. */
  readonly found?: readonly FoundRows<T, R>[];
  /** Which of these records stay stored although no list names them any more; by default none. */
  readonly stillNeeded?: (ids: readonly string[]) => Promise<readonly string[]>;
  /** Adds to the server's copy what only the stored one has: the placeholders of what was created here. */
  readonly inherit?: (fresh: T, before: T) => T;
}

export type RecordCache<T extends Editable, R extends Identified> = ReturnType<
  typeof createRecordCache<T, R>
>;

export function createRecordCache<T extends Editable, R extends Identified>(kind: Kind<T, R>) {
  const { lists, found = [] } = kind;

  function keysOf(id: string): readonly string[] {
    return [kind.key(id), documentsKey(kind.key(id))];
  }

  /** For each record, the keys of its list of files and of its parts. */
  const keysBeside = (ids: readonly string[]) => keysUnder(ids.map((id) => `${kind.key(id)}_`));

  /** The record decoded last: while it is open, it is read again and again. */
  let latest: { readonly reply: string | undefined; readonly decoded: T | undefined } | undefined;

  function decode(reply: string | undefined): T | undefined {
    if (!latest || latest.reply !== reply) {
      const [decoded] = list(record(decodeJSON(reply))['data'], kind.decode);
      // A record without an id couldn't be changed: it counts as absent.
      const hasNoId = Number(decoded?.serviceRequestId) === 0;
      latest = { reply, decoded: hasNoId ? undefined : decoded };
    }
    return latest.decoded;
  }

  const encode = (one: T) =>
    JSON.stringify({ success: true, hashcode: '', listSize: 1, data: [one] });

  /** Undefined without files: then nothing is stored, and thousands of records have none. */
  function encodeDocuments(of: T): string | undefined {
    const documents = kind.documentsOf(of);
    const { serviceRequestId } = of;
    return documents.length > 0 ? JSON.stringify({ serviceRequestId, documents }) : undefined;
  }

  /** Undefined if the device doesn't have the record. */
  async function read(id: string): Promise<T | undefined> {
    const presentId = await currentId(id);
    const reply = await getKV(kind.key(presentId));
    if (reply || !isPlaceholder(presentId)) return decode(reply);
    // The server's id may have been stored since the first line.
    return decode(await getKV(kind.key(await currentId(presentId))));
  }

  /**
   * The operations that change the stored record and its rows in lists. If the record was removed from the
   * device while it was on screen, the copy that was `shown` is changed and stored.
   */
  async function change(shown: T, change: (stored: T) => T): Promise<StoreOps> {
    const id = await currentId(shown.serviceRequestId);
    let changed: Change<T> | undefined;
    return [
      [
        kind.key(id),
        (reply) => {
          const before = decode(reply) ?? shown;
          changed = { before, after: change(before) };
          return encode(changed.after);
        },
      ],
      [documentsKey(kind.key(id)), (kept) => (changed ? encodeDocuments(changed.after) : kept)],
      ...lists.map((one) => one.updateRow(() => changed)),
      ...(await foundWith(id)).map((one) => one.updateRow(() => changed)),
    ];
  }

  /** The operation that updates a stored record alone, for instance after one of its parts was read. */
  function updateOp(id: string, change: (stored: T) => T): StoreOp {
    return [
      kind.key(id),
      (reply) => {
        const before = decode(reply);
        const after = before && change(before);
        return after === before ? reply : encode(after!);
      },
    ];
  }

  /** The lookups whose results include the record. */
  async function foundWith(id: string): Promise<readonly FoundRows<T, R>[]> {
    const ids = await Promise.all(found.map((one) => one.ids()));
    return found.filter((_, index) => ids[index]!.includes(id));
  }

  /** The operations that store a record created here. They throw if it was created already. */
  function add(created: T): StoreOps {
    const { serviceRequestId: id } = created;
    const change = () => ({ before: undefined, after: created });
    const once = <V>(stored: V, isKnown: boolean): V => {
      if (isKnown) throw new Error(`${id} has been created before.`);
      return stored;
    };
    return [
      serverIds.updateOp((ids) => once(ids, id in ids)),
      [kind.key(id), (stored) => once(encode(created), stored !== undefined)],
      [documentsKey(kind.key(id)), () => encodeDocuments(created)],
      ...lists.map((one) => one.updateRow(change)),
    ];
  }

  // If the user deletes the unsent creation of a record, the record goes with it.
  onQueue((event) => {
    const isOurs =
      event.type === 'deleted' && event.creates && event.about === kind.key(event.creates);
    if (isOurs) void forget(event.creates!, event.namedIn);
  });
  async function forget(id: string, namedIn: readonly string[] = []): Promise<void> {
    const [beside = []] = await keysBeside([id]);
    const stored = decode(await getKV(kind.key(id)));
    const rows = ((stored && kind.listsOf?.(stored)) ?? lists).map((one) => one.removeRow(id));
    const links = namedIn.map((key): StoreOp => [key, (text) => withoutLinks(text, id)]);
    await tryStore(commit([...links, ...remove([kind.key(id), ...beside]), ...rows]));
  }

  /** Stores a record that a load has read, unless the user has changed it since. Its list is stored later. */
  function keep(fresh: T, reply = encode(fresh), code = fresh.fcode): Group {
    return store(fresh, reply, code, false);
  }

  /** The same for a record that was read by itself, with its rows in lists. Empty if it is stored already. */
  async function keepSingle(fresh: T, reply = encode(fresh)): Promise<readonly Group[]> {
    const { serviceRequestId: id, fcode } = fresh;
    const [code] = await getChangeCodes([kind.key(id)]);
    if (code && code === fcode) return [];
    const rows = (await foundWith(id)).map((one): Group => {
      const ops = [one.updateRow(() => ({ before: undefined, after: fresh }))];
      return (isNewer) => (isNewer(kind.key(id)) ? [] : ops);
    });
    return [store(fresh, reply, fcode, true), ...rows];
  }

  function store(fresh: T, reply: string, code: string, isAlone: boolean): Group {
    const { serviceRequestId: id, externalMapping } = fresh;
    let change: Change<T> | undefined;
    let underPlaceholder: string | undefined;
    const replace = (stored: string | undefined) => {
      const ours = stored ?? underPlaceholder;
      const before = kind.inherit && ours?.includes('VANTRO') ? decode(ours) : undefined;
      const after = before ? kind.inherit!(fresh, before) : fresh;
      const kept = before ? encode(after) : reply;
      const hasChanged = stored !== kept && (isAlone || stored !== undefined);
      if (hasChanged) change = { before: decode(stored), after };
      return kept;
    };
    const readPlaceholder = (kept: string | undefined) => (underPlaceholder = kept);
    const ops: StoreOps = [
      ...(externalMapping ? [[kind.key(externalMapping), readPlaceholder] as const] : []),
      [kind.key(id), replace, code],
      [documentsKey(kind.key(id)), () => encodeDocuments(fresh)],
      ...lists.map((one) => one.updateRow(() => change, !isAlone)),
      ...(externalMapping ? replacePlaceholder(externalMapping, id) : []),
      ...(kind.isOpen?.(fresh) === false ? [removeMyTasksItem(fresh)] : []),
    ];
    return (isNewer) => ([id, externalMapping].some((one) => isNewer(kind.key(one))) ? [] : ops);
  }

  /** Stores a list that the server has sent, and removes the records that no list names any more. */
  async function keepList(
    one: StoredList<T, R>,
    fresh: Pick<Fresh<Row>, 'rows' | 'reply' | 'code'>,
  ): Promise<readonly Group[]> {
    return [
      (isNewer) => one.keep(fresh.reply, fresh.code, (id) => isNewer(kind.key(id), 'own')),
      ...(await removeUnlisted(
        one,
        await one.knownIds(),
        fresh.rows.map(({ id }) => id),
      )),
    ];
  }

  /** The same for the results of a lookup. */
  async function keepFound(
    one: FoundRows<T, R>,
    lookup: string,
    rows: readonly R[],
  ): Promise<readonly Group[]> {
    const ids = rows.map(({ serviceRequestId }) => serviceRequestId);
    const keep: Group = (isNewer) => {
      const changes = new Map<string, Change<T>>();
      const look = (id: string): StoreOp => [
        kind.key(id),
        (reply) => {
          const after = decode(reply);
          if (after) changes.set(id, { before: undefined, after });
          return reply;
        },
      ];
      return [
        ...ids.filter((id) => isNewer(kind.key(id))).map(look),
        one.keep(lookup, rows, (id) => changes.get(id)),
      ];
    };
    return [keep, ...(await removeUnlisted(one, await one.ids(), ids))];
  }

  /** Removes those of the list's former records that no list names any more. */
  async function removeUnlisted(
    one: StoredList<T, R> | FoundRows<T, R>,
    before: readonly string[],
    after: readonly string[],
  ): Promise<readonly Group[]> {
    const others = [...lists, ...found].filter((other) => other !== one);
    const elsewhere = await Promise.all(others.map((other) => other.ids()));
    const listed = new Set([...after, ...elsewhere.flat()]);
    const unlisted = before.filter((id) => !listed.has(id));
    const stillNeeded = new Set(await kind.stillNeeded?.(unlisted));
    const gone = unlisted.filter((id) => !stillNeeded.has(id));
    const beside = await keysBeside(gone);
    return gone.map((id, index) => remove([kind.key(id), ...beside[index]!]));
  }

  /** From then on the record created here is found under the server's id. */
  function replacePlaceholder(placeholder: string, id: string): StoreOps {
    return [
      serverIds.updateOp((ids) => ({ ...ids, [placeholder]: id })),
      ...remove(keysOf(placeholder)),
    ];
  }

  /** The files of the records in these lists, in batches; undefined for a list that was never loaded. */
  async function* files(
    lists: readonly StoredList<T, R>[],
  ): AsyncGenerator<readonly unknown[] | undefined> {
    const rows = await Promise.all(lists.map((one) => one.read()));
    if (rows.includes(undefined)) yield undefined;
    const ids = [...new Set(rows.flatMap((all = []) => all.map((row) => row.serviceRequestId)))];
    for (let from = 0; from < ids.length; from += 25) {
      const keys = await keysBeside(ids.slice(from, from + 25));
      yield await filesUnder(keys.flat().filter(isDocumentsKey));
    }
  }

  return {
    ...kind,
    keysOf,
    read,
    add,
    change,
    updateOp,
    keep,
    keepSingle,
    keepList,
    keepFound,
    forget,
    files,
  };
}
