/** Reading PM tasks: always whole records, with their equipment. */
import { mayEnter, type Data } from '../../data/data.ts';
import type { Equipment, PMTask, User } from '../../data/records.ts';
import { documentRecord } from '../documents.ts';
import { askedEquipment } from '../equipment/equipment.ts';
import { mappingsIn, type Asked } from '../route.ts';
import { isOpen } from '../task-changes.ts';
import { entryRecord, sentFlag, sentId, sentTime } from '../wire.ts';

/**
 * Keeps open tasks in buildings the user may enter that also pass `wanted`, sorted by due time and
 * then by id, so that equal due times have a fixed order. The lists below get their access check
 * from here.
 */
function select(data: Data, user: User, wanted: (task: PMTask) => boolean): PMTask[] {
  return [...data.pmTasks.values()]
    .filter((task) => isOpen(task) && mayEnter(user, task.building) && wanted(task))
    .sort((one, other) => one.dueAt - other.dueAt || one.id - other.id);
}

export function ownPMTasks(data: Data, user: User): PMTask[] {
  return select(data, user, ({ assignee }) => assignee === user.party);
}

/** A task is named by its id, or by the placeholder that a phone gave it. */
export function findPMTask({ data, parameters }: Asked): PMTask | undefined {
  // Uses the first mapping whatever its name, where `findInspection` asks for the one called `sr`.
  const named = mappingsIn(parameters)[0]?.externalMapping;
  if (named === undefined) return data.pmTasks.get(Number(parameters.get('sr')));
  return [...data.pmTasks.values()].find(({ externalMapping }) => externalMapping === named);
}

/**
 * Answers with one named task or with the list that `findList` chooses; both are written by
 * `reply`, so a list carries whole records too.
 */
export function listPMTasks(asked: Asked): object {
  const { data, user, parameters } = asked;
  const isOne = parameters.has('sr') || parameters.has('extMappingJSON');
  const one = isOne ? findPMTask(asked) : undefined;
  // A named task does not pass through `select`, so a finished one can still be read. If it is
  // unknown or its building is closed to the user, the list is empty.
  const tasks = isOne ? (one && mayEnter(user, one.building) ? [one] : []) : findList(asked);
  return reply(data, tasks);
}

export function listPMTasksOfEquipment(asked: Asked): object {
  const { data, user } = asked;
  // Tasks are matched by the equipment object itself. If no equipment is found, the comparison is
  // with undefined and the list stays empty.
  const asksFor = askedEquipment(asked);
  return reply(
    data,
    select(data, user, ({ equipment }) => equipment === asksFor),
  );
}

function findList({ data, user, parameters }: Asked): PMTask[] {
  const asked = (name: string) => Number(parameters.get(name) ?? 0);
  // A filter that is missing, zero or not a number lets everything through. With `srchlocid=5`, a
  // task in suite 5 passes, and one whose equipment has no suite fails because undefined is not 5.
  const matches = (name: string, id: number | undefined) => !asked(name) || asked(name) === id;
  const inBuilding = ({ building }: PMTask) => matches('id_site', building.id);
  switch (parameters.get('qt') ?? '') {
    // The one list that also filters by suite and by equipment category.
    case 'qtmy':
      return ownPMTasks(data, user).filter(
        (task) =>
          inBuilding(task) &&
          matches('srchlocid', task.equipment.suite?.id) &&
          matches('srcheqcatid', task.equipment.category.id),
      );
    // This and the next three cases cover the tasks of all assignees, within the buildings that
    // `select` allows.
    case 'qtc':
      return select(data, user, (task) => inBuilding(task) && task.equipment.isCritical);
    case 'qtopm':
      // Overdue is measured against the server's clock at the time of the call, not against `at`.
      return select(data, user, (task) => inBuilding(task) && task.dueAt < Date.now());
    case 'qtbb':
      return select(data, user, inBuilding);
    case 'qtba':
      // Without `srchAssignee` this gives the same list as `qtbb`, unassigned tasks included.
      return select(
        data,
        user,
        (task) => inBuilding(task) && matches('srchAssignee', task.assignee?.id),
      );
    // An unknown or missing `qt` gives the user's own tasks and ignores the filters, even
    // `id_site`.
    default:
      return ownPMTasks(data, user);
  }
}

