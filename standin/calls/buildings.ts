/** Buildings as reference data: what changed, one record whole, and its tenants with their people. */
import { groupsOf, hasTelephoneService, templatesOf } from '../data/tenants/broadcasting.ts';
import { mayEnter, type Data } from '../data/data.ts';
import { INCIDENT_TYPES } from '../data/incidents.ts';
import { ISSUE_TYPES } from '../data/workorders/issue-types.ts';
import { LABOR_MARKUPS, MATERIAL_MARKUPS } from '../data/charges.ts';
import { booksJobs } from '../data/workorders/job-costs.ts';
import { formFor } from '../data/workorders/work-order-forms.ts';
import { otherBuildingsOf, rulesOf, tenantFromNextDoor } from '../data/rules.ts';
import type { Building, Party, Suite, Tenant, User } from '../data/records.ts';
import { listCode } from './lists.ts';
import { refuse, type Asked } from './route.ts';
import { sentFlag } from './wire.ts';

/**
 * Answers the read calls about buildings, from bare change codes up to the whole record with its
 * floors, suites, assignees and issue types. A call that names a building goes through
 * askedBuilding, which both finds it and checks access, and the result is either refused or turned
 * into a record. Calls without a building start from buildingsOf, which keeps those the user may
 * enter. Both helpers are exported, so the calls for charges, equipment and impairments follow the
 * same access rule. The record functions only read the stored data and build new objects from it.
 */
export function buildingsOf(data: Data, user: User): Building[] {
  return [...data.buildings.values()].filter((building) => mayEnter(user, building));
}

/**
 * An unknown building and one the user may not enter both give undefined, so a caller can't tell
 * them apart and gives one answer for both. A missing id_site turns into 0 and a text that is no
 * number into NaN; neither raises an error here.
 */
export function askedBuilding({ data, user, parameters }: Asked): Building | undefined {
  const building = data.buildings.get(Number(parameters.get('id_site')));
  return building && mayEnter(user, building) ? building : undefined;
}

/**
 * The hashcode is made by listCode from the same buildings that listBuildings uses when no id_site
 * is sent, so both calls describe the same list. The single codes then show which building
 * differs.
 */
export function listBuildingChanges({ data, user }: Asked): object {
  const buildings = buildingsOf(data, user);
  return {
    hashcode: listCode(buildings),
    data: buildings.map(({ id, code }) => ({ buildingId: id, hashCode: code })),
  };
}

export function listBuildings(asked: Asked): object {
  const { data, user, parameters } = asked;
  const building = askedBuilding(asked);
  // Only a building that was asked for can be refused. Without this check a forbidden id would
  // fall through to the next line and be answered with the whole list.
  if (parameters.has('id_site') && !building) return refuse('You have no access to this building.');
  const buildings = building ? [building] : buildingsOf(data, user);
  return {
    listSize: buildings.length,
    hashcode: listCode(buildings),
    data: buildings.map((one) =>
      parameters.get('ids_only') === '1'
        ? { buildingId: one.id, buildingName: one.name, hashCode: one.code }
        : buildingRecord(one, data),
    ),
  };
}

/**
 * Tenants have no code of their own here: it is the building's code with a T in front, so 12 gives
 * T12. Any change of the building's code therefore counts as a change of its tenants too.
 */
export function tenantChange(asked: Asked): object {
  const building = askedBuilding(asked);
  if (!building) return refuse('You have no access to this building.');
  return { data: [{ buildingId: building.id, hashCode: `T${building.code}` }] };
}

export function listTenants(asked: Asked): object {
  const building = askedBuilding(asked);
  if (!building) return refuse('You have no access to this building.');
  return {
    data: [
      {
        buildingId: building.id,
        tenants: building.tenants.map((one) => tenantRecord(one, building)),
      },
    ],
  };
}

/**
 * The order of contacts matters, since the flag for access to all affiliates is set from being
 * first in the list. Each affiliate repeats the tenant's own id as companyId and differs only in
 * the building.
 */
function tenantRecord(tenant: Tenant, building: Building): object {
  const { id, name, suites, contacts } = tenant;
  return {
    id,
    name,
    suites: suites.map(suiteRecord),
    contacts: contacts.map((contact, index) => ({
      id: contact.id,
      name: contact.name,
      floor: contact.suite.floor,
      hasAccessToAllAffiliates: sentFlag(contact.id, index === 0),
    })),
    affiliates: otherBuildingsOf(tenant, building).map((buildingId) => ({
      companyId: id,
      buildingId,
    })),
    isAllEmployeesSubmitter: false,
  };
}

/** Outside the tree of floors a suite carries its floor in its name. */
function suiteRecord(suite: Suite): object {
  // The spread has to come first, so that the new name replaces the suite's own: suite 210 on
  // floor 2 becomes "2,210". A floor of undefined drops out when the record is written as JSON.
  return { ...suite, floor: undefined, name: `${suite.floor},${suite.name}` };
}

/**
 * Two separate facts steer this record. Being a company decides between fax and SMS, while having
 * a vendor decides the type and whether the party takes inspections. A party without isCompany
 * counts as a person.
 */
function assigneeRecord({ id, name, vendor, isCompany = false }: Party): object {
  return {
    id,
    name,
    isMessageable: sentFlag(id, true),
    canEmail: true,
    canSMS: !isCompany,
    canFax: isCompany,
    isCompany,
    inspectionsAssignee: vendor === undefined,
    type: vendor === undefined ? 'employee' : 'vendor',
  };
}

