/**
 * Brings work orders to the device, for the loads and for the screens alike: a list, then the records
 * that changed. Each answers what it found and leaves the pages to those who asked.
 */
import { CONST } from '../core/constants.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { hasCalls } from '../core/queue/queue.ts';
import {
  getMyWorkOrders,
  getReadReq,
  getUnassignedWorkOrders,
  type RequestProps,
} from '../core/requests/builders.ts';
import {
  beginRead,
  makeUpdateRequest,
  makeUpdateRequestSafe,
  storeUnlessWritten,
} from '../core/reads/reads.ts';
import { RequestFailure } from '../core/requests/failure.ts';
import { decodeReply } from '../core/requests/reply.ts';
import { canStartLoad } from '../core/reads/sync-gate.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { remove } from '../core/store/store.ts';
import type { StoredList } from '../records/record-cache.ts';
import { refer } from '../records/reference.ts';
import {
  loadChanged,
  readList,
  type Collection,
  type Outcome,
  type Row,
} from '../sync/engine/delta.ts';
import { LoadFailure, wasEnded } from '../sync/engine/failure.ts';
import { startRun, type Run } from '../sync/engine/run.ts';
import type { ListName } from '../sync/on-demand/lists.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { myWorkOrders, unassignedWorkOrders, workOrders } from './repository.ts';
import { decodeWorkOrder, type WorkOrder, type WorkOrderRow } from './work-order.ts';

export interface WorkOrderList {
  readonly rows: StoredList<WorkOrderRow>;
  readonly request: () => RequestProps;
  readonly subject: string;
  readonly doing: string;
  /** For a list that the server is asked about in ON-DEMAND mode. */
  readonly name?: ListName;
}

export const MINE: WorkOrderList = {
  name: 'workorders',
  rows: myWorkOrders,
  request: () => getMyWorkOrders(true),
  subject: 'Work Orders.',
  doing: 'Loading your work order',
};

export const UNASSIGNED: WorkOrderList = {
  name: 'workorders_unassigned',
  rows: unassignedWorkOrders,
  request: () => getUnassignedWorkOrders('0', true),
  subject: 'Unassigned Work Orders.',
  doing: 'Loading unassigned work order',
};

export const loadWorkOrders = (run: Run) => load(run, MINE);
export const loadWorkOrders2 = (run: Run) => load(run, UNASSIGNED);

async function load(run: Run, source: WorkOrderList): Promise<Outcome> {
  run.progress(`${source.doing}s`);
  const collection = collectionOf(run, source);
  return loadChanged(
    run,
    await readList(run, source.request(), source.subject, collection),
    collection,
  );
}

function collectionOf(run: Run, { rows, doing, name }: WorkOrderList): Collection<Row> {
  return {
    key: rows.key,
    code: () => rows.code(),
    keep: (reply, code) => rows.keep(reply, code),
    doing,
    decodeRow: (row) => {
      const { serviceRequestId, fcode } = record(row);
      return { id: id(serviceRequestId), code: id(fcode) };
    },
    recordKey: workOrders.key,
    async load(row) {
      const reply = await run.read(getWorkOrder(row.id), 'Work Orders.', decodeOrders);
      const [order] = reply.value;
      // One that is gone since the list was made keeps its row; opening it asks again.
      return order
        ? workOrders.keep(order, reply.text, row.code)
        : remove(workOrders.keysOf(row.id));
    },
    keysOf: (row) => workOrders.keysOf(row.id),
    others: [myWorkOrders, unassignedWorkOrders]
      .filter((one) => one !== rows)
      .map(({ key }) => key),
    alongside: ({ timestamp }) => (name ? upToDate(name, timestamp) : []),
  };
}

function getWorkOrder(id: string): RequestProps {
  return getReadReq({
    qorBT: 'OB',
    json: 'T',
    QORSrch: 'none',
    subTT: 'WOList',
    ...refer({ name: 'sr', objectType: 'SERVICE_REQUEST', id }),
  });
}

function decodeOrders({ data }: Fields): WorkOrder[] | undefined {
  return Array.isArray(data) ? list(data, decodeWorkOrder) : undefined;
}

const renewing = new Map<string, Promise<Outcome>>();

/**
 * Renews a list that the user is looking at. Nothing is asked of the server while writes wait, when
 * it was asked a moment ago, or in ON-DEMAND mode, where the user asks for a refresh; without an
 * answer the stored list stays. What has begun goes on when they turn to another page.
 */
export function updateViaReqWithOffline(source: WorkOrderList): Promise<Outcome> {
  const { key } = source.rows;
  const outcome = renewing.get(key) ?? renew(source).finally(() => renewing.delete(key));
  renewing.set(key, outcome);
  return outcome;
}

async function renew(source: WorkOrderList): Promise<Outcome> {
  const gate = source.rows.key;
  if (getPMO().syncMode === 'ON-DEMAND' || !canStartLoad(gate) || (await hasCalls())) return 'kept';
  canStartLoad(gate, false);
  try {
    return await startRun('screen', (run) => load(run, source));
  } catch (error) {
    if (error instanceof LoadFailure || wasEnded(error)) return 'kept';
    throw error;
  } finally {
    canStartLoad(gate, true);
  }
}

/** Reads all work orders of the user's lists anew, whatever is stored of them. */
export function reloadWorkOrders(signal: AbortSignal): Promise<void> {
  return startRun(
    'reload',
    async (run) => {
      await loadWorkOrders(run);
      if (!run.session.vendorEmployee) await loadWorkOrders2(run);
    },
    { signal },
  );
}

/**
 * Reads one work order anew; one that the device has, only when no writes wait, and in ON-DEMAND mode
 * only when it `isAskedFor`. Undefined when the server has none; a change made meanwhile on the device
 * is newer than the answer, and stays.
 */
export async function updateSingleWO(
  id: string,
  signal?: AbortSignal,
  isAskedFor = false,
): Promise<WorkOrder | undefined> {
  const since = await beginRead();
  const request = { ...getWorkOrder(id), timeout: CONST.FIVE_SECONDS };
  const reply = (await workOrders.read(id))
    ? await makeUpdateRequestSafe(request, {
        failInstantly: true,
        fireFfail: isAskedFor,
        ...(signal && { signal }),
      })
    : await makeUpdateRequest(request, signal);
  const [order] = decodeReply(reply, decodeOrders);
  if (order) await storeUnlessWritten(since, ...(await workOrders.renew(order, reply)));
  return order && workOrders.read(order.serviceRequestId);
}

/**
 * For a user who has asked for this one order: it comes from the server when the device lacks it, and
 * is read anew in ON-DEMAND mode too. False when there is none.
 */
export async function findWorkOrder(id: string, signal: AbortSignal): Promise<boolean> {
  if (!(await workOrders.read(id))) return (await updateSingleWO(id, signal)) !== undefined;
  // Its screen asks in the other mode, and shows what comes in either.
  if (getPMO().syncMode === 'ON-DEMAND') {
    updateSingleWO(id, stay(), true).catch((error: unknown) => {
      if (!(error instanceof RequestFailure) && !wasEnded(error)) throw error;
    });
  }
  return true;
}
