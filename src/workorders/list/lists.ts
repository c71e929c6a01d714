/** The lists in the menu of work orders: two are stored on the device, the others looked up on the server. */
import {
  getWorkOrdersByAssignee,
  getWorkOrdersByBuilding,
  getWorkOrdersByIssueType,
  getWorkOrdersByTenant,
  type RequestProps,
} from '../../core/requests/builders.ts';
import type { Session } from '../../core/session/session.ts';
import type { Filters, Source } from '../../records/list/filters.ts';
import {
  lookUpWorkOrders,
  MINE,
  UNASSIGNED,
  updateViaReqWithOffline,
  type WorkOrderList,
} from '../loaders.ts';
import type { WorkOrderRow } from '../work-order.ts';
import { FILTERS, type Chosen, type FilterName } from './filters.ts';

interface ShownList {
  readonly title: (session: Session) => string;
  readonly filters: (session: Session) => Filters<FilterName>;
  readonly source: (chosen: Chosen, isNarrowed: boolean) => Source<WorkOrderRow>;
}

const { building, tenant, issueType, assignee, floor, suite, location } = FILTERS;

export const LISTS = {
  mine: {
    title: () => 'My Work Orders',
    filters: ({ vendorEmployee }) => (vendorEmployee ? { building } : {}),
    source: (chosen, isNarrowed) => keptIn(MINE, isNarrowed ? chosen : {}),
  },
  unassigned: {
    title: () => 'Unassigned Work Orders',
    filters: () => ({ building }),
    source: (chosen, isNarrowed) => keptIn(UNASSIGNED, isNarrowed ? chosen : {}),
  },
  byTenant: {
    title: ({ referToTenantAs }) => `Work Orders by ${referToTenantAs}`,
    filters: () => ({ building, tenant }),
    source: (chosen) => lookUpWorkOrders('byTenant', requestFor(chosen)),
  },
  byLocation: {
    title: () => 'Work Orders by Location',
    filters: () => ({ building, floor, suite, location }),
    source: (chosen) => lookUpWorkOrders('byLocation', requestFor(chosen)),
  },
  byIssueType: {
    title: () => 'Work Orders by Issue Type',
    filters: () => ({ building, issueType }),
    source: (chosen) => lookUpWorkOrders('byIssueType', requestFor(chosen)),
  },
  byAssignee: {
    title: () => 'Work Orders by Assignee',
    filters: () => ({ building, assignee }),
    source: (chosen) => lookUpWorkOrders('byAssignee', requestFor(chosen)),
  },
} as const satisfies Record<string, ShownList>;

export type OrderListName = keyof typeof LISTS;

/** The rows of a stored list, of one building or of all. */
function keptIn(list: WorkOrderList, { building: chosen }: Chosen): Source<WorkOrderRow> {
  const isThere = ({ buildingName }: WorkOrderRow) =>
    !chosen || buildingName.trim() === chosen.name.trim();
  return {
    rows: list.rows.shown(isThere),
    renew: () => updateViaReqWithOffline(list),
  };
}

/** The request for the chosen tenant, type of issue or assignee, or else for the building. */
export function requestFor(chosen: Chosen): RequestProps {
  const site = chosen.building?.id ?? '0';
  if (chosen.tenant) return getWorkOrdersByTenant(chosen.tenant.id, site, true);
  if (chosen.issueType) return getWorkOrdersByIssueType(chosen.issueType.name, site, true);
  if (chosen.assignee) return getWorkOrdersByAssignee(chosen.assignee.id, site, true);
  return getWorkOrdersByBuilding(site, true, {
    floor: chosen.floor?.name ?? '',
    suite: chosen.suite?.id ?? '',
    inOfficeLocation: chosen.location?.name ?? '',
  });
}
