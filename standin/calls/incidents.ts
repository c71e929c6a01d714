/**
 * Incidents: those of the buildings that are asked about, or one by itself, and what phones report and
 * change.
 */
import { mayEnter, nextCode, type Data } from '../data/data.ts';
import { INCIDENT_LABELS, INCIDENT_STATUSES, INCIDENT_TYPES } from '../data/incidents.ts';
import type { Incident, Involved } from '../data/incidents.ts';
import type { User } from '../data/records.ts';
import { takeAnswers } from './answers.ts';
import { askedBuilding } from './buildings.ts';
import { documentRecord } from './documents.ts';
import { mappingsIn, refuse, type Asked, type Route } from './route.ts';
import { change, changeReply, MATTER_ACTIONS, type Action } from './task-changes.ts';
import { entryRecord, sentFlag, sentId, sentTime } from './wire.ts';

/** The newest first. */
export function incidentsOf({ incidents }: Data, user: User): Incident[] {
  return [...incidents.values()].filter(({ building }) => mayEnter(user, building)).toReversed();
}

export const listIncidents: Route = (asked) => {
  const { data, user, parameters } = asked;
  const all = incidentsOf(data, user);
  const sites = parameters.get('siteIds')?.split(',').map(Number);
  const one = sites ? undefined : askedIncident(asked);
  const found = sites
    ? all.filter(({ building }) => sites.includes(building.id))
    : all.filter((incident) => incident === one);
  return { data: found.map(incidentRecord), timestamp: data.latestCode };
};

function incidentRecord(incident: Incident): object {
  const { id, type, building, contact } = incident;
  const { isShowEmergency, isShowPersons, isShowAutosItems } = type;
  const { floor, location, caseNumber, supervisor, reportingOfficer, policeFile } = incident;
  return {
    serviceRequestId: sentId(id),
    externalMapping: incident.externalMapping ?? 0,
    buildingId: sentId(building.id),
    buildingName: building.name,
    incidentType: type.name,
    floor,
    location,
    caseNumber,
    supervisor,
    reportingOfficer,
    policeFile,
    reportedToPolice: String(incident.isReportedToPolice),
    insuranceCarrierNotified: String(incident.isInsuranceNotified),
    ...(incident.isCritical && { alert: sentFlag(id, true) }),
    dateOccurred: sentTime(incident.occurredAt),
    dateReported: sentTime(incident.reportedAt),
    narrative: incident.narrative,
    status: incident.status,
    statuses: INCIDENT_STATUSES,
    label: sentId(incident.label),
    labels: INCIDENT_LABELS,
    contactType: 'Submitter',
    contact: contact.name,
    contactId: sentId(contact.id),
    isContactMessageable: sentFlag(id, true),
    questions: incident.questions,
    history: incident.history.map(entryRecord),
    documents: incident.documents.map(documentRecord),
    ...(isShowEmergency && {
      emergencyServices: Object.fromEntries(
        SERVICES.map((name) => [`emrg${name}`, incident.emergencyServices[name] ?? '']),
      ),
    }),
    ...(isShowPersons && { persons: incident.persons.map(involvedRecord('person_id')) }),
    ...(isShowAutosItems && {
      autos: incident.autos.map(involvedRecord('ipiid')),
      items: incident.items.map(involvedRecord('ipiid')),
    }),
  };
}

const SERVICES = [
  'Police',
  'Fire',
  'Ambulance',
  'Other',
  'Time',
  'Person',
  'Arrival',
  'Departure',
] as const;

const involvedRecord =
  (idName: string) =>
  ({ id, values }: Involved) => ({ [idName]: sentId(id), ...values });

function askedIncident({ data, parameters }: Asked): Incident | undefined {
  const mapping = mappingsIn(parameters).find(({ name }) => name === 'sr');
  return mapping
    ? findByMapping(data, mapping.externalMapping)
    : data.incidents.get(Number(parameters.get('sr')));
}

const findByMapping = ({ incidents }: Data, mapping: string) =>
  [...incidents.values()].find(({ externalMapping }) => externalMapping === mapping);

export const createIncident: Route = (asked) => {
  const { data, user, parameters, at } = asked;
  const externalMapping = parameters.get('sr_externalMapping') ?? '';
  const made = findByMapping(data, externalMapping);
  if (made) return changeReply(made);
  const building = askedBuilding(asked);
  const type = INCIDENT_TYPES.find(({ id }) => id === Number(parameters.get('id_issue')));
  if (!building || !type) return refuse('A building and a type are needed.');
  const occurredAt = Date.parse(parameters.get('FV_DATE_OCCURRED') ?? '') || at;
  const incident: Incident = {
    id: ++data.lastId,
    externalMapping,
    code: nextCode(data),
    building,
    contact: user.party,
    type,
    ...caseIn(parameters),
    occurredAt,
    reportedAt: occurredAt,
    narrative: parameters.get('prm_details') ?? '',
    status: 'Opened',
    label: 0,
    questions: [],
    emergencyServices: {},
    persons: [],
    autos: [],
    items: [],
    history: [{ details: 'Incident created', at, by: user.party.name }],
    documents: [],
  };
  if (parameters.get('templateJSON')) takeAnswers(incident, parameters);
  data.incidents.set(incident.id, incident);
  return changeReply(incident);
};

