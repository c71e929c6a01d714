/** Tells the rows of a list which of their work orders are scheduled. */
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

/** Only such a row would mislead; to read the records of all would take too long. */
function asksToAcknowledge({ targetThresholdArray }: RowWithStatus, now: number): boolean {
  const next = targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  return next !== undefined && isAbout(next, 'acknowledge') && !isPast(next.dueDate, now);
}
