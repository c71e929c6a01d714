/**
 * Loads a list and its records, but only what has changed: the server gives the list and each record a change
 * code. If the list's code is the stored one, nothing more is read. Otherwise only the records are whose
 * codes differ from the stored ones. The list is stored last, and with its code only if no record is missing,
 * so that the next load goes on where this one was interrupted.
 */
import { LoadFailure } from '../../core/reads/failure.ts';
import { unlessOvertaken, type Group } from '../../core/reads/reads.ts';
import { unsentRecords } from '../../core/queue/queue.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { changeCode, list, record, text, type Fields } from '../../core/text/decode.ts';
import { listIn, shouldStoreList, withList } from './empty-lists.ts';
import type { Run } from './run.ts';
import { batchWriter } from './batch-writer.ts';

export interface Row {
  readonly id: string;
  /** The record's change code. '' if the server gives none: then the record is always read. */
  readonly code: string;
}

/** A list as the server has just sent it. */
export interface Fresh<R extends Row> {
  readonly rows: readonly R[];
  /** The change code of the whole list, '' for none. */
  readonly code: string;
  /** When the server has sent it, by its own clock. */
  readonly timestamp: string;
  /** Further data that came with the list. */
  readonly extras: Fields;
  readonly reply: string;
  /** False if the stored list must stay: this one is missing or not to be trusted. */
  readonly shouldStore: boolean;
}

export interface RecordSource<R extends Row> {
  readonly recordKey: (id: string) => string;
  /** Reads a row's record, and returns the values to store. */
  readonly load: (row: R, run: Run) => Group | Promise<Group>;
  /** Shown with the count of loaded records, such as "Loading your work order". */
  readonly doing: string;
  /** Data that are stored apart from the record, and read right before it, so that it is complete. */
  readonly partsOf?: (row: R) => readonly Part[];
}

export interface Part extends Row {
  readonly load: (run: Run) => Promise<Group>;
}

/** How the rows of a list are requested and decoded. */
export interface RowSource<R extends Row> {
  readonly request: () => RequestProps;
  /** What the user is told if it can't be loaded. */
  readonly subject: string;
  readonly decodeRow: (row: unknown) => R;
  /** The member of the reply that has the rows; `data` by default. */
  readonly rowsIn?: string;
  /** A reply without rows is a failure, since the client can't work without this list. */
  readonly isNeeded?: boolean;
  /** The stored list, for one that must not be replaced by an empty one by mistake. */
  readonly rows?: { readonly ids: () => Promise<readonly string[]> };
}

export interface ListSource<R extends Row> extends RowSource<R>, RecordSource<R> {
  readonly rows: { readonly ids: () => Promise<readonly string[]> };
  /** The change code under which the list is stored. */
  readonly code: () => Promise<string | undefined>;
  /** The values to store of a changed list. */
  readonly keep: (fresh: Fresh<R>) => readonly Group[] | Promise<readonly Group[]>;
  /** Further values to store, such as when the list was read and how many of its records are missing. */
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
    const sent = listIn(fields, name);
    const rows = list(sent?.rows, decodeRow).filter(({ id }) => id !== '');
    // Rows without any id don't make an empty list, but an unreadable one.
    const isUnreadable = rows.length === 0 && (isNeeded || (sent?.rows?.length ?? 0) > 0);
    return sent && !isUnreadable
      ? { sent: { ...sent, rows: sent.rows && rows }, fields }
      : undefined;
  });
  const { sent, fields } = value;
  const { hashcode, timestamp, extras } = fields;
  const hasRows = async () => ((await source.rows?.ids()) ?? []).length > 0;
  return {
    rows: sent.rows ?? [],
    code: sent.sign && changeCode(hashcode),
    timestamp: sent.sign && text(timestamp),
    extras: record(extras),
    reply: withList(reply, fields, name),
    shouldStore: await shouldStoreList(run, sent, { hasRows }),
  };
}

/** Single records that are being read, since they were just created. */
const singleReads = new Set<Promise<unknown>>();

/** Lists wait until this record is read and stored: otherwise they would read it a second time. */
export async function delayListsFor(reading: Promise<unknown>): Promise<void> {
  singleReads.add(reading);
  try {
    await reading;
  } finally {
    singleReads.delete(reading);
  }
}

/** Reads the records that have changed, and stores the list. */
export async function loadChanged<R extends Row>(
  run: Run,
  fresh: Fresh<R>,
  source: ListSource<R>,
): Promise<Outcome> {
  if (!fresh.shouldStore) return 'unchanged';
  const { code } = fresh;
  if (!run.anew && code !== '' && code === (await source.code())) {
    // The user has asked for a refresh, so the list must count as up to date.
    if (run.kind === 'ondemand') await run.store(source.seen?.(fresh, 0) ?? []);
    return 'unchanged';
  }
  await Promise.allSettled(singleReads);
  const missing = await loadRecords(run, fresh.rows, source).catch((error: unknown) => {
    // The failure of one record ends the load of its whole list, so the user is told of the list.
    if (error instanceof LoadFailure) throw error.of(source.subject);
    throw error;
  });
  // While the user's own change of a record waits for a picture, no refresh could bring that record. Of a new one only
  // the placeholder is known here until then, not the number that the list names it by.
  const keys = missing.map(({ id }) => source.recordKey(id));
  const newKeys = source.recordKey('VANTRO');
  const waiting = [...(await unsentRecords())].filter(
    (key) => keys.includes(key) || key.startsWith(newKeys),
  );
  await run.store(
    ...(await source.keep({ ...fresh, code: missing.length === 0 ? code : '' })),
    source.seen?.(fresh, Math.max(0, missing.length - waiting.length)) ?? [],
  );
  return 'stored';
}

/** Reads the records whose stored code isn't the current one. Returns the rows of those that are still missing. */
export async function loadRecords<R extends Row>(
  run: Run,
  rows: readonly R[],
  { recordKey, load, doing, partsOf = () => [] }: RecordSource<R>,
): Promise<readonly R[]> {
  const outdated = async <One extends Row>(candidates: readonly One[]) => {
    const codes = await getChangeCodes(candidates.map(({ id }) => recordKey(id)));
    return candidates.filter(({ code }, index) => code === '' || code !== codes[index]);
  };
  const dueAmong = async <One extends Row>(candidates: readonly One[]) =>
    run.anew ? candidates : outdated(candidates);
  const due = await dueAmong(rows);
  const dueParts = new Set(await dueAmong(due.flatMap(partsOf)));
  const writer = batchWriter(run);
  async function loadOne(id: string, read: (run: Run) => Group | Promise<Group>): Promise<void> {
    const part = run.part({ priority: 'low' });
    const group = await read(part);
    writer.write(unlessOvertaken(recordKey(id), part.asked, group));
  }
  const tasks = due.flatMap((row) => {
    const partLoads: Promise<void>[] = [];
    const partTasks = partsOf(row)
      .filter((part) => dueParts.has(part))
      .map((part) => () => {
        const loading = loadOne(part.id, (runPart) => part.load(runPart));
        partLoads.push(loading);
        return loading;
      });
    async function loadRecord(): Promise<void> {
      await Promise.allSettled(partLoads);
      if (partLoads.length > 0) await writer.written();
      await loadOne(row.id, (runPart) => load(row, runPart));
    }
    return [...partTasks, loadRecord];
  });
  await run.each(doing, tasks, (task) => task()).finally(() => writer.done());
  return (await outdated(due)).filter(({ code }) => code !== '');
}
