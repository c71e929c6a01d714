/** Modules that this organization does not use yet answer with lists of nothing, each in its own shape. */
import { listReply } from './lists.ts';
import type { Asked, Route } from './route.ts';
import { ownWorkOrders } from './work-orders.ts';
import { sentTime } from './wire.ts';

export function listMyTasks({ data, user }: Asked): object {
  return listReply(data, ownWorkOrders(data, user), (order) => ({
    serviceRequestId: order.id,
    objectType: 'Work Order',
    buildingName: order.building.name,
    buildingId: order.building.id,
    dateCreated: sentTime(order.createdAt),
    taskDescription: order.details,
  }));
}

const emptyList: Route = ({ data }) => listReply(data, [], () => ({}));

export const EMPTY_LISTS: Record<string, Route> = {
  TaskList: (asked) => ({ ...emptyList(asked), extras: {} }),
  InspectionsList: emptyList,
  IncidentList: emptyList,
  GetImpairment: ({ data }) => ({ impairmentData: [], timestamp: data.latestCode }),
  getImpairmentTypes: () => ({ impairmentTypeData: [], notificationProfileData: [], bldgData: [] }),
  GetQrCodesWithEquipmentAndBuildingIds: () => ({ qrData: [] }),
  GetQrCodesWithBuildingIds: () => ({ qrData: [] }),
  GetPageLayoutList: () => ({ layoutData: [] }),
};
