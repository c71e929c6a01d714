/**
 * Derives the form of a new work order from what was entered and what the device has: the rows that each
 * field offers, the chosen ones, and the faults.
 */
import type { Building, IssueType } from '../../buildings/building.ts';
import { sayTenantsMissing } from '../../buildings/not-here.ts';
import { sayNoTypes } from '../../buildings/no-types.ts';
import type { Summary } from '../../buildings/buildings.ts';
import type { Tenant } from '../../buildings/tenants.ts';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { NO_CHOICE, type Named } from '../../core/text/decode.ts';
import type { Template } from '../../forms/templates.ts';
import { decodeForm, NO_FORM } from '../../forms/work-order-form.ts';
import { firstFault, type Fault } from '../../kit/controls/fault.ts';
import { sayNone } from '../../kit/views/missing-data.ts';
import { codingLists } from '../../records/costs/job-cost.ts';
import { jobCostOf } from './costs.ts';
import type { Entered } from './entered.ts';
import { locationsFor, suitesFor, typedPlace, type OfferedSuite } from './places.ts';
import type { Contact } from './tenants.ts';

/** What the form depends on besides the entries. */
export interface Known {
  readonly session: Session;
  readonly buildings: readonly Summary<'names'>[];
  readonly building: Building | undefined;
  /** Undefined if the device doesn't have them. */
  readonly tenants: readonly Tenant[] | undefined;
  /** The organization's questions about the chosen type of issue. */
  readonly template: Template | undefined;
  /** Whether there may be such questions that aren't on the device yet. */
  readonly isTemplateAwaited: boolean;
}

export type Form = ReturnType<typeof formOf>;

const NOBODY = { id: '0', name: '-- Unassigned --' };

const find = <T extends { readonly id: string }>(rows: readonly T[], id: string | null) =>
  rows.find((row) => row.id === id);

/** The chosen building, or the only one. A building that the user no longer has counts as not chosen. */
export function buildingIdOf(
  entered: Entered,
  buildings: readonly Summary<'names'>[],
): string | undefined {
  const [first, second] = buildings;
  const only = second ? undefined : first;
  const chosen = buildings.find(({ buildingId }) => buildingId === entered.building) ?? only;
  return entered.seed.buildingId ?? chosen?.buildingId;
}

export function formOf(entered: Entered, known: Known) {
  const { seed } = entered;
  const { session, building, tenants = [], template } = known;
  const reporter = reporterOf(entered, known);
  const { tenant, contact } = reporter;

  const issueTypes: readonly IssueType[] = building?.issueTypes ?? [];
  const issueType = find(issueTypes, entered.issueType);

  const offered = building ? suitesFor({ building, tenants, tenant, contact }) : [];
  const given = offered.length > 0 ? seed.suite : undefined;
  const suites: readonly OfferedSuite[] = given ? [{ ...given, category: '' }] : offered;
  const suite = given ? suites[0] : find(suites, entered.suite);
  const locations = building ? locationsFor(suite, building, tenants) : [];
  const isStrict = building?.isStrictLocation ?? false;
  const place = building?.showSuites
    ? { floor: '', location: seed.location ?? '' }
    : typedPlace(seed, isStrict);
  const location = entered.location ?? place.location;

  const formContent = decodeForm(issueType?.formContent);
  const codesOffered = codingLists(session, building, issueType?.id ?? '');
  const booksJobs = session.jobCosting && building?.jobCosting;
  return {
    ...reporter,
    building,
    blocker: blockerIn(known),
    issueTypes,
    issueType,
    category: issueType?.categoryId ?? entered.category,
    /** The type's own form: as the order gets it, and the part of it that is filled in here. */
    formContent,
    typeForm: formContent.onStatus === 'new' ? formContent : NO_FORM,
    template,
    suites,
    suite,
    noSuites: building?.showSuites && suites.length === 0 ? STRINGS.NO_WO_WITHOUT_SUITE : '',
    floor: building?.showSuites ? '' : (entered.floor ?? place.floor),
    /** Then choosing a contact doesn't change the floor. */
    isFloorGiven: place.floor !== '',
    locations,
    isStrict,
    /** A strict building allows only the locations in the list. */
    location: isStrict && !locations.some(({ name }) => name === location) ? '' : location,
    ...assignment(entered, known),
    /** Undefined if jobs aren't booked. */
    jobCost: booksJobs ? jobCostOf(entered, codesOffered, session) : undefined,
    codesOffered,
    details: entered.details ?? seed.details ?? '',
    isInformed: entered.isInformed && !session.vendorEmployee,
  };
}

