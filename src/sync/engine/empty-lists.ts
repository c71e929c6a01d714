/**
 * Decides whether an empty list replaces the stored one: it may be the server's mistake. An empty list is
 * stored if the device has no rows either, or if it comes with a change code or a time stamp. Some lists never
 * have these: they are stored once they are still empty a day later. A list that isn't trusted is no failure,
 * but is read again at the next occasion.
 */
import { CONST } from '../../core/constants.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { getPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKV } from '../../core/store/store.ts';
import { decodeJSON, Stored } from '../../core/store/stored.ts';
import {
  changeCode,
  elementsOf,
  id,
  integer,
  record,
  text,
  type Fields,
} from '../../core/text/decode.ts';
import type { Run } from './run.ts';

interface ReceivedList {
  /** Undefined if the reply counts rows, but has none. */
  readonly rows: readonly unknown[] | undefined;
  /** A change code or a time stamp, '' for neither. */
  readonly sign: string;
}

interface StoredList {
  readonly hasRows: () => Promise<boolean>;
  /** Its key, for a list that never has a change code or time stamp. */
  readonly unsigned?: string;
}

/** By key: since when the server has sent the list empty. */
const emptySince = new Stored<Readonly<Record<string, number | undefined>>>(
  () => `emptyLists${getPMO().id}`,
  (json) => record(json) as Record<string, number>,
  {},
);

export async function shouldStoreList(
  run: Run,
  { rows, sign }: ReceivedList,
  { hasRows, unsigned }: StoredList,
): Promise<boolean> {
  if (rows && (rows.length > 0 || sign !== '')) {
    if (unsigned) await noteEmpty(unsigned, undefined);
    return true;
  }
  run.doubt();
  if (!rows) return false;
  if (!(await hasRows())) return true;
  if (!unsigned) return false;
  // The stored time is in the future if the phone's clock was set back since.
  const since = Math.min((await emptySince.read())[unsigned] ?? Infinity, Date.now());
  await noteEmpty(unsigned, since);
  return Date.now() - since >= CONST.ONE_DAY;
}

async function noteEmpty(key: string, since: number | undefined): Promise<void> {
  if ((await emptySince.read())[key] === since) return;
  await tryStore(emptySince.update((kept) => ({ ...kept, [key]: since })));
}

/**
 * The rows of a reply. Undefined if they are missing, also if the reply counts rows but has none; false if
 * something else is in their place.
 */
export function rowsIn(fields: Fields, name: string): readonly unknown[] | undefined | false {
  const rows = elementsOf(fields[name]);
  // An empty object stands for nothing, too.
  if (!rows) return text(fields[name]) === '' ? undefined : false;
  return rows.length === 0 && integer(fields['listSize']) > 0 ? undefined : rows;
}

/**
 * The list of a reply; undefined if something else is in its place. The server may leave out an empty list. If
 * the reply doesn't count its rows either, its change code and time stamp prove nothing then.
 */
export function listIn(fields: Fields, name: string): ReceivedList | undefined {
  const rows = rowsIn(fields, name);
  if (rows === false) return undefined;
  const count = text(fields['listSize']);
  const sign = changeCode(fields['hashcode']) || changeCode(fields['timestamp']);
  if (rows ?? integer(count) > 0) return { rows, sign };
  return { rows: [], sign: count === '0' ? sign : '' };
}

/** The reply as it is stored: with its list, also if that was left out or written otherwise. */
export const withList = (reply: string, fields: Fields, name: string): string =>
  Array.isArray(fields[name])
    ? reply
    : JSON.stringify({ ...fields, [name]: elementsOf(fields[name]) ?? [] });

interface RawList {
  /** The reply is stored under this key. */
  readonly key: string;
  readonly request: RequestProps;
  /** What the user is told if it can't be loaded. */
  readonly subject: string;
  /** The member of the reply that has the rows; `data` by default. */
  readonly rowsIn?: string;
  /** The member by which rows are told apart; `id` by default. */
  readonly idName?: string;
  /** Whether the server gives it a time stamp. */
  readonly isSigned?: boolean;
}

/** Reads a list whose reply is stored as it came. Undefined if the stored one must stay. */
export async function readRawList(
  run: Run,
  { key, request, subject, rowsIn: name = 'data', idName = 'id', isSigned = false }: RawList,
): Promise<{ readonly text: string; readonly timestamp: string } | undefined> {
  const { text: reply, value } = await run.read(request, subject, (fields) => {
    const sent = listIn(fields, name);
    // Blank rows, or an error in the place of the list, don't make an empty list, but an unreadable one.
    const isUnreadable = sent?.rows?.length && sent.rows.every((row) => !id(record(row)[idName]));
    return sent && !isUnreadable ? { sent, fields } : undefined;
  });
  async function hasRows(): Promise<boolean> {
    const stored = rowsIn(record(decodeJSON(await getKV(key))), name);
    return stored ? stored.length > 0 : false;
  }
  const { sent, fields } = value;
  const shouldStore = await shouldStoreList(run, sent, {
    hasRows,
    ...(!isSigned && { unsigned: key }),
  });
  if (!shouldStore) return undefined;
  return { text: withList(reply, fields, name), timestamp: sent.sign && text(fields['timestamp']) };
}
