/** Adds the status to rows of a list, so that scheduled work orders can be told from others. */
import { storedByKey } from '../../core/store/stored.ts';
import { isPast } from '../../core/text/deadlines.ts';
import { list, record, text } from '../../core/text/decode.ts';
import type { Watched } from '../../records/watch.ts';
import { workOrders } from '../repository.ts';
import { isAbout, type RowWithStatus } from '../work-order.ts';

type Rows = Watched<readonly RowWithStatus[] | undefined>;

const readStatus = storedByKey((json) => text(list(record(json)['data'], record)[0]?.['status']));

export function withStatus(rows: Rows): Rows {
  async function lookUp(row: RowWithStatus, now: number): Promise<RowWithStatus> {
    if (!asksToAcknowledge(row, now)) return row;
    return { ...row, status: await readStatus(workOrders.key(row.serviceRequestId)) };
  }
  return {
    get keys() {
      return rows.keys;
    },
    async read() {
      const [all, now] = [await rows.read(), Date.now()];
      return all && Promise.all(all.map((row) => lookUp(row, now)));
    },
  };
}

/** Only these rows are misleading for a scheduled order. Reading the records of all rows takes too long. */
function asksToAcknowledge({ targetThresholdArray }: RowWithStatus, now: number): boolean {
  const next = targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  return next !== undefined && isAbout(next, 'acknowledge') && !isPast(next.dueDate, now);
}
