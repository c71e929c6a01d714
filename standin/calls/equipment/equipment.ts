/** Reading equipment: all of a building, or what is looked for, with its history and what is planned. */
import { mayEnter } from '../../data/data.ts';
import { careFor, EQUIPMENT_CATEGORIES } from '../../data/equipment/equipment.ts';
import { layoutOf, listLayouts } from '../../data/equipment/equipment-layout.ts';
import type { Equipment } from '../../data/records.ts';
import { askedBuilding } from '../buildings.ts';
import { documentRecord } from '../documents.ts';
import { mappingsIn, refuse, type Asked, type Route } from '../route.ts';
import { sentFlag, sentId, sentTime } from '../wire.ts';

/**
 * Answers the reading calls for equipment through a table from call name to route. Everything
 * starts from visibleEquipment, so a record in a building the user may not enter looks the same as
 * one that does not exist. The routes narrow that list by building, search fields, code or id, and
 * most send the result through equipmentRecord. Planned tasks are not stored: they are worked out
 * from the current time at each call, less those already issued.
 */
const DAY = 24 * 60 * 60 * 1000;

export function visibleEquipment({ data, user }: Asked): Equipment[] {
  return [...data.equipment.values()].filter(({ building }) => mayEnter(user, building));
}

/** Finds equipment by its id, or by the placeholder that a phone gave it. */
export function askedEquipment(asked: Asked): Equipment | undefined {
  // Only the first mapping counts, and if there is one, equip_id is ignored. This lets a phone
  // refer to equipment it created before it learned the real id.
  const [entry] = mappingsIn(asked.parameters);
  const id = Number(asked.parameters.get('equip_id'));
  return visibleEquipment(asked).find((one) =>
    entry ? one.externalMapping === entry.externalMapping : one.id === id,
  );
}

const listOfBuilding: Route = (asked) => {
  const building = askedBuilding(asked);
  if (!building) return refuse('You have no access to this building.');
  // Compares the building objects themselves, not their ids, so equipment must hold the same
  // object as data.buildings.
  const all = visibleEquipment(asked).filter((one) => one.building === building);
  // Every category is sent, in the fixed order of the list, even if its equipment is an empty
  // list.
  return {
    buildingId: building.id,
    buildingName: building.name,
    equipmentData: EQUIPMENT_CATEGORIES.map(({ id, name }) => ({
      categoryId: id,
      categoryName: name,
      equipment: all.filter(({ category }) => category.id === id).map(equipmentRecord),
    })),
  };
};

const search: Route = (asked) => {
  // A field that was not sent becomes an empty text. For the tag and the name, make or model this
  // matches everything, since each text starts with and contains the empty one. Category and
  // status are compared whole, so leaving out the category finds nothing.
  const wanted = (name: string) => asked.parameters.get(name)?.toLowerCase() ?? '';
  // A building that is unknown or closed to the user matches no record, so the answer is an empty
  // list and not a refusal.
  const building = askedBuilding(asked);
  return {
    equipmentData: visibleEquipment(asked)
      .filter(
        (one) =>
          one.building === building &&
          String(one.category.id) === wanted('eqcategoryid') &&
          one.status.toLowerCase() === wanted('eqstatus') &&
          (!asked.parameters.has('eqiscritical') || one.isCritical) &&
          one.details['qorseassettag']!.toLowerCase().startsWith(wanted('eqassettag')) &&
          // These fields match any part of a text.
          [one.name, one.details['make'], one.details['model']].some((text) =>
            text?.toLowerCase().includes(wanted('eqnamemakemodel')),
          ),
      )
      .map(equipmentRecord),
  };
};

/**
 * The code must match exactly, including upper and lower case. More than one record can be found,
 * so the answer is a list.
 */
const findByCode: Route = (asked) => ({
  equipment: visibleEquipment(asked)
    .filter(({ codes }) => codes.some(({ code }) => code === asked.parameters.get('qr_code')))
    .map(equipmentRecord),
});

/**
 * Nothing found is an empty list here, while the history call refuses in the same case.
 */
const findOne: Route = (asked) => {
  const found = askedEquipment(asked);
  return { equipmentData: found ? [equipmentRecord(found)] : [] };
};

const listHistory: Route = (asked) => {
  const history = askedEquipment(asked)?.history;
  // Only a missing record is refused. An empty history is still an array and is answered as an
  // empty list.
  if (!history) return refuse('This equipment does not exist.');
  return {
    equipmentHistoryData: history.map(({ details, at, by }) => ({
      date: sentTime(at),
      createdBy: by,
      text: details,
    })),
  };
};

