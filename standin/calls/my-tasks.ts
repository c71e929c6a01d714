/** What a user has been given to do, of every kind, in short. */
import type { Task } from '../data/records.ts';
import { ownInspections } from './inspections/inspections.ts';
import { listReply } from './lists.ts';
import { ownPMTasks } from './pmtasks/pm-tasks.ts';
import type { Asked } from './route.ts';
import { sentTime } from './wire.ts';
import { ownWorkOrders } from './workorders/work-orders.ts';

/**
 * Joins work orders, PM tasks and inspections in that order, without sorting them together by
 * date.
 */
export function listMyTasks({ data, user }: Asked): object {
  // An inspection is dated by the last entry of its history, the oldest one because `change` puts
  // new entries in front. An empty history would throw here.
  const items = [
    ...ownWorkOrders(data, user).map((order) => item(order, 'Work Order', order.createdAt)),
    ...ownPMTasks(data, user).map((task) => item(task, 'PM', task.startAt)),
    ...ownInspections(data, user).map((one) => item(one, 'Inspection', one.history.at(-1)!.at)),
  ];
  return listReply(data, items, ({ id, building, type, since, details }) => ({
    serviceRequestId: id,
    objectType: type,
    buildingName: building.name,
    buildingId: building.id,
    dateCreated: sentTime(since),
    taskDescription: details,
  }));
}

/**
 * Keeps `id` and `code` because `listReply` builds its hash from them.
 */
const item = ({ id, code, building, details }: Task, type: string, since: number) => ({
  id,
  code,
  building,
  details,
  type,
  since,
});