/**
 * The building's settings are spread last, so a setting with the same name as a field above it
 * wins. Account codes come from the category: categoryId 3 gives 6000 + 30, sent as "6030". The
 * form of an issue type is added only if formFor finds one; otherwise the key is absent.
 */
function buildingRecord(building: Building, { assignees, buildings, doorLabels }: Data): object {
  // Suites point to their floor by its name, not its id. A suite whose floor matches no name is
  // missing from allFloors but still stands in defaultSuites, which takes the suites unfiltered.
  const { id, name, address, floors, suites } = building;
  // Each label is filed under the most exact place it has: the room, else the suite, else the
  // floor. One map serves all three levels, so the ids of floors, suites and rooms in it must not
  // overlap. If two labels share a place, the later one in the list wins.
  const labels = new Map(
    doorLabels.map(({ code, floorId, suiteId, roomId }) => [roomId ?? suiteId ?? floorId, code]),
  );
  // Adds the label's code to a floor, suite or room and keeps the other fields. A place without a
  // label gets an empty text rather than no field.
  const withLabel = <T extends { id: number }>(node: T) => ({
    ...node,
    qr: labels.get(node.id) ?? '',
  });
  // Decides both the time tracking flag and whether the two hour fields are sent at all: building
  // 8 has them, building 9 lacks both keys.
  const hasTimer = id % 4 === 0;
  const rules = rulesOf(building);
  // Without a guest, multiUnitTenants is an empty list. With one, the building numbered one lower
  // is named as its home, so that building has to exist in the map whenever a guest is returned.
  const guest = tenantFromNextDoor(building, buildings);
  return {
    buildingId: id,
    buildingName: name,
    buildingAddress: address,
    buildingHours: {
      buildingHoursEnabled: sentFlag(id, id % 3 === 0),
      startTime: '07:00',
      endTime: '18:00',
    },
    propertyId: `P${id}`,
    allFloors: floors.map((floor) => ({
      ...withLabel(floor),
      suites: suites
        .filter((suite) => suite.floor === floor.name)
        .map((suite) => ({
          ...withLabel(suite),
          floor: undefined,
          inOfficeLocations: suite.inOfficeLocations.map(withLabel),
        })),
    })),
    defaultSuites: suites.map(suiteRecord),
    showSuites: sentFlag(id, rules.showSuites),
    referToSuiteAs: 'Suite',
    showSelfReportedWO: rules.showSelfReportedWO,
    isStrictLocation: sentFlag(id, rules.isStrictLocation),
    assignees: [{ id: 0, name: '-- Unassigned --' }, ...assignees.map(assigneeRecord)],
    multiUnitTenants: guest
      ? [{ id: guest.id, name: guest.name, bldgId: id - 1, bldgName: buildings.get(id - 1)!.name }]
      : [],
    issueTypes: ISSUE_TYPES.map((type) => ({
      id: type.id,
      name: type.name,
      category: type.category,
      categoryId: type.categoryId,
      showCategory: true,
      ...(formFor(type.name) && { formContent: formFor(type.name) }),
      accountCode: `${6000 + type.categoryId * 10}`,
      // Whoever gets a key signs for it.
      mobileAllowSignature: type.name === 'Keys and Access Cards',
      mobileRequireSignature: type.name === 'Keys and Access Cards',
      quickReply: type.category !== 'Life Safety',
    })),
    incidentTypes: INCIDENT_TYPES,
    flags: FLAGS,
    laborRates: building.laborRates,
    defaultLaborRate: 31,
    laborMarkups: LABOR_MARKUPS,
    materials: building.materials,
    materialsMarkup: MATERIAL_MARKUPS,
    showBillableFlag: true,
    billableFlagDefault: id % 3 !== 0,
    isBillableNoteNone: false,
    isSplitBillingEnabled: false,
    keepInternal: { supported: true, default: id % 3 === 0 },
    isCommentRequired: id % 2 === 0,
    getPromptForOptionDisp: id % 5 === 0 ? 'Comment' : 'Work Summary',
    hasWOMobileClose: true,
    hasPMMobileComplete: true,
    jobCosting: booksJobs(building),
    allowMaterialCreate: id % 2 === 0,
    noMobileAutoAssign: rules.noMobileAutoAssign,
    hasInspectionsModule: sentFlag(id, true),
    hasImpairmentModule: sentFlag(id, true),
    hasMobileTimeTracking: sentFlag(id, hasTimer),
    ...(hasTimer ? { mobileTimeTrackingMinHrs: 0.25, mobileTimeTrackingIncrHrs: 0.25 } : {}),
    broadcastMessaging: { groups: groupsOf(building), templates: templatesOf(building) },
    hasSendWordNow: sentFlag(id, hasTelephoneService(building)),
    ...building.settings,
  };
}

/**
 * Each building record carries this same list. It stands below buildingRecord, which works because
 * the function reads it only when called; a call while the module is still loading would throw.
 */
export const FLAGS = [
  { id: 1, name: 'Follow Up' },
  { id: 2, name: 'Parts Ordered' },
  { id: 3, name: 'Warranty Claim' },
  { id: 4, name: 'Quote Requested' },
];
