/** Stores what the server has sent of one kind of record, except what the user has changed since. */
import type { Group } from '../../core/reads/reads.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { remove, type StoreOp, type StoreOps } from '../../core/store/store.ts';
import type { Fresh, Row } from '../../sync/engine/load-list.ts';
import { removeMyTasksItem } from '../stored-tasks.ts';
import { lastingId, type Identified } from '../reference.ts';
import type { Editable } from '../save.ts';
import { foundWith, type FoundRows } from './found-rows.ts';
import type { Kind } from './kind.ts';
import { documentsKey } from './record-files.ts';
import type { RecordTexts } from './record-texts.ts';
import { serverIds } from './server-ids.ts';
import type { Change, StoredList } from './stored-list.ts';

export function replyStorage<T extends Editable, R extends Identified>(
  kind: Kind<T, R>,
  { keysOf, keysBeside, decode, encode, encodeDocuments }: RecordTexts<T>,
) {
  const { lists, found = [] } = kind;

  /** Stores a record that a load has read, unless the user has changed it since. Its list is stored later. */
  function keep(fresh: T, reply = encode(fresh), code = fresh.fcode): Group {
    return store(fresh, reply, code, false);
  }

  /** The same for a record that was read by itself, with its rows in lists. Empty if it is stored already. */
  async function keepSingle(fresh: T, reply = encode(fresh)): Promise<readonly Group[]> {
    const { serviceRequestId: id, fcode } = fresh;
    const [code] = await getChangeCodes([kind.key(id)]);
    if (code && code === fcode) return [];
    const rows = (await foundWith(found, id)).map((one): Group => {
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
      // Only placeholders are inherited, and all of them contain this word.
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
    // A record that was created since may have its number by now, but its calls know it by its placeholder.
    const keep: Group = (isNewer) =>
      one.keep(
        fresh.reply,
        fresh.code,
        (row) =>
          isNewer(kind.key(row.serviceRequestId), 'own') || isNewer(kind.key(lastingId(row))),
      );
    const ids = fresh.rows.map(({ id }) => id);
    return [keep, ...(await removeUnlisted(one, ids))];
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
    return [keep, ...(await removeUnlisted(one, ids))];
  }

  /** Removes those of the list's former records that no list names any more. */
  async function removeUnlisted(
    one: StoredList<T, R> | FoundRows<T, R>,
    after: readonly string[],
  ): Promise<readonly Group[]> {
    const before = new Map((await one.known()).map((row) => [row.serviceRequestId, row]));
    const others = [...lists, ...found].filter((other) => other !== one);
    const elsewhere = await Promise.all(others.map((other) => other.ids()));
    const listed = new Set([...after, ...elsewhere.flat()]);
    const unlisted = [...before.keys()].filter((id) => !listed.has(id));
    const stillNeeded = new Set(await kind.stillNeeded?.(unlisted));
    const gone = unlisted.filter((id) => !stillNeeded.has(id));
    const beside = await keysBeside(gone);
    // A record that was created since the list was asked for stays: a call has changed its placeholder's key.
    return gone.map((id, index) =>
      remove([kind.key(id), kind.key(lastingId(before.get(id)!)), ...beside[index]!]),
    );
  }

  /** From then on the record created here is found under the server's id. */
  function replacePlaceholder(placeholder: string, id: string): StoreOps {
    return [
      serverIds.updateOp((ids) => ({ ...ids, [placeholder]: id })),
      ...remove(keysOf(placeholder)),
    ];
  }

  return { keep, keepSingle, keepList, keepFound };
}
