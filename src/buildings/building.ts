/**
 * A building, decoded from what the server sends: its places, its people and its rules. In lists that the
 * user chooses from, the first row stands for no choice.
 */
import { decimal, flag, id, isList, list, named, record, text } from '../core/text/decode.ts';

export type Building = ReturnType<typeof decodeBuilding>;
export type Floor = Building['allFloors'][number];
export type Suite = ReturnType<typeof suite>;
export type Assignee = ReturnType<typeof assignee>;
export type IssueType = ReturnType<typeof issueType>;
export type Markup = ReturnType<typeof markup>;
export type Material = ReturnType<typeof material>;

export function decodeBuilding(value: unknown) {
  const fields = record(value);
  const is = (name: string) => flag(fields[name]);
  const tracksTime = is('hasMobileTimeTracking');
  const keepInternal = record(fields['keepInternal']);
  return {
    buildingId: id(fields['buildingId']),
    buildingName: text(fields['buildingName']),
    buildingAddress: address(fields['buildingAddress']),
    buildingHours: hours(fields['buildingHours']),
    /** The property's code for job costing. */
    propertyId: id(fields['propertyId']),

    allFloors: list(fields['allFloors'], (floor) => ({
      ...named(floor),
      suites: list(record(floor)['suites'], suite),
    })),
    /** Suites that belong to no tenant. */
    defaultSuites: list(fields['defaultSuites'], suite),
    /** Whether suites are chosen from lists; if not, the floor is typed. */
    showSuites: is('showSuites'),
    referToSuiteAs: text(fields['referToSuiteAs']) || 'Suite',
    showSelfReportedWO: is('showSelfReportedWO'),
    /** Whether a location must be one of the building's; if not, it is free text. */
    isStrictLocation: is('isStrictLocation'),

    assignees: list(fields['assignees'], assignee),
    /** Tenants who are in other buildings too. */
    multiUnitTenants: list(fields['multiUnitTenants'], (tenant) => ({
      ...named(tenant),
      bldgId: id(record(tenant)['bldgId']),
      bldgName: text(record(tenant)['bldgName']),
    })),

    issueTypes: list(fields['issueTypes'], issueType),
    incidentTypes: choices(fields['incidentTypes'], '-- Select --', incidentType),
    flags: choices(fields['flags'], '-- No Flag --', named),
    laborRates: choices(fields['laborRates'], '-- Select Labor Rate --', rate),
    defaultLaborRate: id(fields['defaultLaborRate']),
    laborMarkups: choices(fields['laborMarkups'], '-- Select Markup --', markup),
    materials: list(fields['materials'], material),
    /** The materials that were created on this phone; `materials` has them, too. */
    addedMaterials: list(fields['addedMaterials'], material),
    materialsMarkup: choices(fields['materialsMarkup'], '-- Select Markup --', markup),

    /** Whether the user decides if work is billed; if not, `billable` does. */
    showBillableFlag: flag(fields['showBillableFlag'], true),
    /** Whether work is billed if the user doesn't decide it, as the server sends it; '' if it doesn't say. */
    billable: word(fields['billable']),
    billableFlagDefault: flag(fields['billableFlagDefault'], true),
    isBillableNoteNone: is('isBillableNoteNone'),
    isSplitBillingEnabled: is('isSplitBillingEnabled'),
    /** Whether comments can be hidden from the tenant, and whether they are by default. */
    keepInternal: {
      supported: flag(keepInternal['supported']),
      default: flag(keepInternal['default']),
    },
    isCommentRequired: is('isCommentRequired'),
    /** "Comment" in organizations that call the summary of closed work so. */
    getPromptForOptionDisp: text(fields['getPromptForOptionDisp']),
    hasWOMobileClose: is('hasWOMobileClose'),
    /** Whether PM tasks are completed instead of closed. */
    hasPMMobileComplete: is('hasPMMobileComplete'),
    jobCosting: is('jobCosting'),
    allowMaterialCreate: is('allowMaterialCreate'),
    /** Whether new work orders stay unassigned if the user may not assign them. */
    noMobileAutoAssign: is('noMobileAutoAssign'),

    hasInspectionsModule: is('hasInspectionsModule'),
    hasImpairmentModule: is('hasImpairmentModule'),
    hasMobileTimeTracking: tracksTime,
    /** In hours. */
    mobileTimeTrackingMinHrs: tracksTime ? decimal(fields['mobileTimeTrackingMinHrs']) : 0,
    mobileTimeTrackingIncrHrs: tracksTime ? decimal(fields['mobileTimeTrackingIncrHrs']) : 0,
  } as const;
}

function address(value: unknown) {
  const fields = record(value);
  return {
    street: text(fields['street']),
    city: text(fields['city']),
    state: text(fields['state']),
    zip: text(fields['zip']),
  };
}

function hours(value: unknown) {
  const fields = record(value);
  return {
    buildingHoursEnabled: flag(fields['buildingHoursEnabled']),
    startTime: text(fields['startTime']),
    endTime: text(fields['endTime']),
  };
}

const word = (value: unknown) => (typeof value === 'boolean' ? value : text(value));

export function suite(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    /** The heading under which it is offered. */
    category: text(fields['category']),
    categoryId: id(fields['categoryId']),
    inOfficeLocations: list(fields['inOfficeLocations'], named),
  };
}

function assignee(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    /** Their party; '0' for nobody, which the server may leave out. */
    id: id(fields['id']) || '0',
    isMessageable: flag(fields['isMessageable']),
    canEmail: flag(fields['canEmail']),
    canFax: flag(fields['canFax']),
    canSMS: flag(fields['canSMS']),
    isCompany: flag(fields['isCompany']),
    /** Whether inspections can be assigned to them. */
    inspectionsAssignee: flag(fields['inspectionsAssignee']),
    /** "vendor" for a vendor. */
    type: text(fields['type']),
  };
}

function issueType(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    category: text(fields['category']),
    categoryId: id(fields['categoryId']),
    showCategory: flag(fields['showCategory']),
    accountCode: text(fields['accountCode']),
    /** The form that a new work order of this type gets. */
    formContent: record(fields['formContent']),
    mobileAllowSignature: flag(fields['mobileAllowSignature']),
    mobileRequireSignature: flag(fields['mobileRequireSignature']),
    quickReply: flag(fields['quickReply']),
  };
}

/** A type of incident, and which sections its incidents have. */
function incidentType(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    isShowEmergency: flag(fields['isShowEmergency']),
    isShowPersons: flag(fields['isShowPersons']),
    isShowAutosItems: flag(fields['isShowAutosItems']),
  };
}

export function markup(value: unknown) {
  /** For a tenant's own terms, the id of the standard ones that they replace. */
  return { ...named(value), defaultId: id(record(value)['defaultId']) };
}

export function rate(value: unknown) {
  const fields = record(value);
  return {
    ...markup(value),
    cost: decimal(fields['cost']),
    /** The id of the default markup, '0' for none. */
    defaultMarkup: id(fields['defaultMarkup']) || '0',
  };
}

export function material(value: unknown) {
  const fields = record(value);
  return {
    ...rate(value),
    categoryId: id(fields['categoryId']),
    categoryName: text(fields['categoryName']),
  };
}

/** The rows with the one for no choice before them. Empty if the server hasn't sent the list. */
function choices<T>(value: unknown, none: string, decode: (row: unknown) => T): T[] {
  const rows = list(value, decode);
  return isList(value) ? [decode({ id: 0, name: none }), ...rows] : rows;
}
