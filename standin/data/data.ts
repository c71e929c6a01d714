/** All data of the organization. The same options and the same time always make the same data. */
import type { TenantMessage } from './tenants/broadcasting.ts';
import { FIRST_BUILDING, makeBuilding } from './buildings.ts';
import { makeFormTemplates, type FormTemplate } from './form-templates.ts';
import { makeImpairments, type Impairment } from './impairments.ts';
import { makeIncidents, type Incident } from './incidents.ts';
import {
  makeInspectionTemplates,
  type InspectionTemplate,
} from './inspections/inspection-templates.ts';
import { makeInspections, type Inspection } from './inspections/inspections.ts';
import { fillTimeCard } from './time-cards.ts';
import { attach, documentsOf, documentsOfTenant } from './documents.ts';
import { isFirstOfKind, makeEquipment } from './equipment/equipment.ts';
import { labelDoors } from './equipment/door-labels.ts';
import { makePeople, type People } from './people.ts';
import { makePMTasks } from './pm-tasks.ts';
import { createRandom, type Random } from './random.ts';
import { writeMessages } from './messages.ts';
import type {
  Attachment,
  Building,
  DoorLabel,
  Equipment,
  Message,
  Party,
  PMTask,
  User,
  WorkOrder,
} from './records.ts';
import { makeWorkOrder, planWorkOrders } from './workorders/work-orders.ts';

/**
 * The totals for buildings and tenants cover the whole organization; createData divides the
 * tenants evenly, which gives 96 / 12 = 8 a building in DEMO and 30 in LARGE.
 */
export interface Size {
  readonly buildings: number;
  readonly tenants: number;
  /** The technician's work orders; the other accounts have a few. */
  readonly own: number;
  /** The technician's tasks of preventive maintenance; the other accounts have a few. */
  readonly pmTasks: number;
  /** The technician's inspections; the organization's other people have a few. */
  readonly inspections: number;
  readonly unassigned: number;
  /** The technician's impairments. */
  readonly impairments: number;
  readonly incidents: number;
  /** In each building. */
  readonly equipment: number;
  /** How far back time cards can be seen and filled in. */
  readonly timeCardMonths: number;
}

export const DEMO: Size = {
  buildings: 12,
  tenants: 96,
  own: 25,
  pmTasks: 14,
  inspections: 6,
  unassigned: 20,
  impairments: 6,
  incidents: 4,
  equipment: 12,
  timeCardMonths: 1,
};
export const LARGE: Size = {
  buildings: 300,
  tenants: 9000,
  own: 500,
  pmTasks: 200,
  inspections: 60,
  unassigned: 2000,
  impairments: 200,
  incidents: 200,
  equipment: 40,
  timeCardMonths: 3,
};

/**
 * Work orders, PM tasks, inspections, impairments and incidents share one run of numbers that
 * starts here, each kind following the one before.
 */
const FIRST_WORK_ORDER = 48_201;
const OWN_OF_OTHER_ACCOUNTS = 10;
const OWN_OF_COLLEAGUES = 3;
const PM_TASKS_OF_OTHERS = 4;
const INSPECTIONS_OF_OTHERS = 2;

export interface Upgrade {
  readonly message: string;
  readonly link: string;
}

/**
 * The maps and lists are filled once by createData and then changed in place. Records refer to
 * each other as objects, for example a work order to its building and assignee, so a record has to
 * be changed and not swapped for a copy, or comparisons by identity stop matching.
 */
