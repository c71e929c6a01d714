/** What a log-in tells the client: who the user is, what is allowed, and the organization's own rules. */
import type { Data } from '../data/data.ts';
import { MATERIAL_CATEGORIES } from '../data/charges.ts';
import { EQUIPMENT_CATEGORIES, EQUIPMENT_STATUSES } from '../data/equipment/equipment.ts';
import { JOB_COST_LISTS } from '../data/workorders/job-costs.ts';
import { IMPAIRMENT_STATUSES } from '../data/impairments.ts';
import { INCIDENT_LABELS, INCIDENT_STATUSES, PERSON_TYPES } from '../data/incidents.ts';
import { ORGANIZATION } from '../data/names.ts';
import { DEFAULT_TIME_TYPES, OTHER_TIME_TYPES, START_DAY } from '../data/time-cards.ts';
import type { User } from '../data/records.ts';
import type { Asked } from './route.ts';

/**
 * Spreads the user's rights last, so a right with the same key as a field above replaces that
 * field. The upgrade fields appear only while `upgrade` is set, and the sync fields only for a
 * user with `onDemand`.
 */
export function loginReply({ upgrade, timeCardMonths }: Data, user: User): object {
  // Decides most of what differs between users. The flags mix booleans, strings and numbers: for a
  // vendor `showPM` is false, `showInspections` is the string 'false' and `userCanSubmitTimeCards`
  // is 0. The string 'false' counts as true in a plain JavaScript test, so changing the form of a
  // flag can change what a reader makes of it.
  const isVendor = user.party.vendor !== undefined;
  return {
    userId: user.id,
    partyId: user.party.id,
    name: user.party.name,
    photoUrl: `/zadader/servlet/portraits/${user.party.id}.svg`,
    pmoId: 9001,
    pmoName: ORGANIZATION,

    isShowAcknowledge: true,
    isShowArrival: true,
    isShowComplete: isVendor,
    onCloseRequireTimeWO: true,
    onCloseRequireTimePM: true,
    onCloseRequireReadingsPM: 'true',
    canAssign: user.canAssign,
    workOrderEdit: String(!isVendor),
    showFlags: true,
    vendorEmployee: isVendor ? 'true' : false,
    superVendor: false,
    vendorWOCreate: 'true',
    materialCategories: MATERIAL_CATEGORIES,
    ...JOB_COST_LISTS,
    equipmentCategoryTypes: EQUIPMENT_CATEGORIES,
    equipmentStatusTypes: EQUIPMENT_STATUSES,
    isEquipmentAddAllowed: !isVendor,
    isEquipmentDeleteAllowed: !isVendor,
    canAssignQRcodesToSpaces: String(!isVendor),
    quickReplyList: QUICK_REPLIES.map((value) => ({ value })),

    showWO: true,
    showPM: !isVendor,
    showIncidents: !isVendor,
    canEditIncidentNarrative: 'true',
    personIncidentTypes: PERSON_TYPES,
    statuses: INCIDENT_STATUSES,
    labels: INCIDENT_LABELS,
    showInspections: String(!isVendor),
    showTenantComm: !isVendor,
    showImpairment: !isVendor,
    impairmentStatuses: IMPAIRMENT_STATUSES.map((id) => ({ id, name: id })),
    configsImpairment: { duration: 8, restoration: 15, overdue: 5, frequency: 1 },
    userCanSubmitTimeCards: isVendor ? 0 : 1,
    lookInPastLimit: timeCardMonths,
    defaultTimeTypes: DEFAULT_TIME_TYPES,
    otherTimeTypes: OTHER_TIME_TYPES,
    numDaysInWeek: 7,
    startDay: START_DAY,
    trackedTimeGranurality: '15',
    createInspections: !isVendor,

    referToTenantAs: 'Tenant',
    referToTenantAsPlural: 'Tenants',
    referToFloorAs: 'Floor',
    referToFloorAsPlural: 'Floors',
    referToBuildingAs: 'Building',
    referToBuildingAsPlural: 'Buildings',

    ...(user.onDemand ? { manualSyncEnabled: true, intervalAutoSync: '1' } : {}),
    hasGeolocationAgreement: user.hasGeolocationAgreement,
    ...(upgrade && {
      upgradeAvailable: 'true',
      upgradeMsg: upgrade.message,
      upgradeLink: upgrade.link,
    }),
    ...user.rights,
  };
}

/**
 * Declared below its use, which works because `loginReply` reads it when called, after the module
 * has loaded. A call while the module is still loading would throw.
 */
const QUICK_REPLIES = [
  'On my way.',
  'Work is under way.',
  'Parts have been ordered.',
  'No access to the suite, please call me.',
  'All done, please let us know if it comes back.',
];

/**
 * Writes to the user record itself, so the next `loginReply` for this user reports the agreement
 * as given. Sending it twice changes nothing more.
 */
export function acceptAgreement({ user }: Asked): object {
  user.hasGeolocationAgreement = true;
  return {};
}
