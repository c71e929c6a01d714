/**
 * Rows that the server has picked, by the address that they were asked for with. They last as long as
 * the client runs; the records are read when they are opened.
 */
import { hasCalls } from '../../../core/queue/queue.ts';
import { RequestFailure } from '../../../core/requests/failure.ts';
import type { RequestProps } from '../../../core/requests/builders.ts';
import { getPMO } from '../../../core/session/session.ts';
import { announce } from '../../../core/store/store.ts';
import { list } from '../../../core/text/decode.ts';
import { startRun } from '../../../sync/engine/run.ts';
import { decodeRow, type WorkOrderRow } from '../../work-order.ts';

const picked = new Map<string, readonly WorkOrderRow[]>();
const keyOf = ({ url }: RequestProps) => `picked_${getPMO().id}_${url}`;

/** Who shows them hears of changes here as of those in the store. */
export const PICKED_ROWS = 'pickedWorkOrders';

/** Undefined while they were never had. */
export function pickedRows(request: RequestProps): readonly WorkOrderRow[] | undefined {
  return picked.get(keyOf(request));
}

export async function pickRows(request: RequestProps): Promise<void> {
  const key = keyOf(request);
  // The answer would lack what waits to be sent.
  if (await hasCalls()) throw new RequestFailure('pending');
  const { value } = await startRun('list', (run) =>
    run.read(request, 'Work Orders.', ({ data, hashcode }) =>
      // None at all is believed only of a list that has a code.
      Array.isArray(data) && (data.length > 0 || hashcode) ? list(data, decodeRow) : undefined,
    ),
  );
  picked.set(key, value);
  announce([PICKED_ROWS]);
}