export interface Data {
  readonly users: readonly User[];
  readonly assignees: readonly Party[];
  readonly buildings: Map<number, Building>;
  readonly workOrders: Map<number, WorkOrder>;
  readonly pmTasks: Map<number, PMTask>;
  readonly inspections: Map<number, Inspection>;
  readonly impairments: Map<number, Impairment>;
  readonly incidents: Map<number, Incident>;
  /**
   * Work orders by the placeholder that a phone gave them, which is how findWorkOrder finds one by
   * its mapping. Empty at the start.
   */
  readonly placeholders: Map<string, WorkOrder>;
  readonly documents: Attachment[];
  readonly equipment: Map<number, Equipment>;
  /** Planned tasks that were issued early, by the ids of the plan. */
  readonly fired: Set<string>;
  /**
   * The list itself is read-only, so a change of labels means putting a new list here.
   */
  doorLabels: readonly DoorLabel[];
  readonly formTemplates: Map<number, FormTemplate>;
  readonly inspectionTemplates: readonly InspectionTemplate[];
  /** What is said at the next log-in of a newer client. */
  upgrade: Upgrade | undefined;
  readonly timeCardMonths: number;
  readonly messages: Message[];
  /** What phones have sent to tenants, the newest last. */
  readonly tenantMessages: TenantMessage[];
  /** The newest change code: also the time stamp of a list served now. */
  latestCode: number;
  /**
   * The highest number given to a record in the shared run; at the start, that of the last
   * incident.
   */
  lastId: number;
}

/** Change codes only grow, past a restart too, since they follow the clock. */
export function nextCode(data: Data): number {
  // Two changes in the same millisecond still get different codes, as the second takes the first
  // plus one. If the clock is set back, codes go on from the last one until the clock catches up.
  data.latestCode = Math.max(data.latestCode + 1, Date.now());
  return data.latestCode;
}

/**
 * The steps can't be moved freely. They draw from one random source, so their order decides what
 * comes out, and later steps need the results of earlier ones: PM tasks need the equipment, and
 * inspections need both.
 */
export function createData(seed: number, size: Size, now: number): Data {
  const random = createRandom(seed);
  const people = makePeople(random);
  const { users, assignees } = people;
  const buildings = Array.from({ length: size.buildings }, (_, index) =>
    makeBuilding(FIRST_BUILDING + index, Math.round(size.tenants / size.buildings), now, random),
  );
  // Relies on the order in which the people are made: the technician is the first user and the
  // manager the second. The cast claims that both exist.
  const [technician, manager] = users as [User, User];

  const workOrders = makeWorkOrders(size, people, buildings, now, random);
  // Time cards are filled for the organization's own people only, not for users who work for a
  // vendor.
  for (const { party, timeCard } of users) {
    if (!party.vendor) fillTimeCard(timeCard, now, random);
  }
  // One list for the whole organization. attach numbers each document by the length of this list,
  // so it may only grow at its end, and the work orders' documents come before those of the
  // tenants.
  const documents: Attachment[] = [];
  for (const order of workOrders) {
    attach(documents, order, documentsOf(order), order.contact, order.createdAt);
  }
  for (const tenant of buildings.flatMap(({ tenants }) => tenants)) {
    attach(documents, tenant, documentsOfTenant(tenant), manager.party, now);
  }

  const equipment = buildings.flatMap((building) => makeEquipment(building, size.equipment, now));
  // With 200 work orders the PM tasks would begin at 48,401. Each later start is likewise the one
  // before plus the count of that kind, so no number is used twice.
  const firstPMTask = FIRST_WORK_ORDER + workOrders.length;
  const shares = sharePMTasks(size, people, buildings, equipment);
  const pmTasks = makePMTasks(firstPMTask, shares, manager.party, now);
  const inspectionTemplates = makeInspectionTemplates(now);
  const firstInspection = firstPMTask + pmTasks.length;
  // Inspections go only to those who don't belong to a vendor.
  const inspectors = assignees.filter(({ vendor }) => vendor === undefined);
  // The technician gets the number that the size asks for and every other inspector two, chosen
  // from all buildings.
  const inspections = makeInspections(
    firstInspection,
    inspectors.map((to) => ({
      to,
      count: to === technician.party ? size.inspections : INSPECTIONS_OF_OTHERS,
      where: buildings,
    })),
    { templates: inspectionTemplates, equipment, pmTasks, by: manager.party, now },
  );
  const firstImpairment = firstInspection + inspections.length;
  const impairments = makeImpairments(
    firstImpairment,
    size.impairments,
    buildings,
    technician.party,
    now,
  );
  const firstIncident = firstImpairment + impairments.length;
  const incidents = makeIncidents(firstIncident, size.incidents, buildings, manager.party, now);

  // The maps are keyed by the records' own ids and keep the order in which the records were made.
  // The first change code is the time of creation, the same value that the buildings were given as
  // their code.
  return {
    users,
    assignees,
    equipment: new Map(equipment.map((one) => [one.id, one])),
    fired: new Set(),
    doorLabels: buildings.flatMap((building) => labelDoors(building, now)),
    buildings: new Map(buildings.map((building) => [building.id, building])),
    workOrders: new Map(workOrders.map((order) => [order.id, order])),
    pmTasks: new Map(pmTasks.map((task) => [task.id, task])),
    inspections: new Map(inspections.map((one) => [one.id, one])),
    impairments: new Map(impairments.map((one) => [one.id, one])),
    incidents: new Map(incidents.map((one) => [one.id, one])),
    placeholders: new Map(),
    formTemplates: new Map(makeFormTemplates(now).map((template) => [template.id, template])),
    inspectionTemplates,
    upgrade: undefined,
    timeCardMonths: size.timeCardMonths,
    messages: users.flatMap((user) => writeMessages(user, workOrders, now)),
    tenantMessages: [],
    documents,
    latestCode: now,
    lastId: firstIncident + incidents.length - 1,
  };
}