/** The organization gives such lists no change codes. */
function reply(data: Data, tasks: readonly PMTask[]): object {
  // Keyed by id so that a machine is sent once: three tasks on two machines give two summaries.
  // The tasks point to them through `equipmentId`.
  const equipment = new Map(tasks.map((task) => [task.equipment.id, task.equipment]));
  return {
    listSize: tasks.length,
    timestamp: data.latestCode,
    extras: { equipment: Array.from(equipment.values(), equipmentSummary) },
    data: tasks.map(taskRecord),
  };
}

/**
 * A reading's `hasLocation` and `location` are taken out before the rest is spread, and go out as
 * `isLocation` and, where there is a location, `locationId` and `locationValue`. The assignee
 * fields are left out for an unassigned task.
 */
function taskRecord(task: PMTask): object {
  const { id, building, equipment, assignee, contact } = task;
  return {
    serviceRequestId: sentId(id),
    ...(task.externalMapping === undefined ? {} : { externalMapping: task.externalMapping }),
    taskName: task.name,
    buildingId: sentId(building.id),
    buildingName: building.name,
    status: task.status,
    startDate: sentTime(task.startAt),
    dueDate: sentTime(task.dueAt),
    ...(assignee ? { assignedTo: assignee.name, assignedToId: sentId(assignee.id) } : {}),
    contactType: 'employee',
    contactId: contact.id,
    contact: contact.name,
    isContactMessageable: sentFlag(id, false),
    details: task.details,
    taskNote: task.note,
    equipmentId: sentId(equipment.id),
    equipment: equipment.name,
    equipmentLocation: placeOf(equipment),
    isCritical: sentFlag(id, equipment.isCritical),
    stepsEditable: sentFlag(id, true),
    steps: task.steps.map(({ text, state }) => ({
      text,
      isStepDone: state === 'done',
      isStepNA: state === 'not applicable',
    })),
    meterReadings: task.readings.map(({ hasLocation = false, location, ...reading }, index) => ({
      ...reading,
      isLocation: hasLocation,
      ...(hasLocation && { locationId: locationId(index), locationValue: location }),
    })),
    partsAndTools: task.partsAndTools,
    onCloseRequireStepsPM: sentFlag(id, true),
    workSummary: task.workSummary,
    history: task.history.map(entryRecord),
    ...(task.documents.length > 0 ? { documents: task.documents.map(documentRecord) } : {}),
  };
}

/**
 * Index 0 gives `qorloc1`. `taskRecord` sends this name and `submitSaveReadings` reads it back, so
 * both must go on using this one function.
 */
export const locationId = (index: number) => `qorloc${index + 1}`;

const placeOf = ({ suite }: Equipment) => (suite ? `Floor ${suite.floor}, ${suite.name}` : '');

/** Some names are odd: `locationId` is the floor's id, and `floorId` is the suite's. */
function equipmentSummary(equipment: Equipment): object {
  // A suite knows its floor by name, so the floor's id is looked up among the building's floors by
  // that name. Without a suite, or with no floor of that name, the id is an empty string.
  const { id, name, category, building, suite, isCritical, status, details } = equipment;
  return {
    id,
    name,
    categoryId: category.id,
    category: category.name,
    isCritical,
    status,
    locationId: building.floors.find((floor) => floor.name === suite?.floor)?.id ?? '',
    floor: suite?.floor ?? '',
    floorId: suite?.id ?? '',
    suite: suite?.name ?? '',
    location: equipment.location,
    make: details['make'],
    model: details['model'],
    serialNumber: details['serial'],
    assetTag: details['qorseassettag'],
    purchased: 'N/A',
    warranty: 'N/A',
    notes: '',
    upcomingTasks: { data: [] },
    closedTasks: { data: [] },
  };
}