/**
 * Days from now until each planned task; the number of entries is also the number of tasks per
 * machine.
 */
const PLANNED = [30, 120, 210];

/**
 * Equipment 7 gets the ids "7-1", "7-2" and "7-3". They depend only on the place in PLANNED, so
 * they stay the same from call to call and can be checked against the fired set. Changing the
 * order of PLANNED would make an issued id hide another task. The start is set to eight in the
 * morning in the server's own time zone.
 */
const listPlanned: Route = (asked) => {
  const equipment = askedEquipment(asked);
  if (!equipment) return { data: [] };
  const { id, name, building, suite, isCritical } = equipment;
  const care = careFor(equipment);
  // Brings plain texts and objects with a text to one shape, dropping other fields of the objects.
  // A care plan without such a list gives an empty one.
  const texts = (all: readonly (string | { text: string })[] = []) =>
    all.map((one) => (typeof one === 'string' ? { text: one } : { text: one.text }));
  return {
    data: PLANNED.map((days, index) => ({
      id: `${id}-${index + 1}`,
      taskName: care.name,
      taskId: 900 + index,
      equipment: name,
      equipmentId: sentId(id),
      buildingId: sentId(building.id),
      buildingName: building.name,
      equipmentLocation: suite?.name ?? '',
      details: care.note,
      assignedTo: asked.user.party.name,
      startDate: sentTime(new Date(Date.now() + days * DAY).setHours(8, 0, 0, 0)),
      frequency: 'Quarterly',
      isCritical,
      steps: texts(care.steps),
      meterReadings: texts(care.readings),
      partsAndTools: texts(care.partsAndTools),
    })).filter((planned) => !asked.data.fired.has(planned.id)),
  };
};

/**
 * The keys are the call names as they are sent, so renaming one breaks that call.
 */
export const EQUIPMENT_READS: Readonly<Record<string, Route>> = {
  GetEquipmentByBuildingId: listOfBuilding,
  GetEquipmentListByAdvancedSearch: search,
  SearchEquipmentByQrCode: findByCode,
  GetEquipmentById: findOne,
  GetEquipmentHistory: listHistory,
  GetUpcomingTasks: listPlanned,
  GetPageLayoutList: listLayouts,
};

/** Some names are odd: `locationId` is the floor's id, and `floorId` is the suite's. */
function equipmentRecord(equipment: Equipment): object {
  // The floor's id is found through the suite's floor name, so without a suite both ids are 0 and
  // both names empty. An empty vendor is sent as 0 as well, which is why that field uses || and
  // not ??. The closed task's id is the last four digits of the equipment's: 12345 gives 2345. The
  // documents key is present only if there is at least one.
  const { id, building, category, suite, details, codes } = equipment;
  return {
    id: String(id),
    externalMapping: equipment.externalMapping ?? 0,
    name: equipment.name,
    categoryId: sentId(category.id),
    categoryName: category.name,
    critical: String(equipment.isCritical),
    isTemplateAssociated: sentFlag(id, false),
    status: equipment.status,
    ...layoutOf(category.id, equipment.fields),
    location: {
      buildingId: building.id,
      building: building.name,
      locationId: building.floors.find((floor) => floor.name === suite?.floor)?.id ?? 0,
      floor: suite?.floor ?? '',
      floorId: suite?.id ?? 0,
      suite: suite?.name ?? '',
      location: equipment.location,
    },
    details: {
      make: details['make'],
      model: details['model'],
      serialNumber: details['serial'],
      assetTag: details['qorseassettag'],
      vendorId: details['vndr'] || 0,
      vendorName: '',
      supplier: details['eqdealer'],
      website: details['eqwebsite'],
      purchasedOn: details['purchased'],
      warranty: details['eqwrnnty'],
      notes: details['eqnotes'],
    },
    measurements: {
      hp: details['eqhp'],
      voltage: details['eqvolts'],
      amperage: details['eqamps'],
      rpm: details['eqrpm'],
    },
    qrCodes: codes.map(({ code, by, at }, index) => ({
      id: index + 1,
      externalKey: code,
      createdBy: by,
      dateCreated: sentTime(at),
    })),
    closedTasks: {
      data: [{ taskId: id % 10_000, taskName: careFor(equipment).name, assignTo: 'Marcus Hale' }],
    },
    upcomingTasks: { data: [] },
    ...(equipment.documents.length > 0 && { documents: equipment.documents.map(documentRecord) }),
  };
}