/**
 * Works in two passes: first a plan for every order of every person, then the orders themselves.
 * Numbers can be given only once all plans are known and sorted by time.
 */
function makeWorkOrders(
  size: Size,
  { users, assignees }: People,
  buildings: readonly Building[],
  now: number,
  random: Random,
): WorkOrder[] {
  const [technician, manager] = users as [User, User];
  const plans = assignees.flatMap((party) => {
    const user = users.find((one) => one.party === party);
    // The technician gets the number in the size, another account 10, and a colleague without an
    // account 3.
    const count = user === technician ? size.own : user ? OWN_OF_OTHER_ACCOUNTS : OWN_OF_COLLEAGUES;
    // A user gets work only in buildings that the user may enter, so nobody is assigned an order
    // they could not open. Colleagues without an account may be given work anywhere.
    const where = user ? buildingsFor(user, buildings) : buildings;
    return planWorkOrders(count, party, where, now, random);
  });
  // Plans without a party become the unassigned orders.
  plans.push(...planWorkOrders(size.unassigned, undefined, buildings, now, random));
  // Numbers are given in the order in which the requests came in.
  plans.sort((one, other) => one.createdAt - other.createdAt);
  // The oldest request gets 48,201. Details are drawn in this sorted order too, so the sorting has
  // to come before.
  return plans.map((plan, index) =>
    makeWorkOrder(FIRST_WORK_ORDER + index, plan, manager.party, now, now, random),
  );
}

/** How many PM tasks each assignee gets, and for which equipment. */
function sharePMTasks(
  size: Size,
  { users, assignees }: People,
  buildings: readonly Building[],
  equipment: readonly Equipment[],
) {
  return assignees.map((to) => {
    const user = users.find(({ party }) => party === to);
    // The first user is the technician. Somebody without an account finds no user here and gets
    // the smaller number.
    const count = user === users[0] ? size.pmTasks : PM_TASKS_OF_OTHERS;
    // A set of the building objects themselves, so the check for each piece of equipment stays
    // quick with hundreds of buildings.
    const where = new Set(user ? buildingsFor(user, buildings) : buildings);
    const about = equipment.filter((one) => isFirstOfKind(one) && where.has(one.building));
    return { to, count, about };
  });
}

function buildingsFor(user: User, buildings: readonly Building[]): readonly Building[] {
  // Uses the same test as the lists do, so the work made for a user and the work shown to that
  // user follow one rule.
  return buildings.filter((building) => mayEnter(user, building));
}

/** A vendor's people see every third building, where the vendor has its contract. */
export function mayEnter(user: User, building: Building): boolean {
  // A user without a vendor may enter every building. For a vendor's people the remainder has to
  // equal that of the first building, 1201 % 3 = 1, so they see 1201, 1204, 1207 and so on: 4 of
  // the 12 buildings in DEMO.
  return user.party.vendor === undefined || building.id % 3 === FIRST_BUILDING % 3;
}