/** A box that isn't ticked isn't sent. */
function caseIn(parameters: URLSearchParams) {
  const text = (name: string) => parameters.get(name) ?? '';
  return {
    floor: text('qormlf'),
    location: text('qormlt'),
    caseNumber: text('FV_CASE_NUMBER'),
    supervisor: text('FV_SUPERVISOR'),
    reportingOfficer: text('FV_OFFICER'),
    policeFile: text('FV_POLICE_FILE'),
    isReportedToPolice: parameters.has('FV_POLICE'),
    isInsuranceNotified: parameters.has('FV_INSURANCE_CARRIER'),
    isCritical: parameters.has('prm_alert'),
  };
}

type List = 'persons' | 'autos' | 'items';

interface Kind {
  readonly list: List;
  readonly idName: string;
  /** The beginning of the names of all its parameters. */
  readonly prefix: string;
  /** What the history calls it. */
  readonly word: string;
}

const INVOLVED = {
  person: { list: 'persons', idName: 'person_id', prefix: 'FV_P_', word: 'party' },
  auto: { list: 'autos', idName: 'ipiid', prefix: 'FV_VEHICLE_', word: 'auto' },
  item: { list: 'items', idName: 'ipiid', prefix: 'FV_ITEM_', word: 'item' },
} as const satisfies Record<string, Kind>;

/** Finds an entry by the id in this parameter, or by the placeholder that is mapped to it. */
function namedBy(name: string, parameters: URLSearchParams) {
  const mapping = mappingsIn(parameters).find((one) => one.name === name)?.externalMapping;
  return ({ id, externalMapping }: Involved) =>
    mapping ? externalMapping === mapping : id === Number(parameters.get(name));
}

function saveInvolved(
  incident: Incident,
  { data, parameters }: Asked,
  { list, idName, prefix, word }: Kind,
): string | undefined {
  const values = Object.fromEntries([...parameters].filter(([name]) => name.startsWith(prefix)));
  const [name = ''] = Object.values(values);
  if (parameters.has('extMappings')) {
    const externalMapping = mappingsIn(parameters).at(-1)!.externalMapping;
    incident[list] = [...incident[list], { id: ++data.lastId, externalMapping, values }];
    return `Added ${word}: ${name}`;
  }
  const isIt = namedBy(idName, parameters);
  if (!incident[list].some(isIt)) return undefined;
  incident[list] = incident[list].map((one) => (isIt(one) ? { ...one, values } : one));
  return `Saved changes to ${word}: ${name}`;
}

function removeInvolved(
  incident: Incident,
  { parameters }: Asked,
  lists: readonly List[],
  idName: string,
): string | undefined {
  const isIt = namedBy(idName, parameters);
  const list = lists.find((one) => incident[one].some(isIt));
  if (!list) return undefined;
  incident[list] = incident[list].filter((one) => !isIt(one));
  return `Deleted 1 of the ${list}`;
}

const ACTIONS = new Map(
  Object.entries<Action<Incident>>({
    ...MATTER_ACTIONS,
    doSaveIncident(incident, { parameters }) {
      const added = parameters.get('prm_details');
      Object.assign(incident, caseIn(parameters), {
        status: parameters.get('qorsrstatus'),
        label: Number(parameters.get('srlbl')),
        narrative: [incident.narrative, added].filter(Boolean).join('\n'),
      });
      takeAnswers(incident, parameters);
      return `Saved changes${added ? `<br />Narrative added: ${added}` : ''}`;
    },
    updateEmergencyServices(incident, { parameters }) {
      incident.emergencyServices = Object.fromEntries(
        SERVICES.map((name) => [name, parameters.get(`FV_EMGSVC_${name.toUpperCase()}`) ?? '']),
      );
      return 'Saved changes to emergency services';
    },
    updatePersons: (incident, asked) => saveInvolved(incident, asked, INVOLVED.person),
    deletePersons: (incident, asked) =>
      removeInvolved(incident, asked, ['persons'], 'dperson_id[]'),
    updateAutoItems: (incident, asked) =>
      saveInvolved(
        incident,
        asked,
        asked.parameters.get('ipityp') === 'auto' ? INVOLVED.auto : INVOLVED.item,
      ),
    deleteAutoItem: (incident, asked) =>
      removeInvolved(incident, asked, ['autos', 'items'], 'dipiid[]'),
  }),
);

export const changeIncident: Route = (asked) => change(askedIncident(asked), ACTIONS, asked);
