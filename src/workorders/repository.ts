/**
 * The work orders on the device: whole records, the user's own list and the unassigned one. Nothing
 * else writes them. A screen draws what is stored, asks for news, and draws again when there were any.
 *
 *     const order = await workOrders.read(id);
 *     await makeCall(write, await workOrders.change(id, (order) => ({ ...order, isHeld: true })));
 */
import { getUnassignedWorkOrders, getUrlBase } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { createRecordCache, storedList } from '../records/record-cache.ts';
import { decodeRow, decodeWorkOrder, prepareWOforList, type WorkOrder } from './work-order.ts';

/** The user's own. */
export const myWorkOrders = storedList(() => `myWorkOrders${getPMO().id}`, decodeRow);

const allUnassigned = () => getUnassignedWorkOrders('0', true).url.slice(getUrlBase().length);

/** Of all buildings. The list stays when the organization moves to another server. */
export const unassignedWorkOrders = storedList(
  () => `woByTenant${getPMO().id}falsefalsefalse${allUnassigned()}`,
  decodeRow,
);

export const workOrders = createRecordCache({
  key: (id) => `wo_${getPMO().id}_${id}`,
  decode: decodeWorkOrder,
  toRow: prepareWOforList,
  documentsOf: ({ documents, photoUrl, photoUrlFcode }: WorkOrder) =>
    photoUrl ? [...documents, { isPhoto: false, link: photoUrl, photoUrlFcode }] : documents,
  lists: [myWorkOrders, unassignedWorkOrders],
});
