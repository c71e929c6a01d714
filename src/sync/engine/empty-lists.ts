/**
 * What a list without rows says: the one rule for all lists. A good reply that has no list, or an empty
 * one where the device has rows, may be the server's mistake. The first changes nothing. The second is
 * believed with a change code or a time stamp; where the server never sends these, once the list is
 * still empty a day later. Nothing of this is a failure, but the list is due again at the next opening.
 */
import { CONST } from '../../core/constants.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { getPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKV } from '../../core/store/store.ts';
import { decodeJSON, Stored } from '../../core/store/stored.ts';
import { integer, record, text, type Fields } from '../../core/text/decode.ts';
import type { Run } from './run.ts';

interface Sent {
  /** Undefined where the reply has none. */
  readonly rows: readonly unknown[] | undefined;
  /** A change code or a time stamp, '' for neither. */
  readonly sign: string;
}

interface Kept {
  readonly hasRows: () => Promise<boolean>;
  /** Where it is stored; for lists that the server never signs. */
  readonly unsigned?: string;
}

/** Since when lists have come empty, by where they are stored. */
const emptySince = new Stored<Readonly<Record<string, number | undefined>>>(
  () => `emptyLists${getPMO().id}`,
  (json) => record(json) as Record<string, number>,
  {},
);

/** Whether the list is to be stored. */
export async function shouldStoreList(
  run: Run,
  { rows, sign }: Sent,
  { hasRows, unsigned }: Kept,
): Promise<boolean> {
  if (rows && (rows.length > 0 || sign !== '')) {
    if (unsigned) await noteEmpty(unsigned, undefined);
    return true;
  }
  run.doubt();
  if (!rows) return false;
  if (!(await hasRows())) return true;
  if (!unsigned) return false;
  // It lies ahead where the phone's time was set back.
  const since = Math.min((await emptySince.read())[unsigned] ?? Infinity, Date.now());
  await noteEmpty(unsigned, since);
  return Date.now() - since >= CONST.ONE_DAY;
}

async function noteEmpty(key: string, since: number | undefined): Promise<void> {
  if ((await emptySince.read())[key] === since) return;
  await tryStore(emptySince.update((kept) => ({ ...kept, [key]: since })));
}

/**
 * The rows of a reply: undefined where they are missing, also where it counts some and has none, and false
 * where something else stands in their place.
 */
export function rowsIn(fields: Fields, name: string): readonly unknown[] | undefined | false {
  const rows = fields[name] ?? undefined;
  if (rows === undefined) return undefined;
  if (!Array.isArray(rows)) return false;
  return rows.length === 0 && integer(fields['listSize']) > 0 ? undefined : rows;
}

interface KeptAsSent {
  /** Where the reply is kept. */
  readonly key: string;
  readonly request: RequestProps;
  /** Names it to the user when it can't be had. */
  readonly subject: string;
  /** The member that holds its rows; `data` where nothing is said. */
  readonly rowsIn?: string;
  /** Whether the server gives it a time stamp. */
  readonly isSigned?: boolean;
}

/** Reads a list that is kept as the reply came; undefined when that is to change nothing. */
export async function readRawList(
  run: Run,
  { key, request, subject, rowsIn: name = 'data', isSigned = false }: KeptAsSent,
): Promise<{ readonly text: string; readonly timestamp: string } | undefined> {
  const { text: reply, value } = await run.read(request, subject, (fields) => {
    const rows = rowsIn(fields, name);
    if (rows === false) return undefined;
    const timestamp = text(fields['timestamp']);
    return { rows, timestamp, sign: text(fields['hashcode']) || timestamp };
  });
  async function hasRows(): Promise<boolean> {
    const kept = rowsIn(record(decodeJSON(await getKV(key))), name);
    return kept ? kept.length > 0 : false;
  }
  const isTaken = await shouldStoreList(run, value, {
    hasRows,
    ...(!isSigned && { unsigned: key }),
  });
  return isTaken ? { text: reply, timestamp: value.timestamp } : undefined;
}
