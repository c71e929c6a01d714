/** The session: all that the server says about a user at log-in, decoded once into types. */
import {
  decimal,
  flag,
  id,
  integer,
  list,
  named,
  record,
  text,
  type Fields,
  type Named,
} from '../text/decode.ts';
import { readEndpoint, type Endpoint } from './endpoint.ts';
import type { SyncMode } from '../modes.ts';

/** The id in the place of a user's while nobody has logged in. */
export const NOBODY = '0';

export interface TimeType extends Named {
  readonly code: string;
  readonly isActive: boolean;
  readonly requireComment: boolean;
}

export interface Session extends Endpoint {
  /**
   * Where the user's stored data belongs: the server where they first logged in here. If their organization
   * moves, only `endpoint` changes.
   */
  readonly home: string;
  /** The user, `NOBODY` while nobody has logged in. Per-user store keys end in it. */
  readonly id: string;
  /** The user's party, which requests know them by. */
  readonly lprty: string;
  /** The name to show. */
  readonly username: string;
  readonly photoUrl: string;
  /** The organization. */
  readonly pmoId: string;
  readonly pmoName: string;
  /** The token that authorizes requests. It is stored in the vault, apart from the rest. */
  readonly QTOK: string;

  readonly vendorEmployee: boolean;
  readonly superVendor: boolean;
  readonly vendorWOCreate: boolean;

  readonly showWO: boolean;
  readonly showPM: boolean;
  readonly showIncidents: boolean;
  readonly showInspections: boolean;
  readonly showImpairments: boolean;
  /** The tenant center and the communication with tenants. */
  readonly showTenantComm: boolean;
  readonly showTimeCards: boolean;

  /** The server's choice, or the user's own once they have made one. */
  readonly syncMode: SyncMode;
  /** In minutes; 0 when lists are fetched whenever they are opened and the server isn't polled. */
  readonly pollingInterval: number;

  readonly mustAcknowledge: boolean;
  readonly mustArrive: boolean;
  readonly canAssign: boolean;
  readonly showFlags: boolean;
  readonly isShowComplete: boolean;
  readonly workOrderEdit: boolean;
  readonly isMobileSplitBillingEnabled: boolean;
  readonly hasGeolocationAgreement: boolean;
  readonly quickReplyList: readonly string[];
  readonly materialCategories: readonly Named[];

  readonly onCloseRequireTimeWO: boolean;
  readonly onCloseRequireTimePM: boolean;
  readonly onCloseRequireStepsPM: boolean;
  readonly onCloseRequireReadingsPM: boolean;

  readonly jobCosting: boolean;
  readonly costTypes: readonly Named[];
  readonly jobStatus: readonly Named[];
  /** The id of a row of `jobStatus`. */
  readonly defaultJobStatus: string;
  readonly jobcostPropertyIds: readonly Named[];
  readonly jobcostAccountNums: readonly Named[];
  readonly jobcostJobNums: readonly Named[];
  readonly jobcostCostCodes: readonly Named[];

  readonly timeCardsPastMonthRange: number;
  readonly timeCardsFutureMonthRange: number;
  readonly defaultTimeTypes: readonly TimeType[];
  readonly otherTimeTypes: readonly TimeType[];
  readonly numDaysInWeek: number;
  /** 0 is Sunday. */
  readonly startDay: number;
  /** The step of the time pickers, in minutes. */
  readonly trackedTimeGranurality: number;

  readonly createInspections: boolean;

  readonly canEditIncidentNarrative: boolean;
  readonly personIncidentTypes: readonly Named[];
  readonly labels: readonly Named[];
  readonly statuses: readonly Named[];

  readonly impairmentStatuses: readonly Named[];
  readonly configsImpairment: {
    /** In hours. */
    readonly duration: number;
    readonly restoration: number;
    readonly overdue: number;
    readonly frequency: number;
  };

  readonly equipmentStatusTypes: readonly Named[];
  readonly equipmentCategoryTypes: readonly Named[];
  readonly isEquipmentAddAllowed: boolean;
  readonly isEquipmentDeleteAllowed: boolean;
  readonly canAssignQRcodesToSpaces: boolean;

  /** The customer's own words. */
  readonly referToTenantAs: string;
  readonly referToFloorAs: string;
  readonly referToBuildingAs: string;
  readonly referToTenantAsPlural: string;
  readonly referToFloorAsPlural: string;
  readonly referToBuildingAsPlural: string;

  readonly upgradeAvailable: boolean;
  readonly upgradeMsg: string;
  readonly upgradeLink: string;
  readonly privacyPolicyLink: string;

  readonly sendAnalytics: boolean;
  /** What the analytics agent is told; empty unless the organization allows it. */
  readonly analytics: { readonly visitor: Fields; readonly account: Fields };
}

