/** Reading work orders: the lists a user may see, and one record whole. */
import { mayEnter, type Data } from '../../data/data.ts';
import { booksJobs } from '../../data/workorders/job-costs.ts';
import { ORGANIZATION } from '../../data/names.ts';
import type { User, WorkOrder } from '../../data/records.ts';
import { documentRecord } from '../documents.ts';
import { listReply } from '../lists.ts';
import { mappingsIn, type Asked } from '../route.ts';
import { isOpen } from '../task-changes.ts';
import { entryRecord, sentFlag, sentId, sentTime } from '../wire.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/**
 * All lists of work orders come from here: only open ones, the newest first, and the higher id
 * first where two were created at the same moment. It sorts a fresh array, so the map keeps its
 * own order.
 */
function select(data: Data, wanted: (order: WorkOrder) => boolean): WorkOrder[] {
  return [...data.workOrders.values()]
    .filter((order) => isOpen(order) && wanted(order))
    .sort((one, other) => other.createdAt - one.createdAt || other.id - one.id);
}

export function ownWorkOrders(data: Data, user: User): WorkOrder[] {
  // Compares the objects themselves and not their ids, so an assignee has to be the very party
  // object that the user holds.
  return select(data, ({ assignee }) => assignee === user.party);
}

export function unassignedWorkOrders(data: Data, user: User): WorkOrder[] {
  // A vendor's people are never shown work that nobody has yet; countWorkOrders gives them 0 for
  // the same reason.
  if (user.party.vendor !== undefined) return [];
  return select(data, ({ assignee }) => assignee === undefined);
}

/** A record is named by its id, or by the placeholder that a phone gave it. */
export function findWorkOrder({ data, parameters }: Asked): WorkOrder | undefined {
  const mappings = mappingsIn(parameters);
  // Mappings come before the id: sr is read only when there are none. Without sr the lookup is for
  // id 0, which no order has, as the numbers start far above it.
  if (mappings.length === 0) return data.workOrders.get(Number(parameters.get('sr')));
  // Mappings for other types of object are passed over. If none is for a service request, nothing
  // is found, even when sr was sent as well.
  const entry = mappings.find(({ objectType }) => objectType === 'SERVICE_REQUEST');
  return entry && data.placeholders.get(entry.externalMapping);
}

export function listWorkOrders(asked: Asked): object {
  const { data, user, parameters } = asked;
  // A request for one record skips the search, so it also finds a closed order, which the lists
  // leave out. An unknown order and one in a building that the user may not enter give the same
  // empty list.
  if (parameters.has('sr') || parameters.has('extMappingJSON')) {
    const order = findWorkOrder(asked);
    return listReply(data, order && mayEnter(user, order.building) ? [order] : [], workOrderRecord);
  }
  return listReply(
    data,
    findList(asked),
    parameters.get('ids_only') === '1' ? workOrderRow : workOrderRecord,
  );
}

function findList({ data, user, parameters }: Asked): WorkOrder[] {
  // 0 stands for all buildings, and is also what an absent parameter gives.
  const site = Number(parameters.get('id_site') ?? 0);
  // The user's right to enter is checked along with the site, so asking for a certain building
  // never shows more than the user may see.
  const inBuilding = ({ building }: WorkOrder) =>
    mayEnter(user, building) && (site === 0 || building.id === site);
  /** A search term that was not given lets everything through. */
  const matches = (name: string, value: string | number | undefined) =>
    !parameters.get(name) || parameters.get(name) === String(value ?? '');

  // The kinds of search named here all keep to inBuilding. The default does not: a user's own
  // orders are listed whatever their building and whatever site was sent.
  switch (parameters.get('qt') ?? '') {
    case 'qtua':
      return unassignedWorkOrders(data, user).filter(inBuilding);
    // Every term that was given has to match. An order that lacks a value, such as one without a
    // tenant, counts as having an empty one, so it drops out as soon as that term is given.
    case 'qtbb':
      return select(
        data,
        (order) =>
          inBuilding(order) &&
          matches('srchCompany', order.tenant?.id) &&
          matches('srchFloor', order.floor) &&
          matches('srchSuite', order.suiteId) &&
          matches('qormlt', order.location),
      );
    // The term is either the name of an issue type or a whole category written as a heading: "--
    // HVAC --" finds every open order whose type is in the category HVAC.
    case 'qtbi':
      return select(
        data,
        (order) =>
          inBuilding(order) &&
          (matches('srchIssueType', order.issueType.name) ||
            matches('srchIssueType', `-- ${order.issueType.category} --`)),
      );
    // Without srchAssignee this lists the orders of everybody, unassigned ones included; with it,
    // unassigned ones never match.
    case 'qtba':
      return select(
        data,
        (order) => inBuilding(order) && matches('srchAssignee', order.assignee?.id),
      );
    default:
      return ownWorkOrders(data, user);
  }
}

export function countWorkOrders({ data, user }: Asked): object {
  // Counts with the same functions that make the lists, so a number shown agrees with the list
  // behind it.
  const counts = {
    myWorkOrders: ownWorkOrders(data, user).length,
    unassignedWorkOrders: unassignedWorkOrders(data, user).length,
  };
  // Both counts travel in a single row, hence a size of 1 whatever the counts are.
  return { listSize: 1, data: [counts] };
}

