/** Reads work orders from the server, for loads and screens: first a list, then the records that changed. */
import {
  getMyWorkOrders,
  getUnassignedWorkOrders,
  getUrlBase,
  type RequestProps,
} from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { changeCode, id, record } from '../core/text/decode.ts';
import { readRecord, singleRecords } from '../records/cache/single-record.ts';
import type { StoredList } from '../records/cache/stored-list.ts';
import type { Source } from '../records/list/filters.ts';
import { lookUp } from '../records/list/look-up.ts';
import { serviceRequestRebaser } from '../records/rebaser.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { loadList, type ListSource, type Row } from '../sync/engine/load-list.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import type { ListName } from '../sync/on-demand/lists.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { foundWorkOrders, myWorkOrders, unassignedWorkOrders, workOrders } from './repository.ts';
import { decodeRow, decodeWorkOrder, type WorkOrder, type WorkOrderRow } from './work-order.ts';

export interface WorkOrderList extends ListSource<Row> {
  readonly rows: StoredList<WorkOrder, WorkOrderRow>;
}

export const MINE = listOf('workorders', myWorkOrders, {
  request: () => getMyWorkOrders(true),
  subject: 'Work Orders.',
  doing: 'Loading your work order',
});

export const UNASSIGNED = listOf('workorders_unassigned', unassignedWorkOrders, {
  request: () => getUnassignedWorkOrders('0', true),
  subject: 'Unassigned Work Orders.',
  doing: 'Loading unassigned work order',
});

function listOf(
  name: ListName,
  rows: WorkOrderList['rows'],
  words: Pick<WorkOrderList, 'request' | 'subject' | 'doing'>,
): WorkOrderList {
  return {
    ...words,
    rows,
    decodeRow: (row) => {
      const { serviceRequestId, fcode } = record(row);
      return { id: id(serviceRequestId), code: changeCode(fcode) };
    },
    code: () => rows.code(),
    keep: (fresh) => workOrders.keepList(rows, fresh),
    seen: ({ timestamp }, missing) => upToDate(name, timestamp, missing),
    recordKey: workOrders.key,
    async load(row, run) {
      const [order, reply] = await readOrder(run, row.id);
      // Gone since the list was made: nothing is stored, so the next load asks for it again.
      return order ? workOrders.keep(order, reply, row.code) : [];
    },
  };
}

export const loadWorkOrders = (run: Run) => loadList(run, MINE);
export const loadWorkOrders2 = (run: Run) => loadList(run, UNASSIGNED);

const ORDER = { qorBT: 'OB', json: 'T', QORSrch: 'none', subTT: 'WOList' };

export const rebaser = serviceRequestRebaser(workOrders, ORDER);

function readOrder(run: Run, id: string, timeout?: number) {
  return readRecord(run, id, {
    parameters: ORDER,
    decode: decodeWorkOrder,
    subject: 'Work Order',
    ...(timeout && { timeout }),
  });
}

/** Loads the list on screen again if that is due. */
export function updateViaReqWithOffline(source: WorkOrderList): Promise<void> {
  return renewList(source.rows.key, (run) => loadList(run, source));
}

/** The same for the user's own list and the unassigned one. */
export async function renewOwnWorkOrders(): Promise<void> {
  await updateViaReqWithOffline(MINE);
  if (!getPMO().vendorEmployee) await updateViaReqWithOffline(UNASSIGNED);
}

/** The work orders that the server finds by the request; their records are read when they are opened. */
export function lookUpWorkOrders(
  list: keyof typeof foundWorkOrders,
  request: RequestProps,
): Source<WorkOrderRow> {
  const found = foundWorkOrders[list];
  // Without the address, so that it stays the same if the organization moves to another server.
  const lookup = request.url.slice(getUrlBase().length);
  return lookUp({
    found,
    lookup,
    request: () => request,
    subject: 'Work Orders.',
    decodeRow(sent) {
      const row = decodeRow(sent);
      return { id: row.serviceRequestId, code: row.fcode, row };
    },
    async store(run, { rows }) {
      const groups = await workOrders.keepFound(
        found,
        lookup,
        rows.map(({ row }) => row),
      );
      await run.store(...groups);
    },
  });
}

/** Reads all work orders of the stored lists again, even those that haven't changed. */
export function reloadWorkOrders(signal: AbortSignal, watcher: Watcher): Promise<void> {
  return startRun(
    'reload',
    async (run) => {
      await loadWorkOrders(run);
      if (!run.session.vendorEmployee) await loadWorkOrders2(run);
    },
    { signal, watcher },
  );
}

export const { renew: updateSingleWO, find: findWorkOrder } = singleRecords(workOrders, readOrder);