/** `asked` is the server that has replied. It stays the user's server unless the reply names another. */
export function decodeSession(
  loginReply: unknown,
  asked: Endpoint,
  privacyPolicy: string,
): Session {
  const reply = record(loginReply);
  const protocol = text(reply.protocol) || asked.protocol;
  const analytics = flag(reply.sendAnalytics) ? record(reply.analytics) : {};
  const impairment = record(reply.configsImpairment);
  const host = text(reply.endpoint);
  // With another protocol in front, a whole address would be read as a host named "https".
  const server = readEndpoint(host.includes('://') ? host : `${protocol}://${host}`) ?? asked;
  return {
    ...server,
    home: server.endpoint,
    id: id(reply.userId) || NOBODY,
    lprty: id(reply.partyId) || NOBODY,
    username: text(reply.name),
    photoUrl: text(reply.photoUrl),
    pmoId: id(reply.pmoId),
    pmoName: text(reply.pmoName),
    QTOK: text(reply.QTOK),

    vendorEmployee: flag(reply.vendorEmployee),
    superVendor: flag(reply.superVendor),
    vendorWOCreate: flag(reply.vendorWOCreate),

    showWO: flag(reply.showWO),
    showPM: flag(reply.showPM),
    showIncidents: flag(reply.showIncidents),
    showInspections: flag(reply.showInspections),
    showImpairments: flag(reply.showImpairment),
    showTenantComm: flag(reply.showTenantComm),
    showTimeCards: flag(reply.userCanSubmitTimeCards),

    syncMode: flag(reply.manualSyncEnabled) ? 'ON-DEMAND' : 'AUTO',
    pollingInterval: integer(reply.intervalAutoSync),

    mustAcknowledge: flag(reply.isShowAcknowledge),
    mustArrive: flag(reply.isShowArrival),
    canAssign: flag(reply.canAssign),
    showFlags: flag(reply.showFlags),
    isShowComplete: flag(reply.isShowComplete),
    workOrderEdit: flag(reply.workOrderEdit),
    isMobileSplitBillingEnabled: flag(reply.isMobileSplitBillingEnabled),
    hasGeolocationAgreement: flag(reply.hasGeolocationAgreement),
    quickReplyList: list(reply.quickReplyList, (row) => text(record(row).value)),
    materialCategories: list(reply.materialCategories, named),

    onCloseRequireTimeWO: flag(reply.onCloseRequireTimeWO),
    onCloseRequireTimePM: flag(reply.onCloseRequireTimePM),
    onCloseRequireStepsPM: flag(reply.onCloseRequireStepsPM),
    onCloseRequireReadingsPM: flag(reply.onCloseRequireReadingsPM),

    jobCosting: flag(reply.jobCosting),
    costTypes: list(reply.costTypes, named),
    jobStatus: list(reply.jobStatus, named),
    defaultJobStatus: id(reply.defaultJobStatus),
    jobcostPropertyIds: list(reply.jobcostPropertyIds, named),
    jobcostAccountNums: list(reply.jobcostAccountNums, named),
    jobcostJobNums: list(reply.jobcostJobNums, named),
    jobcostCostCodes: list(reply.jobcostCostCodes, named),

    timeCardsPastMonthRange: integer(reply.lookInPastLimit) || 1,
    timeCardsFutureMonthRange: integer(reply.lookInFutureLimit) || 1,
    defaultTimeTypes: list(reply.defaultTimeTypes, timeType),
    otherTimeTypes: list(reply.otherTimeTypes, timeType),
    numDaysInWeek: integer(reply.numDaysInWeek) || 5,
    startDay: integer(reply.startDay),
    trackedTimeGranurality: integer(reply.trackedTimeGranurality) || 1,

    createInspections: flag(reply.createInspections),

    canEditIncidentNarrative: flag(reply.canEditIncidentNarrative),
    personIncidentTypes: list(reply.personIncidentTypes, named),
    labels: list(reply.labels, named),
    statuses: list(reply.statuses, named),

    impairmentStatuses: list(reply.impairmentStatuses, named),
    configsImpairment: {
      duration: decimal(impairment.duration, 8),
      restoration: decimal(impairment.restoration, 15),
      overdue: decimal(impairment.overdue, 5),
      frequency: decimal(impairment.frequency, 1),
    },

    equipmentStatusTypes: list(reply.equipmentStatusTypes, named),
    equipmentCategoryTypes: list(reply.equipmentCategoryTypes, named),
    isEquipmentAddAllowed: flag(reply.isEquipmentAddAllowed),
    isEquipmentDeleteAllowed: flag(reply.isEquipmentDeleteAllowed),
    canAssignQRcodesToSpaces: flag(reply.canAssignQRcodesToSpaces),

    referToTenantAs: text(reply.referToTenantAs) || 'Tenant',
    referToFloorAs: text(reply.referToFloorAs) || 'Floor',
    referToBuildingAs: text(reply.referToBuildingAs) || 'Building',
    referToTenantAsPlural: text(reply.referToTenantAsPlural) || 'Tenants',
    referToFloorAsPlural: text(reply.referToFloorAsPlural) || 'Floors',
    referToBuildingAsPlural: text(reply.referToBuildingAsPlural) || 'Buildings',

    upgradeAvailable: flag(reply.upgradeAvailable),
    upgradeMsg: text(reply.upgradeMsg),
    upgradeLink: text(reply.upgradeLink),
    privacyPolicyLink: text(reply.privacyLink) || privacyPolicy,

    sendAnalytics: flag(reply.sendAnalytics),
    analytics: { visitor: record(analytics.visitor), account: record(analytics.account) },
  };
}

function timeType(value: unknown): TimeType {
  const row = record(value);
  return {
    ...named(row),
    code: text(row.code),
    isActive: flag(row.isActive),
    requireComment: isSet(row.requireComment),
  };
}

/** The server has several words for yes, such as "Y", so whatever doesn't mean no counts as one. */
function isSet(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  return !['', '0', 'n', 'no', 'false'].includes(text(value).toLowerCase());
}
