/** Changes of a work order on the one road that all records take. */
import type { EditableKind } from '../records/save.ts';
import { workOrders } from './repository.ts';
import type { WorkOrder } from './work-order.ts';

export const WORK_ORDERS: EditableKind<WorkOrder> = {
  subTT: 'UpdateWO',
  bucket: ({ assignToSelected }) =>
    assignToSelected === '0' ? 'workorders_unassigned' : 'workorders',
  reference: ({ serviceRequestId: id }) => ({ name: 'sr', objectType: 'SERVICE_REQUEST', id }),
  key: workOrders.key,
  change: (order, change) => workOrders.change(order.serviceRequestId, change, order),
};
