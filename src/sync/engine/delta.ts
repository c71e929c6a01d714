/**
 * Brings a list and the records that it names up to date. The server gives the list a change code
 * and each record one: under an unchanged list nothing more is read, under a changed one only the
 * records that aren't stored under their current code, whoever stored them. The list is kept last,
 * so that what was cut off goes on where it stopped.
 */
import { CONST } from '../../core/constants.ts';
import { list, record, text, type Fields } from '../../core/decode.ts';
import { pMap } from '../../core/p-map.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { beginRead, storeUnlessWritten } from '../../core/requests/reads.ts';
import { commit, getKVs, type Change, type Changes } from '../../core/store.ts';
import { decodeJSON } from '../../core/stored.ts';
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
  /** Changes made on the device since then are newer. */
  readonly since: number;
}

export interface Collection<R extends Row> {
  /** Where the list is kept. */
  readonly key: string;
  readonly decodeRow: (row: unknown) => R;
  readonly recordKey: (id: string) => string;
  /** Reads a row's record; answers what is kept of it. */
  readonly load: (row: R) => Promise<Changes>;
  /** Whatever is kept of a record, to go when the list no longer names it. */
  readonly keysOf: (row: R) => readonly string[];
  /** Lists whose records stay although this one no longer names them. */
  readonly others?: readonly string[];
  /** What is kept together with the list. */
  readonly alongside?: (list: List<R>) => Changes;
  /** Said with the count of each record that arrives: "Loading your work order". */
  readonly doing: string;
}

export type Outcome =
  | 'stored'
  | 'unchanged'
  /** Unsent changes made on the device keep the list as it is. */
  | 'kept';

const remove: Change = () => undefined;

/** Where the change code is kept under which a record was stored. Without it the record is read anew. */
export function codeKey(recordKey: string): string {
  return `${recordKey}_code`;
}

export async function readList<R extends Row>(
  run: Run,
  request: RequestProps,
  subject: string,
  { decodeRow }: Pick<Collection<R>, 'decodeRow'>,
): Promise<Fresh<R>> {
  const since = await beginRead();
  const reply = await run.read(request, subject, (fields) => decodeList(fields, decodeRow));
  return { list: reply.value, text: reply.text, since };
}

export async function loadChanged<R extends Row>(
  run: Run,
  { list: fresh, text: reply, since }: Fresh<R>,
  collection: Collection<R>,
): Promise<Outcome> {
  const [stored, ...others] = await storedLists(collection);
  const alongside = collection.alongside?.(fresh) ?? [];
  if (run.kind !== 'resync' && stored?.hashcode === fresh.hashcode) {
    // Who asked for the list now wants to see nothing waiting.
    if (run.kind === 'ondemand') await commit(alongside);
    return 'unchanged';
  }
  await loadRecords(run, fresh.rows, since, collection);

  const named = new Set([fresh, ...others].flatMap((one) => one?.rows.map(({ id }) => id) ?? []));
  const gone = stored?.rows.filter(({ id }) => !named.has(id)) ?? [];
  const left = gone.flatMap((row) => [
    ...collection.keysOf(row),
    codeKey(collection.recordKey(row.id)),
  ]);
  const [kept] = await storeUnlessWritten(since, [
    ...left.map((key) => [key, remove] as const),
    [collection.key, reply],
    ...alongside,
  ]);
  return kept ? 'stored' : 'kept';
}

async function loadRecords<R extends Row>(
  run: Run,
  rows: readonly R[],
  since: number,
  collection: Collection<R>,
): Promise<void> {
  const codeOf = ({ id }: R) => codeKey(collection.recordKey(id));
  const codes = run.kind === 'resync' ? [] : await getKVs(rows.map(codeOf));
  const due = rows.filter(({ code }, index) => codes[index] !== code);

  let failure: unknown;
  const fail = (error: unknown) => {
    failure ??= error;
  };
  const writer = writeTogether(since, fail);
  let done = rows.length - due.length;
  const load = async (row: R) => {
    // After a failure nothing more is asked for; what is on its way is still kept.
    if (failure) return;
    try {
      writer.write([...(await collection.load(row)), [codeOf(row), row.code]]);
      done += 1;
      run.progress(collection.doing, done, rows.length);
    } catch (error) {
      fail(error);
    }
  };
  await pMap(due, load, CONST.ASYNC_LIMIT, run.signal);
  await writer.done();
  if (failure) throw failure as Error;
}

/** Each transaction takes all that arrived during the one before it. */
function writeTogether(since: number, fail: (error: unknown) => void) {
  let waiting: Changes[] = [];
  let writing: Promise<void> | undefined;
  async function writeAll(): Promise<void> {
    while (waiting.length > 0) {
      const records = waiting;
      waiting = [];
      await storeUnlessWritten(since, ...records);
    }
    writing = undefined;
  }
  return {
    write(record: Changes): void {
      waiting.push(record);
      writing ??= writeAll().catch(fail);
    },
    done: () => writing,
  };
}

async function storedLists<R extends Row>({ key, others = [], decodeRow }: Collection<R>) {
  const texts = await getKVs([key, ...others]);
  return texts.map((stored) => decodeList(record(decodeJSON(stored)), decodeRow));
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
