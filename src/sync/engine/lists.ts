/**
 * Brings a list and the records that it names up to date. The server gives the list a change code
 * and each record one: under an unchanged list nothing more is read, under a changed one only the
 * records that aren't stored under their current code, whoever stored them. The list is kept last,
 * and its code only once all its records are there: what was cut off goes on where it stopped.
 */
import { LoadFailure } from '../../core/reads/failure.ts';
import { unlessOvertaken, type Group } from '../../core/reads/reads.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { list, record, text, type Fields } from '../../core/text/decode.ts';
import { shouldStoreList, rowsIn } from './empty-lists.ts';
import type { Run } from './run.ts';
import { batchWriter } from './batch-writer.ts';

export interface Row {
  readonly id: string;
  /** The record's change code; '' where the server gives none, and the record may always have changed. */
  readonly code: string;
}

/** A list as the server has it now. */
export interface Fresh<R extends Row> {
  readonly rows: readonly R[];
  /** The change code of the whole list, '' for none. */
  readonly code: string;
  /** The server's time of the reply. */
  readonly timestamp: string;
  /** What came along with the list. */
  readonly extras: Fields;
  readonly reply: string;
  /** False where the server says nothing of the list: it stays as it is. */
  readonly shouldStore: boolean;
}

export interface RecordSource<R extends Row> {
  readonly recordKey: (id: string) => string;
  /** Answers what is kept of a row's record. */
  readonly load: (row: R, run: Run) => Group | Promise<Group>;
  /** Said with the count of the records that have arrived: "Loading your work order". */
  readonly doing: string;
  /** What is stored beside a record and comes right before it, so that each is whole as soon as it is here. */
  readonly partsOf?: (row: R) => readonly Part[];
}

export interface Part extends Row {
  readonly load: (run: Run) => Promise<Group>;
}

/** What the server is asked for, and what is made of its answer. */
export interface RowSource<R extends Row> {
  readonly request: () => RequestProps;
  /** Names it to the user when it can't be had. */
  readonly subject: string;
  readonly decodeRow: (row: unknown) => R;
  /** The member of the reply that holds the rows; `data` where nothing is said. */
  readonly rowsIn?: string;
  /** Whether nothing goes without it, so that a reply without rows is a failure. */
  readonly isNeeded?: boolean;
  /** The list as the device has it; none where an empty one replaces nothing. */
  readonly rows?: { readonly ids: () => Promise<readonly string[]> };
}

export interface ListSource<R extends Row> extends RowSource<R>, RecordSource<R> {
  readonly rows: { readonly ids: () => Promise<readonly string[]> };
  /** The change code under which the list is stored. */
  readonly code: () => Promise<string | undefined>;
  /** What is stored of a changed list. */
  readonly keep: (fresh: Fresh<R>) => readonly Group[] | Promise<readonly Group[]>;
  /** What is noted of the moment, and of how many records could not be had. */
  readonly seen?: (fresh: Fresh<R>, missing: number) => StoreOps;
}

export type Outcome = 'stored' | 'unchanged';

export async function loadList<R extends Row>(run: Run, source: ListSource<R>): Promise<Outcome> {
  run.progress(`${source.doing}s`);
  return loadChanged(run, await readList(run, source), source);
}

export async function readList<R extends Row>(run: Run, source: RowSource<R>): Promise<Fresh<R>> {
  const { decodeRow, rowsIn: name = 'data', isNeeded = false } = source;
  const { value, text: reply } = await run.read(source.request(), source.subject, (fields) => {
    const sent = rowsIn(fields, name);
    const rows = list(sent, decodeRow).filter(({ id }) => id !== '');
    // A list of nothing but blanks is no empty one.
    const isOdd = sent === false || (rows.length === 0 && (isNeeded || (sent?.length ?? 0) > 0));
    return isOdd ? undefined : { rows: sent && rows, fields };
  });
  const { hashcode, timestamp, extras } = value.fields;
  const fresh = {
    rows: value.rows ?? [],
    code: text(hashcode),
    timestamp: text(timestamp),
    extras: record(extras),
    reply,
  };
  const sent = { rows: value.rows, sign: fresh.code || fresh.timestamp };
  const hasRows = async () => ((await source.rows?.ids()) ?? []).length > 0;
  return { ...fresh, shouldStore: await shouldStoreList(run, sent, { hasRows }) };
}

/** New records that are being read by themselves. */
const alone = new Set<Promise<unknown>>();

/** A list that names the record, too, waits for it, so that it isn't read twice. */
export async function delayListsFor(reading: Promise<unknown>): Promise<void> {
  alone.add(reading);
  try {
    await reading;
  } finally {
    alone.delete(reading);
  }
}

/** Keeps the list, and reads those of its records that have changed. */
export async function loadChanged<R extends Row>(
  run: Run,
  fresh: Fresh<R>,
  source: ListSource<R>,
): Promise<Outcome> {
  if (!fresh.shouldStore) return 'unchanged';
  const { code } = fresh;
  if (!run.anew && code !== '' && code === (await source.code())) {
    // Who has asked for it wants to see nothing waiting.
    if (run.kind === 'ondemand') await run.store(source.seen?.(fresh, 0) ?? []);
    return 'unchanged';
  }
  await Promise.allSettled(alone);
  const missing = await loadRecords(run, fresh.rows, source).catch((error: unknown) => {
    // Of a load that has ended nobody needs to know which record it was at.
    if (error instanceof LoadFailure) throw error.of(source.subject);
    throw error;
  });
  await run.store(
    ...(await source.keep({ ...fresh, code: missing === 0 ? code : '' })),
    source.seen?.(fresh, missing) ?? [],
  );
  return 'stored';
}

/** Reads the records that aren't stored under their current code; answers how many still are not. */
export async function loadRecords<R extends Row>(
  run: Run,
  rows: readonly R[],
  { recordKey, load, doing, partsOf = () => [] }: RecordSource<R>,
): Promise<number> {
  const notStored = async <One extends Row>(some: readonly One[]) => {
    const codes = await getChangeCodes(some.map(({ id }) => recordKey(id)));
    return some.filter(({ code }, index) => code === '' || code !== codes[index]);
  };
  const dueAmong = async <One extends Row>(some: readonly One[]) =>
    run.anew ? some : notStored(some);
  const due = await dueAmong(rows);
  const parts = new Set(await dueAmong(due.flatMap(partsOf)));
  const writer = batchWriter(run);
  async function bring(id: string, read: (run: Run) => Group | Promise<Group>): Promise<void> {
    const own = run.part({});
    const group = await read(own);
    writer.write(unlessOvertaken(recordKey(id), own.asked, group));
  }
  const tasks = due.flatMap((row) => {
    const begun: Promise<void>[] = [];
    const before = partsOf(row)
      .filter((part) => parts.has(part))
      .map((part) => () => {
        const brought = bring(part.id, (own) => part.load(own));
        begun.push(brought);
        return brought;
      });
    async function bringRecord(): Promise<void> {
      await Promise.allSettled(begun);
      if (begun.length > 0) await writer.written();
      await bring(row.id, (own) => load(row, own));
    }
    return [...before, bringRecord];
  });
  await run.each(doing, tasks, (task) => task()).finally(() => writer.done());
  return (await notStored(due)).filter(({ code }) => code !== '').length;
}
