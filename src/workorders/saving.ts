/** Changes of a work order on the one road that all records take. */
import type { Changes } from '../core/store/store.ts';
import { save, type EditableKind, type Write } from '../records/save.ts';
import { workOrders } from './repository.ts';
import type { WorkOrder } from './work-order.ts';

const KIND: EditableKind<WorkOrder> = {
  subTT: 'UpdateWO',
  bucket: ({ assignToSelected }) =>
    assignToSelected === '0' ? 'workorders_unassigned' : 'workorders',
  reference: ({ serviceRequestId: id }) => ({ name: 'sr', objectType: 'SERVICE_REQUEST', id }),
  change: (order, change) => workOrders.change(order.serviceRequestId, change, order),
};

export function saveWorkOrder(
  order: WorkOrder,
  writes: Write<WorkOrder> | readonly Write<WorkOrder>[],
  alongside?: Changes,
): Promise<boolean> {
  return save(KIND, order, writes, alongside);
}
