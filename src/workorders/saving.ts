/** Changes of a work order on the one road that all records take. */
import { serviceRequest } from '../records/reference.ts';
import type { CreatableKind } from '../records/save.ts';
import { workOrders } from './repository.ts';
import type { WorkOrder } from './work-order.ts';

export const WORK_ORDERS: CreatableKind<WorkOrder> = {
  subTT: 'UpdateWO',
  bucket: ({ assignToSelected }) =>
    assignToSelected === '0' ? 'workorders_unassigned' : 'workorders',
  reference: ({ serviceRequestId }) => serviceRequest(serviceRequestId),
  key: workOrders.key,
  add: workOrders.add,
  change: (order, change) => workOrders.change(order.serviceRequestId, change, order),
};
