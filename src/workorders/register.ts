/** Makes the work orders known to the rest of the client. */
import { registerLoaders } from '../sync/engine/steps.ts';
import { registerIds } from '../sync/on-demand/lists.ts';
import type { StoredList } from '../records/record-cache.ts';
import { loadWorkOrders, loadWorkOrders2 } from './loaders.ts';
import { myWorkOrders, unassignedWorkOrders } from './repository.ts';
import type { WorkOrderRow } from './work-order.ts';

export function registerWorkOrders(): void {
  registerLoaders({ loadWorkOrders, loadWorkOrders2 });
  registerIds({
    workorders: () => idsOf(myWorkOrders),
    workorders_unassigned: () => idsOf(unassignedWorkOrders),
  });
}

async function idsOf(rows: StoredList<WorkOrderRow>): Promise<readonly string[]> {
  const stored = await rows.read();
  return stored?.data.map(({ serviceRequestId }) => serviceRequestId) ?? [];
}
