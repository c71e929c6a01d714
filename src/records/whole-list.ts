/** Lists that the server sends with their records whole: those are kept one by one, as any others. */
import type { ListSource, Row } from '../sync/engine/lists.ts';
import type { RecordCache } from './record-cache.ts';
import type { Identified } from './stored-list.ts';

export interface WholeRow<T> extends Row {
  readonly record: T;
}

export function wholeRecords<T extends Identified, R extends Identified>(
  cache: RecordCache<T, R>,
  decode: (value: unknown) => T,
) {
  return {
    decodeRow(value) {
      const record = decode(value);
      return { id: record.serviceRequestId, code: record.fcode, record };
    },
    // Such a list has no change code, but the time of the server's answer.
    mayBeEmpty: ({ timestamp }) => timestamp !== '',
    recordKey: cache.key,
    load: ({ record, code }) => cache.keep(record, undefined, code),
  } satisfies Partial<ListSource<WholeRow<T>>>;
}
