/** What has happened in buildings, and who and what was involved. */
import type { Building, HistoryEntry, Named, Matter, Party, Question } from './records.ts';

const HOUR = 60 * 60 * 1000;

interface IncidentType extends Named {
  /** The optional sections that its incidents have. */
  readonly isShowEmergency: boolean;
  readonly isShowPersons: boolean;
  readonly isShowAutosItems: boolean;
}

/** Values by the names under which phones send them. */
type Values = Readonly<Record<string, string>>;

/** A person, an auto or an item. */
export interface Involved {
  readonly id: number;
  /** The placeholder under which a phone added it. */
  readonly externalMapping?: string;
  readonly values: Values;
}

export interface Incident extends Matter {
  readonly type: IncidentType;
  floor: string;
  location: string;
  caseNumber: string;
  supervisor: string;
  reportingOfficer: string;
  policeFile: string;
  isReportedToPolice: boolean;
  isInsuranceNotified: boolean;
  isCritical: boolean;
  readonly occurredAt: number;
  /**
   * Undefined for an incident with no time of reporting; makeIncidents leaves it out for every
   * second one.
   */
  readonly reportedAt: number | undefined;
  narrative: string;
  status: string;
  label: number;
  questions: readonly Question[];
  emergencyServices: Values;
  persons: readonly Involved[];
  autos: readonly Involved[];
  items: readonly Involved[];
}

/**
 * Spread first in an incident type, so that the flags written after it win. Theft turns two of
 * them back on this way.
 */
const NOTHING_BESIDES = { isShowEmergency: false, isShowPersons: false, isShowAutosItems: false };

/**
 * The ids are used by number in CASES, and the form templates pick their incident types by
 * isShowEmergency, so changing that flag also changes which incidents are asked those questions.
 */
export const INCIDENT_TYPES: readonly IncidentType[] = [
  {
    id: 21,
    name: 'Slip, Trip or Fall',
    isShowEmergency: true,
    isShowPersons: true,
    isShowAutosItems: false,
  },
  { id: 22, name: 'Theft', ...NOTHING_BESIDES, isShowPersons: true, isShowAutosItems: true },
  { id: 23, name: 'Water Damage', ...NOTHING_BESIDES },
  {
    id: 24,
    name: 'Vehicle Accident',
    isShowEmergency: true,
    isShowPersons: true,
    isShowAutosItems: true,
  },
];

export const INCIDENT_STATUSES = ['Opened', 'Under Review', 'Closed'].map((id) => ({
  id,
  name: id,
}));
export const INCIDENT_LABELS = [
  { id: 1, name: 'Insurance Claim' },
  { id: 2, name: 'Follow Up' },
];
export const PERSON_TYPES = [
  { id: 1, name: 'Injured Party' },
  { id: 2, name: 'Witness' },
  { id: 3, name: 'Employee' },
];

interface Case {
  readonly type: number;
  readonly floor: string;
  readonly location: string;
  readonly narrative: string;
  readonly isCritical?: true;
  readonly persons?: readonly Values[];
  readonly autos?: readonly Values[];
  readonly items?: readonly Values[];
}

/**
 * The type is the id of one of the PERSON_TYPES, turned into a string because Values holds nothing
 * else. Keys in more come last and would replace the name or type.
 */
const person = (name: string, type: number, more: Values = {}): Values => ({
  FV_P_NAME: name,
  FV_P_TYPE: String(type),
  ...more,
});
const auto = (make: string, model: string, plate: string): Values => ({
  FV_VEHICLE_MAKE: make,
  FV_VEHICLE_TYPE: model,
  FV_VEHICLE_PLATE: plate,
});

/**
 * Each type has to be the id of one of the INCIDENT_TYPES. The lists of persons, autos and items
 * may be left out, and makeIncidents then takes them as empty.
 */
const CASES: readonly Case[] = [
  {
    type: 21,
    floor: '1',
    location: 'Lobby',
    narrative: 'A visitor slipped on the wet floor by the revolving door.',
    persons: [
      person('Helen Marsh', 1, {
        FV_P_GENDER: 'F',
        FV_P_DOB: '04/12/1961',
        FV_P_PHONE: '5035550144',
      }),
      person('Owen Price', 2),
    ],
  },
  {
    type: 24,
    floor: 'P1',
    location: 'Garage, by the ramp',
    narrative: 'Two cars touched on the way out. Nobody was hurt.',
    isCritical: true,
    persons: [person('Grace Lindqvist', 2)],
    autos: [auto('Coastline', 'Wagon', '551 KLM'), auto('Meridian', 'Coupe', '802 PQR')],
  },
  {
    type: 22,
    floor: '4',
    location: 'Suite 420',
    narrative: 'A laptop is missing from the front desk.',
    items: [{ FV_ITEM_NAME: 'Laptop', FV_ITEM_SERIAL: 'LT-20418', FV_ITEM_EST_AMOUNT: '1200' }],
  },
  {
    type: 23,
    floor: '2',
    location: 'Copy room',
    narrative: 'A hose of the coffee machine came off over the weekend.',
  },
];

/** Makes incidents in all buildings in turn. The one with the highest number is the latest. */
export function makeIncidents(
  firstId: number,
  count: number,
  buildings: readonly Building[],
  by: Party,
  now: number,
): Incident[] {
  return Array.from({ length: count }, (_, index) => {
    // What is taken out by name gets a default or is converted below. That leaves floor, location
    // and narrative in words, which go into the incident unchanged; a new field in Case would go
    // along with them.
    const {
      type,
      persons = [],
      autos = [],
      items = [],
      isCritical = false,
      ...words
    } = CASES[index % CASES.length]!;
    const id = firstId + index;
    // The incidents lie seven hours apart, and the last is seven hours old. With a count of 4, the
    // first happened 28 hours ago and the fourth 7, so higher ids are later.
    const occurredAt = now - (count - index) * 7 * HOUR;
    // The kind keeps the ids of persons, autos and items apart: in incident 50 the first person is
    // 5010 and the second auto 5021. That holds for up to ten of each; an eleventh person would
    // get the id of the first auto. The values themselves are shared with CASES and with other
    // incidents made from the same case.
    const involved = (all: readonly Values[], kind: number) =>
      all.map((values, place) => ({ id: id * 100 + kind * 10 + place, values }));
    const history: HistoryEntry[] = [{ details: 'Incident created', at: occurredAt, by: by.name }];
    // Even indexes were reported an hour after they happened, the odd ones have no time of
    // reporting. The type is searched by id, and the assertion holds as long as CASES names only
    // existing types.
    return {
      id,
      code: now,
      building: buildings[index % buildings.length]!,
      contact: by,
      type: INCIDENT_TYPES.find((one) => one.id === type)!,
      ...words,
      caseNumber: '',
      supervisor: '',
      reportingOfficer: by.name,
      policeFile: '',
      isReportedToPolice: false,
      isInsuranceNotified: false,
      isCritical,
      occurredAt,
      reportedAt: index % 2 === 0 ? occurredAt + HOUR : undefined,
      status: 'Opened',
      label: 0,
      questions: [],
      emergencyServices: {},
      persons: involved(persons, 1),
      autos: involved(autos, 2),
      items: involved(items, 3),
      history,
      documents: [],
    };
  });
}
