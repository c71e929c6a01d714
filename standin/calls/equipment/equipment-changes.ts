/** Changes of equipment: creates, edits and deletes records, adds photos, and issues planned tasks early. */
import { nextCode } from '../../data/data.ts';
import { EQUIPMENT_CATEGORIES } from '../../data/equipment/equipment.ts';
import { makePMTask } from '../../data/pm-tasks.ts';
import type { Equipment } from '../../data/records.ts';
import { askedBuilding } from '../buildings.ts';
import { addDocument } from '../documents.ts';
import { askedEquipment } from './equipment.ts';
import { refuse, type Asked, type Route } from '../route.ts';

/**
 * Carries out the changes a phone sends for equipment. changeEquipment picks the action by the
 * fsbmt parameter, and each action first looks up the record through askedEquipment, which also
 * limits it to what the user may see. save either edits that record or creates a new one, and both
 * ways end in enter, which copies the sent fields. fire turns a planned task into a stored PM task
 * and marks the plan as used, which listPlanned relies on.
 */
const A_WEEK = 7 * 24 * 60 * 60 * 1000;

/** These calls have another name for the building's parameter. */
function buildingOf(asked: Asked) {
  // Builds fresh parameters that hold only id_site, so askedBuilding can do its usual lookup and
  // access check.
  const id_site = asked.parameters.get('site_id') ?? '';
  return askedBuilding({ ...asked, parameters: new URLSearchParams({ id_site }) });
}

const save: Route = (asked) => {
  const { data, parameters, user, at } = asked;
  const placeholder = parameters.get('equip_id_externalKey');
  const building = buildingOf(asked);
  if (!building) return refuse('You have no access to this building.');
  // A placeholder means a new record, no placeholder an edit. For an edit the user needs access to
  // the building the record is in as well as to the one that was sent.
  if (!placeholder) {
    const known = askedEquipment(asked);
    if (!known) return refuse('This equipment does not exist.');
    // Must come before enter, which looks for the suite among the suites of the record's building.
    // In the other order a move would search the old building.
    known.building = building;
    enter(known, parameters);
    known.history.unshift({ details: 'Equipment record changed', at, by: user.party.name });
    return {};
  }
  // Starts blank because enter fills it in next; the first category stays if the sent one is
  // unknown. The id is one above the highest in use.
  const created: Equipment = {
    id: Math.max(...data.equipment.keys()) + 1,
    externalMapping: placeholder,
    building,
    name: '',
    category: EQUIPMENT_CATEGORIES[0]!,
    suite: undefined,
    location: '',
    isCritical: false,
    status: '',
    details: {},
    fields: new Map(),
    codes: [],
    history: [{ details: 'Equipment record created', at, by: user.party.name }],
    documents: [],
  };
  enter(created, parameters);
  data.equipment.set(created.id, created);
  return {};
};

function enter(equipment: Equipment, parameters: URLSearchParams): void {
  const sent = Object.fromEntries(parameters);
  const suiteId = Number(sent['qorequiplocid']);
  equipment.name = sent['qorequipname'] ?? equipment.name;
  equipment.status = sent['status'] ?? equipment.status;
  // Unlike the name or status, the critical mark and the suite don't keep their old value: if they
  // are not sent, the mark becomes false and the suite undefined.
  equipment.isCritical = sent['qorequipcritical'] === '1';
  equipment.category =
    EQUIPMENT_CATEGORIES.find(({ id }) => id === Number(sent['equip_ctgry'])) ?? equipment.category;
  equipment.suite = equipment.building.suites.find(({ id }) => id === suiteId);
  equipment.location = sent['qorlocation'] ?? equipment.location;
  // Later spreads win, so sent values replace old ones, and the empty asset tag stays only if
  // neither has one. The search by tag needs that field to be present.
  equipment.details = { qorseassettag: '', ...equipment.details, ...sent };
  // Custom fields are merged by name: a sent one replaces its old value and the others stay.
  equipment.fields = new Map([
    ...equipment.fields,
    ...[...parameters].filter(([name]) => name.startsWith('udf_')),
  ]);
}

const remove: Route = (asked) => {
  const { data } = asked;
  const known = askedEquipment(asked);
  // Deleting a record that is gone already succeeds, too.
  if (known) data.equipment.delete(known.id);
  return {};
};

const fire: Route = (asked) => {
  const { data, parameters, user, at } = asked;
  const equipment = askedEquipment(asked);
  if (!equipment) return refuse('This equipment does not exist.');
  // This is the id that listPlanned gave the task, such as "7-2". Once it is in the set, the task
  // is no longer listed as planned.
  data.fired.add(parameters.get('schedIssueId[]') ?? '');
  data.lastId += 1;
  const task = makePMTask({
    id: data.lastId,
    code: nextCode(data),
    equipment,
    assignee: user.party,
    by: user.party,
    startAt: at,
    dueAt: at + A_WEEK,
  });
  data.pmTasks.set(task.id, task);
  return {};
};

/**
 * A missing record and a missing picture end in the same refusal, since addDocument gives
 * undefined when it stores nothing.
 */
const photograph: Route = (asked) => {
  const known = askedEquipment(asked);
  return known && addDocument(known, asked) ? {} : refuse('This photo can not be added.');
};

const ACTIONS: ReadonlyMap<string, Route> = new Map(
  Object.entries({
    submitEquip: save,
    deleteEquip: remove,
    fireUpcomingTasks: fire,
    AddEquipmentDocument: photograph,
  }),
);

/** Calls of the same name also change PM tasks. */
export const isAboutEquipment = ({ parameters }: Asked) =>
  ACTIONS.has(parameters.get('fsbmt') ?? '');

export const changeEquipment: Route = (asked) =>
  ACTIONS.get(asked.parameters.get('fsbmt') ?? '')?.(asked) ??
  refuse('This change can not be made.');