/**
 * What the service level promises; critical work has hours where other work has days. The time of
 * scheduled work begins on its day.
 */
function targets(order: WorkOrder): object[] {
  const { critical, acknowledgedAt, arrivedAt } = order;
  // Scheduled work is measured from its scheduled time, so it can't be overdue before that,
  // however long ago it was requested.
  const start = order.scheduledAt ?? order.createdAt;
  // An order that starts at 9:00 is to be acknowledged by 11:00, reached by 9:00 the next day and
  // completed by 9:00 three days later. If it is critical, the times are 9:15, 10:00 and 13:00 on
  // the same day. Changing the critical mark therefore moves all three dates at once.
  const promises = [
    ['Acknowledge', critical ? 15 * MINUTE : 2 * HOUR, acknowledgedAt !== undefined],
    ['Arrive', critical ? HOUR : 24 * HOUR, arrivedAt !== undefined],
    ['Complete', critical ? 4 * HOUR : 72 * HOUR, !isOpen(order)],
  ] as const;
  // A promise that has been met is never overdue, even if it was met late. The comparison uses the
  // clock at the time of the reply, so the same order can change between two requests without
  // being touched.
  return promises.map(([requirement, allowed, hasBeenMet]) => ({
    requirement,
    dueDate: sentTime(start + allowed),
    hasBeenMet: sentFlag(order.id, hasBeenMet),
    overDue: !hasBeenMet && start + allowed < Date.now(),
  }));
}

/**
 * The short form, also the beginning of the full record. A placeholder or an assignee that does
 * not exist is left out as a key, not sent empty; an order without a tenant names the organization
 * itself as the contact's.
 */
function workOrderRow(order: WorkOrder): object {
  return {
    serviceRequestId: sentId(order.id),
    ...(order.externalMapping === undefined ? {} : { externalMapping: order.externalMapping }),
    categoryIssue: order.issueType.name,
    ...(order.assignee ? { assignedTo: order.assignee.name } : {}),
    dateCreated: sentTime(order.createdAt),
    fcode: order.code,
    hasAcknowledged: sentFlag(order.id, order.acknowledgedAt !== undefined),
    alert: sentFlag(order.id, order.critical),
    buildingName: order.building.name,
    contact: order.contact.name,
    isHeld: sentFlag(order.id, order.status === 'Open/On-Hold'),
    suite: order.suite,
    floor: order.floor,
    location: order.location,
    targetThresholdArray: targets(order),
    contactOrg: order.tenant?.name ?? ORGANIZATION,
  };
}

function workOrderRecord(order: WorkOrder): object {
  // An order with a tenant has an occupant as its contact, and one without has an employee. That
  // one difference decides contactType, isContactMessageable and whether tenantId is sent.
  const { building, contact, tenant, assignee, stampedPosition, photoPosition } = order;
  // Everything in the row is repeated here, so a field added there reaches both kinds of reply.
  // What is missing is sent in two ways: positions become empty strings and the assignee becomes
  // 0, while the tenant, scheduled date, hours, job costs and form are left out altogether.
  return {
    ...workOrderRow(order),
    status: order.status,
    categoryIssueId: order.issueType.id,
    buildingId: sentId(building.id),
    details: order.details,
    serviceLevel: order.critical ? 'Urgent' : 'Standard',
    contactId: contact.id,
    contactType: tenant ? 'Occupant' : 'employee',
    isContactMessageable: sentFlag(order.id, tenant !== undefined),
    phoneAddress: contact.phone,
    photoUrl: `/zadader/servlet/portraits/${contact.id}.svg`,
    photoUrlFcode: 1,
    ...(tenant ? { tenantId: tenant.id } : {}),
    assignToSelected: sentId(assignee?.id ?? 0),
    acknowledgeRequired: true,
    acknowledged: sentTime(order.acknowledgedAt),
    arrivalRequired: true,
    hasArrived: order.arrivedAt !== undefined,
    arrived: sentTime(order.arrivedAt),
    ...(order.scheduledAt === undefined ? {} : { scheduledDate: sentTime(order.scheduledAt) }),
    flagSelected: order.flag,
    isResourceRequest: sentFlag(order.id, false),
    estimateIssue: false,
    estimateOpen: false,
    workSummary: order.workSummary,
    ...(order.timed && {
      timeTrackingOrigHours: order.timed.recorded,
      timeTrackingRecordedHours: order.timed.billable,
    }),
    ...(booksJobs(building) && { jobCostData: order.jobCost }),
    ...(order.form ? { formData: { ...order.form, editable: sentFlag(order.id, true) } } : {}),
    questions: order.questions,
    explLatitude: stampedPosition?.latitude ?? '',
    explLongetude: stampedPosition?.longitude ?? '',
    implLatitude: photoPosition?.latitude ?? '',
    implLongetude: photoPosition?.longitude ?? '',
    history: order.history.map(entryRecord),
    // Records without documents have no such list at all.
    ...(order.documents.length > 0 ? { documents: order.documents.map(documentRecord) } : {}),
  };
}
