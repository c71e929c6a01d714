/**
 * Stores the records of one kind, each under a key of its own. A record is found by its id or by the
 * placeholder under which a phone created it. A change of a record, made here or on the server, updates
 * its rows in lists in the same transaction.
 */
import { onQueue } from '../../core/queue/events.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { commit, getKV, remove, type StoreOp, type StoreOps } from '../../core/store/store.ts';
import { isPlaceholder, withoutLinks, type Identified } from '../reference.ts';
import type { Editable } from '../save.ts';
import { foundWith } from './found-rows.ts';
import type { Kind } from './kind.ts';
import { documentsKey, filesUnder, isDocumentsKey } from './record-files.ts';
import { recordTexts } from './record-texts.ts';
import { replyStorage } from './reply-storage.ts';
import { serverIds, currentId } from './server-ids.ts';
import type { Change, StoredList } from './stored-list.ts';

export type RecordCache<T extends Editable, R extends Identified> = ReturnType<
  typeof createRecordCache<T, R>
>;

export function createRecordCache<T extends Editable, R extends Identified>(kind: Kind<T, R>) {
  const { lists, found = [] } = kind;
  const texts = recordTexts(kind);
  const { keysOf, keysBeside, decode, encode, encodeDocuments } = texts;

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
      ...(await foundWith(found, id)).map((one) => one.updateRow(() => changed)),
    ];
  }

  /** Gives a record that was closed here the status back that it had before, so that lists have it again. */
  async function reopen(id: string, status: string): Promise<void> {
    const closed = await read(id);
    if (!closed || kind.isOpen?.(closed) !== false) return;
    await tryStore(commit(await change(closed, (stored) => ({ ...stored, status }))));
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
      event.type === 'deleted' && event.creates && event.recordKey === kind.key(event.creates);
    if (isOurs) void forget(event.creates!, event.referencedBy);
  });
  async function forget(id: string, referencedBy: readonly string[] = []): Promise<void> {
    const [beside = []] = await keysBeside([id]);
    const stored = decode(await getKV(kind.key(id)));
    const rows = ((stored && kind.listsOf?.(stored)) ?? lists).map((one) => one.removeRow(id));
    const links = referencedBy.map((key): StoreOp => [key, (text) => withoutLinks(text, id)]);
    await tryStore(commit([...links, ...remove([kind.key(id), ...beside]), ...rows]));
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
    reopen,
    updateOp,
    forget,
    files,
    ...replyStorage(kind, texts),
  };
}
