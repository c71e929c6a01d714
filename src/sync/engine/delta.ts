/**
 * Brings a list and the records that it names up to date. The server gives the list a change code
 * and each record one: under an unchanged list nothing more is read, under a changed one only the
 * records that aren't stored under their current code, whoever stored them. The list is kept last,
 * so that what was cut off goes on where it stopped.
 */
import { CONST } from '../../core/constants.ts';
import { list, record, text, type Fields } from '../../core/text/decode.ts';
import { pMap } from '../../core/p-map.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { getKV, remove, type Steps } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { getCodes } from '../../core/store/codes.ts';
import type { Run } from './run.ts';

export interface Row {
  readonly id: string;
  /** The record's change code. */
  readonly code: string;
}

export interface List<R extends Row> {
  readonly hashcode: string;
  /** The server's time of the reply. */
  readonly timestamp: string;
  readonly rows: readonly R[];
}

/** A list as the server has it now. */
export interface Fresh<R extends Row> {
  readonly list: List<R>;
  readonly text: string;
}

export interface Collection<R extends Row> {
  /** Where the list is kept. */
  readonly key: string;
  /** The change code under which it was stored. */
  readonly code: () => Promise<string | undefined>;
  readonly keep: (reply: string, code: string) => Steps;
  readonly decodeRow: (row: unknown) => R;
  /** A list that isn't counts as unreadable. */
  readonly isComplete?: (list: List<R>) => boolean;
  readonly recordKey: (id: string) => string;
  /** Reads a row's record; answers what is kept of it. */
  readonly load: (row: R) => Promise<Steps>;
  /** Whatever is kept of a record, to go when the list no longer names it. */
  readonly keysOf: (row: R) => readonly string[];
  /** Lists whose records stay although this one no longer names them. */
  readonly others?: readonly string[];
  /** What is kept together with the list. */
  readonly alongside?: (list: List<R>) => Steps;
  /** Said with the count of each record that arrives: "Loading your work order". */
  readonly doing: string;
}

export type Outcome =
  | 'stored'
  | 'unchanged'
  /** Unsent changes made on the device keep the list as it is. */
  | 'kept';

export async function readList<R extends Row>(
  run: Run,
  request: RequestProps,
  subject: string,
  { decodeRow, isComplete = () => true }: Collection<R>,
): Promise<Fresh<R>> {
  const reply = await run.read(request, subject, (fields) => {
    const fresh = decodeList(fields, decodeRow);
    return fresh && isComplete(fresh) ? fresh : undefined;
  });
  return { list: reply.value, text: reply.text };
}

export async function loadChanged<R extends Row>(
  run: Run,
  { list: fresh, text: reply }: Fresh<R>,
  collection: Collection<R>,
): Promise<Outcome> {
  const alongside = collection.alongside?.(fresh) ?? [];
  if (!run.anew && isCurrent(await collection.code(), fresh.hashcode)) {
    // Who asked for the list now wants to see nothing waiting.
    if (run.kind === 'ondemand') await run.store(alongside);
    return 'unchanged';
  }
  if (!(await loadRecords(run, fresh.rows, collection))) return 'kept';

  const stored = await readStored(collection);
  const gone = stored ? await departed(stored, fresh, collection) : [];
  const [kept] = await run.store([
    ...remove(gone.flatMap(collection.keysOf)),
    ...collection.keep(reply, fresh.hashcode),
    ...alongside,
  ]);
  return kept ? 'stored' : 'kept';
}

/** Answers whether all are stored; changes made on the device keep their records as they are. */
async function loadRecords<R extends Row>(
  run: Run,
  rows: readonly R[],
  collection: Collection<R>,
): Promise<boolean> {
  const codes = run.anew ? [] : await getCodes(rows.map(({ id }) => collection.recordKey(id)));
  const due = rows.filter(({ code }, index) => !isCurrent(codes[index], code));

  let failure: unknown;
  const fail = (error: unknown) => {
    failure ??= error;
  };
  const writer = writeTogether(run, fail);
  let done = rows.length - due.length;
  const load = async (row: R) => {
    // After a failure nothing more is asked for; what is on its way is still kept.
    if (failure) return;
    try {
      writer.write(await collection.load(row));
      done += 1;
      run.progress(collection.doing, done, rows.length);
    } catch (error) {
      fail(error);
    }
  };
  await pMap(due, load, CONST.ASYNC_LIMIT, run.signal);
  const allStored = await writer.done();
  if (failure) throw failure as Error;
  return allStored;
}

/** Whether the server still has what was stored under this code. Without one that is never sure. */
function isCurrent(stored: string | undefined, code: string): boolean {
  return code !== '' && stored === code;
}

/** Each transaction takes all that arrived during the one before it. */
function writeTogether(run: Run, fail: (error: unknown) => void) {
  let waiting: Steps[] = [];
  let writing: Promise<void> | undefined;
  let allStored = true;
  async function writeAll(): Promise<void> {
    while (waiting.length > 0) {
      const records = waiting;
      waiting = [];
      const stored = await run.store(...records);
      allStored &&= !stored.includes(false);
    }
    writing = undefined;
  }
  return {
    write(record: Steps): void {
      waiting.push(record);
      writing ??= writeAll().catch(fail);
    },
    async done(): Promise<boolean> {
      await writing;
      return allStored;
    },
  };
}

/** The rows that neither the new list names nor any other whose records are kept with it. */
async function departed<R extends Row>(
  stored: List<R>,
  fresh: List<R>,
  { others = [], decodeRow }: Collection<R>,
): Promise<R[]> {
  const lists = await Promise.all(others.map((key) => readStored({ key, decodeRow })));
  const named = new Set([fresh, ...lists].flatMap((one) => one?.rows.map(({ id }) => id) ?? []));
  return stored.rows.filter(({ id }) => !named.has(id));
}

/** Undefined while it has never been loaded whole. */
export async function readStored<R extends Row>({
  key,
  decodeRow,
}: Pick<Collection<R>, 'key' | 'decodeRow'>): Promise<List<R> | undefined> {
  return decodeList(record(decodeJSON(await getKV(key))), decodeRow);
}

function decodeList<R extends Row>(
  fields: Fields,
  decodeRow: (row: unknown) => R,
): List<R> | undefined {
  const rows = fields['data'];
  if (!Array.isArray(rows)) return undefined;
  return {
    hashcode: text(fields['hashcode']),
    timestamp: text(fields['timestamp']),
    rows: list(rows, decodeRow),
  };
}
