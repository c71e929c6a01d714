/**
 * Records that the device keeps one by one. A record is found by its id or by the placeholder under
 * which a phone created it, whatever list it is in. What changes a record, here or on the server,
 * changes the lists with it, in one transaction.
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
import type { Fresh, Row } from '../../sync/engine/lists.ts';
import { removeMyTasksItem } from '../stored-tasks.ts';
import { isPlaceholder, withoutLinks, type Identified } from '../reference.ts';
import type { WriteSettings, Editable } from '../save.ts';
import type { FoundRows } from './found-rows.ts';
import { changedLocalIds, currentId } from './local-ids.ts';
import { documentsKey, filesUnder, isDocumentsKey } from './record-files.ts';
import type { Change, StoredList } from './stored-list.ts';

export interface Kind<T extends Editable, R extends Identified> extends WriteSettings<T> {
  readonly key: (id: string) => string;
  readonly decode: (value: unknown) => T;
  /** The files that a record brings along. */
  readonly documentsOf: (record: T) => readonly unknown[];
  /** For records that are tasks: one that others have ended is the user's no more. */
  readonly isOpen?: (record: T) => boolean;
  readonly lists: readonly StoredList<T, R>[];
  /** The lists of a record where it says itself which those are. */
  readonly listsOf?: (record: T) => readonly StoredList<T, R>[];
  /** What the user has looked up. */
  readonly found?: readonly FoundRows<T, R>[];
  /** Which records stay on the device although these lists no longer name them; none where nothing is said. */
  readonly stillNeeded?: (ids: readonly string[]) => Promise<readonly string[]>;
  /** What the server's copy takes over from the one before, where that tells of something made here. */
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

  /** For each record, the keys of all that is kept beside it: of its files, and of its parts. */
  const keysBeside = (ids: readonly string[]) => keysUnder(ids.map((id) => `${kind.key(id)}_`));

  /** The one last read: whoever has it open reads it again and again. */
  let known: { readonly reply: string | undefined; readonly one: T | undefined } | undefined;

  function decode(reply: string | undefined): T | undefined {
    if (!known || known.reply !== reply) {
      const [one] = list(record(decodeJSON(reply))['data'], kind.decode);
      // Without a number nobody would know which one a change is about.
      known = { reply, one: Number(one?.serviceRequestId) === 0 ? undefined : one };
    }
    return known.one;
  }

  const encode = (one: T) =>
    JSON.stringify({ success: true, hashcode: '', listSize: 1, data: [one] });

  /** Undefined for a record without files: thousands have none. */
  function encodeDocuments(of: T): string | undefined {
    const documents = kind.documentsOf(of);
    const { serviceRequestId } = of;
    return documents.length > 0 ? JSON.stringify({ serviceRequestId, documents }) : undefined;
  }

  /** Undefined when the device doesn't have the record. */
  async function read(id: string): Promise<T | undefined> {
    const now = await currentId(id);
    const reply = await getKV(kind.key(now));
    if (reply || !isPlaceholder(now)) return decode(reply);
    // It may have got its number just now.
    return decode(await getKV(kind.key(await currentId(now))));
  }

  /**
   * The steps that change a record, as it is stored at that moment. One that has left the device while
   * it was on screen is changed as it was `shown`.
   */
  async function change(shown: T, change: (stored: T) => T): Promise<StoreOps> {
    const now = await currentId(shown.serviceRequestId);
    let changed: Change<T> | undefined;
    return [
      [
        kind.key(now),
        (reply) => {
          const before = decode(reply) ?? shown;
          changed = { before, after: change(before) };
          return encode(changed.after);
        },
      ],
      [documentsKey(kind.key(now)), (kept) => (changed ? encodeDocuments(changed.after) : kept)],
      ...lists.map((one) => one.updateRow(() => changed)),
      ...(await foundWith(now)).map((one) => one.updateRow(() => changed)),
    ];
  }

  /** The step that changes a record after what was read beside it, such as one of its parts. */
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

  async function foundWith(id: string): Promise<readonly FoundRows<T, R>[]> {
    const ids = await Promise.all(found.map((one) => one.ids()));
    return found.filter((_, index) => ids[index]!.includes(id));
  }

  /** The steps that keep a record that is created here. They fail when it has been created before. */
  function add(created: T): StoreOps {
    const { serviceRequestId: id } = created;
    const change = () => ({ before: undefined, after: created });
    const once = <V>(stored: V, isKnown: boolean): V => {
      if (isKnown) throw new Error(`${id} has been created before.`);
      return stored;
    };
    return [
      changedLocalIds.updateOp((ids) => once(ids, id in ids)),
      [kind.key(id), (stored) => once(encode(created), stored !== undefined)],
      [documentsKey(kind.key(id)), () => encodeDocuments(created)],
      ...lists.map((one) => one.updateRow(change)),
    ];
  }

  // Nothing is left of a record whose creation the user has given up.
  onQueue((news) => {
    const isOurs = news.type === 'deleted' && news.creates && news.about === kind.key(news.creates);
    if (isOurs) void forget(news.creates!, news.namedIn);
  });
  async function forget(id: string, namedIn: readonly string[] = []): Promise<void> {
    const [beside = []] = await keysBeside([id]);
    const made = decode(await getKV(kind.key(id)));
    const rows = ((made && kind.listsOf?.(made)) ?? lists).map((one) => one.removeRow(id));
    const links = namedIn.map((key): StoreOp => [key, (text) => withoutLinks(text, id)]);
    await tryStore(commit([...links, ...remove([kind.key(id), ...beside]), ...rows]));
  }

  /** Keeps what a load has read of a record, unless the user has changed it since. Its list comes later. */
  function keep(fresh: T, reply = encode(fresh), code = fresh.fcode): Group {
    return store(fresh, reply, code, false);
  }

  /** The same for a record that was asked for by itself: its rows follow. Nothing when it is stored already. */
  async function renew(fresh: T, reply = encode(fresh)): Promise<readonly Group[]> {
    const { serviceRequestId: id, fcode } = fresh;
    const [code] = await getChangeCodes([kind.key(id)]);
    if (code && code === fcode) return [];
    const rows = (await foundWith(id)).map((one): Group => {
      const steps = [one.updateRow(() => ({ before: undefined, after: fresh }))];
      return (isNewer) => (isNewer(kind.key(id)) ? [] : steps);
    });
    return [store(fresh, reply, fcode, true), ...rows];
  }

  function store(fresh: T, reply: string, code: string, isAlone: boolean): Group {
    const { serviceRequestId: id, externalMapping } = fresh;
    let change: Change<T> | undefined;
    let made: string | undefined;
    const take = (stored: string | undefined) => {
      const ours = stored ?? made;
      const before = kind.inherit && ours?.includes('VANTRO') ? decode(ours) : undefined;
      const after = before ? kind.inherit!(fresh, before) : fresh;
      const kept = before ? encode(after) : reply;
      const isNews = stored !== kept && (isAlone || stored !== undefined);
      if (isNews) change = { before: decode(stored), after };
      return kept;
    };
    const steps: StoreOps = [
      ...(externalMapping ? [[kind.key(externalMapping), (kept) => (made = kept)] as StoreOp] : []),
      [kind.key(id), take, code],
      [documentsKey(kind.key(id)), () => encodeDocuments(fresh)],
      ...lists.map((one) => one.updateRow(() => change, !isAlone)),
      ...(externalMapping ? arrived(externalMapping, id) : []),
      ...(kind.isOpen?.(fresh) === false ? [removeMyTasksItem(fresh)] : []),
    ];
    return (isNewer) => ([id, externalMapping].some((one) => isNewer(kind.key(one))) ? [] : steps);
  }

  /** Keeps a list that the server has sent. The records that no list names any more go with it. */
  async function keepList(
    one: StoredList<T, R>,
    fresh: Pick<Fresh<Row>, 'rows' | 'reply' | 'code'>,
  ): Promise<readonly Group[]> {
    return [
      (isNewer) => one.keep(fresh.reply, fresh.code, (id) => isNewer(kind.key(id), 'own')),
      ...(await dropUnnamed(
        one,
        await one.knownIds(),
        fresh.rows.map(({ id }) => id),
      )),
    ];
  }

  /** Keeps what the server has found for the user in the same way. */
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
    return [keep, ...(await dropUnnamed(one, await one.ids(), ids))];
  }

  /** Of the records that the list named, those go that no list names any more. */
  async function dropUnnamed(
    one: StoredList<T, R> | FoundRows<T, R>,
    before: readonly string[],
    after: readonly string[],
  ): Promise<readonly Group[]> {
    const others = [...lists, ...found].filter((other) => other !== one);
    const elsewhere = await Promise.all(others.map((other) => other.ids()));
    const named = new Set([...after, ...elsewhere.flat()]);
    const unnamed = before.filter((id) => !named.has(id));
    const stillNeeded = new Set(await kind.stillNeeded?.(unnamed));
    const gone = unnamed.filter((id) => !stillNeeded.has(id));
    const beside = await keysBeside(gone);
    return gone.map((id, index) => remove([kind.key(id), ...beside[index]!]));
  }

  /** From now on the record created here is found under the server's id. */
  function arrived(placeholder: string, id: string): StoreOps {
    return [
      changedLocalIds.updateOp((ids) => ({ ...ids, [placeholder]: id })),
      ...remove(keysOf(placeholder)),
    ];
  }

  /** The files that the records of these lists name, in parts; undefined for a list never loaded. */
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
    renew,
    keepList,
    keepFound,
    forget,
    files,
  };
}
