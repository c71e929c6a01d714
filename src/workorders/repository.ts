/**
 * The stored work orders: the records, the user's own list, the unassigned one, and the results of lookups.
 * Nothing else writes them.
 *
 *     const order = await workOrders.read(id);
 *     await save(workOrders, order, resolveHold());
 */
import { getUnassignedWorkOrders, getUrlBase } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { keepKeys } from '../forms/client-keys.ts';
import { foundRows } from '../records/cache/found-rows.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { isPlaceholder } from '../records/reference.ts';
import {
  decodeRow,
  decodeWorkOrder,
  isOpen,
  prepareWOforList,
  type WorkOrder,
} from './work-order.ts';
import { REBASING } from './rebasing.ts';

/** Whether it is still open and has the same assignee. */
const stays = (after: WorkOrder, before: WorkOrder) =>
  isOpen(after) && after.assignToSelected === before.assignToSelected;

/** The user's own. */
export const myWorkOrders = storedList({
  key: () => `myWorkOrders${getPMO().id}`,
  decodeRow,
  toRow: prepareWOforList,
  holds: (order) => isOpen(order) && order.assignToSelected === getPMO().lprty,
  stays,
});

const allUnassigned = () => getUnassignedWorkOrders('0', true).url.slice(getUrlBase().length);

/** Those of all buildings. The key stays the same if the organization moves to another server. */
export const unassignedWorkOrders = storedList({
  key: () => `woByTenant${getPMO().id}falsefalsefalse${allUnassigned()}`,
  decodeRow,
  toRow: prepareWOforList,
  holds: (order) => isOpen(order) && order.assignToSelected === '0',
  stays,
});

const found = (name: string) =>
  foundRows({
    key: () => `workOrders${name}${getPMO().id}`,
    decodeRow,
    toRow: prepareWOforList,
    // Users find an order that was assigned to them in their own list.
    stays,
  });

/** The results of the user's lookups, by kind of list. */
export const foundWorkOrders = {
  byTenant: found('ByTenant'),
  byLocation: found('ByLocation'),
  byIssueType: found('ByIssueType'),
  byAssignee: found('ByAssignee'),
} as const;

export const workOrders = createRecordCache({
  key: (id) => `wo_${getPMO().id}_${id}`,
  decode: decodeWorkOrder,
  documentsOf: ({ documents, photoUrl, photoUrlFcode }: WorkOrder) =>
    photoUrl ? [...documents, { isPhoto: false, link: photoUrl, photoUrlFcode }] : documents,
  isOpen,
  lists: [myWorkOrders, unassignedWorkOrders],
  found: Object.values(foundWorkOrders),
  subTT: 'UpdateWO',
  bucket: ({ assignToSelected }) =>
    assignToSelected === '0' ? 'workorders_unassigned' : 'workorders',
  displayName: ({ serviceRequestId, details }) => (isPlaceholder(serviceRequestId) ? details : ''),
  inherit: (fresh, before) => ({
    ...fresh,
    questions: keepKeys(fresh.questions, before.questions),
  }),
  ...REBASING,
});
