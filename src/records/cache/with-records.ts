/** For lists that the server sends with whole records as rows: each record is stored by itself, as usual. */
import type { ListSource, Row } from '../../sync/engine/load-list.ts';
import type { RecordCache } from './record-cache.ts';
import type { StoredList } from './stored-list.ts';
import type { Identified } from '../reference.ts';
import type { Editable } from '../save.ts';

export interface RowWithRecord<R> extends Row {
  readonly row: R;
  /** As the server sent it. */
  readonly sent: unknown;
}

interface Decoders<T, R> {
  readonly decode: (sent: unknown) => T;
  readonly decodeRow: (sent: unknown) => R;
}

/** How such rows are read, and their records stored. */
export function rowsWithRecords<T extends Editable, R extends Identified>(
  cache: RecordCache<T, R>,
  { decode, decodeRow }: Decoders<T, R>,
) {
  return {
    decodeRow(sent) {
      const row = decodeRow(sent);
      return { id: row.serviceRequestId, code: row.fcode, row, sent };
    },
    recordKey: cache.key,
    async load({ sent, code }) {
      await letPageAnswer();
      return cache.keep(decode(sent), undefined, code);
    },
  } satisfies Partial<ListSource<RowWithRecord<R>>>;
}

/** The same for a list that is stored, too. */
export function listWithRecords<T extends Editable, R extends Identified>(
  cache: RecordCache<T, R>,
  list: StoredList<T, R>,
  decoders: Decoders<T, R>,
) {
  return {
    ...rowsWithRecords(cache, decoders),
    rows: list,
    code: () => list.code(),
    keep({ rows, code }) {
      const reply = JSON.stringify({ data: rows.map(({ row }) => row) });
      return cache.keepList(list, { rows, code, reply });
    },
  } satisfies Partial<ListSource<RowWithRecord<R>>>;
}

/** In milliseconds. */
const LONGEST_WORK = 10;
let begun = 0;

/** There may be a thousand records and no request between them: without a pause the page would freeze. */
async function letPageAnswer(): Promise<void> {
  if (performance.now() - begun < LONGEST_WORK) return;
  await new Promise((resolve) => setTimeout(resolve));
  begun = performance.now();
}