/** Why no work order can be created in this building, whatever is entered; '' if one can. */
function blockerIn({ session, building, tenants }: Known): string {
  if (!building) return '';
  if (building.issueTypes.length === 0) return sayNoTypes('issues');
  if (building.showSelfReportedWO) return '';
  const { vendorEmployee, referToBuildingAs, referToTenantAsPlural } = session;
  const [here, theirs] = [referToBuildingAs.toLowerCase(), referToTenantAsPlural.toLowerCase()];
  const rule = `This ${here} takes work orders from its ${theirs} only`;
  if (vendorEmployee) return `${rule}. Your office can create one for you.`;
  if (!tenants) return `${rule}. ${sayTenantsMissing()}`;
  return tenants.length > 0 ? '' : `${rule}. ${sayNone(here, theirs)}`;
}

/** For whom the order is created: a tenant's contact, or the organization itself. */
function reporterOf(entered: Entered, { session, building, tenants }: Known) {
  const { seed } = entered;
  const { pmoId, lprty, username, pmoName, vendorEmployee } = session;
  const maySelfReport = building === undefined || building.showSelfReportedWO;
  const nobody = { id: '0', name: `-- Select ${session.referToTenantAs} --` };
  const organization = { id: pmoId, name: '**Self Reported' };
  const offered = vendorEmployee ? [] : (tenants ?? []);
  const tenant = find(offered, seed.tenantId ?? entered.tenant);
  /** If the chosen tenant has left since, the user has to choose again: nobody else must take that place. */
  const isTenantGone =
    !tenant && !vendorEmployee && ![null, nobody.id, organization.id].includes(entered.tenant);
  const isTenantRequired = !vendorEmployee && (!maySelfReport || isTenantGone);
  const first = [
    ...(isTenantRequired ? [nobody] : []),
    ...(maySelfReport || vendorEmployee ? [organization] : []),
  ];
  const contacts: readonly Contact[] = tenant?.contacts ?? [];
  const contact = find(contacts, entered.contact);
  /** The form was opened for a tenant whom the device doesn't have yet: nobody else must take that place. */
  const isTenantMissing = Boolean(building && seed.tenantId && !tenant && !vendorEmployee);
  const isSelfReported = maySelfReport && !tenant && !isTenantGone;
  return {
    reporters: (seed.tenantId && tenant ? [tenant] : [...first, ...offered]) as readonly Named[],
    isTenantRequired,
    tenant,
    isTenantMissing,
    contacts: [NO_CHOICE, ...contacts] as readonly Named[],
    contact,
    noContacts: tenant?.contacts.length === 0 ? sayNone(session.referToTenantAs, 'contacts') : '',
    isSelfReported,
    isProactive: entered.isProactive && !isSelfReported,
    /** The contact with the values that the record has for it. */
    reporter: isSelfReported
      ? { id: lprty, name: username, type: 'employee', organization: pmoName }
      : {
          id: contact?.id ?? '',
          name: contact?.name ?? '',
          type: 'Occupant',
          organization: tenant?.name ?? '',
        },
  };
}

/** A user who may not assign work is the assignee, unless the building forbids that. */
function assignment(entered: Entered, { session, building }: Known) {
  const { vendorEmployee, canAssign, lprty, username } = session;
  const me = { id: lprty, name: username };
  const offered = building?.assignees ?? [];
  const assignees: readonly Named[] = offered.length > 0 ? offered : [NOBODY];
  const none = { assignees, canAssign: canAssign && !vendorEmployee };
  if (vendorEmployee) return { ...none, assignee: NOBODY };
  if (!canAssign) return { ...none, assignee: building?.noMobileAutoAssign ? NOBODY : me };
  const first = (entered.seed.isForMe && find(assignees, lprty)) || assignees[0]!;
  return { ...none, assignee: find(assignees, entered.assignee) ?? first };
}

/** What the user has to correct first. */
export function faultIn(form: Form): Fault | undefined {
  const { building, issueType, suites, suite, details, tenant, contact, isSelfReported } = form;
  const { isTenantMissing, blocker, noContacts, noSuites } = form;
  return firstFault([
    [!building, STRINGS.SELECT_BUILDING, 'ddNewWOBuilding'],
    [isTenantMissing, STRINGS.TENANT_MISSING, 'ddNewWOBuilding'],
    [blocker !== '', blocker, 'ddNewWOBuilding'],
    [!issueType, STRINGS.SELECT_ISSUE_TYPE, 'ddNewWOIssueType'],
    [suites.length > 0 && !suite, STRINGS.SELECT_SUITE, 'ddNewWOSuite'],
    [details === '', STRINGS.ENTER_DETAILS, 'txtNewWODetails'],
    [!tenant && !isSelfReported, STRINGS.SELECT_TENANT, 'ddNewWOTenant'],
    [noContacts !== '', noContacts, 'ddNewWOTenant'],
    [tenant !== undefined && !contact, STRINGS.SELECT_CONTACT, 'ddNewWOContact'],
    [noSuites !== '', noSuites, 'ddNewWOTenant'],
  ]);
}
