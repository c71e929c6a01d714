/**
 * What a load brings to the device. They begin in this order, and some go on beside each other. Modules
 * register each of them.
 */
import { mayCreateWorkOrders, type Session } from '../../core/session/session.ts';
import type { Run } from './run.ts';

export type LoaderName = (typeof LOADERS)[number]['name'];

interface Loaded {
  readonly name: string;
  /** What the user calls it. */
  readonly displayName: string;
  /** Nothing goes without it: a first load that can't have it keeps the user out. */
  readonly isRequired?: true;
  /** Also loaded silently, behind the main menu. */
  readonly background?: true;
  /** Also loaded anew by a new version of the client. */
  readonly upgrade?: true;
  /** Only while the user waits: otherwise it comes by itself. */
  readonly isHurried?: true;
  allowed?(session: Session): boolean;
}

const hasForms = (session: Session) => session.showWO || mayCreateWorkOrders(session);
const hasTenants = (session: Session) => session.showTenantComm && !session.vendorEmployee;

const LOADERS = [
  {
    name: 'loadWorkOrders',
    displayName: 'work orders',
    upgrade: true,
    isHurried: true,
    allowed: ({ showWO }) => showWO,
  },
  {
    name: 'loadWorkOrders2',
    displayName: 'unassigned work orders',
    upgrade: true,
    isHurried: true,
    allowed: ({ showWO, vendorEmployee }) => showWO && !vendorEmployee,
  },
  { name: 'loadMyTasks', displayName: 'tasks', isHurried: true },
  { name: 'loadMyMessages', displayName: 'messages', isHurried: true },
  {
    name: 'loadTCards',
    displayName: 'time cards',
    isHurried: true,
    allowed: ({ showTimeCards }) => showTimeCards,
  },
  { name: 'loadPMs', displayName: 'PM tasks', isHurried: true, allowed: ({ showPM }) => showPM },
  {
    name: 'loadInspections',
    displayName: 'inspections',
    isHurried: true,
    allowed: ({ showInspections }) => showInspections,
  },
  {
    name: 'loadImpairments',
    displayName: 'impairments',
    background: true,
    allowed: ({ showImpairments }) => showImpairments,
  },
  {
    name: 'loadImpairmentTypes',
    displayName: 'impairment types',
    background: true,
    allowed: ({ showImpairments }) => showImpairments,
  },
  {
    name: 'loadInspectionTemplates',
    displayName: 'inspection templates',
    background: true,
    allowed: ({ showInspections, vendorEmployee }) => showInspections && !vendorEmployee,
  },
  {
    name: 'loadKelmira',
    displayName: 'tenant communication',
    background: true,
    allowed: hasTenants,
  },
  {
    name: 'loadBuildings',
    displayName: 'buildings',
    isRequired: true,
    background: true,
    upgrade: true,
  },
  { name: 'loadBuildingsTenants', displayName: 'tenants', background: true, upgrade: true },
  { name: 'getPMOEmployeeChargesUpdates', displayName: 'charges', background: true, upgrade: true },
  {
    name: 'loadIncidents',
    displayName: 'incidents',
    upgrade: true,
    allowed: ({ showIncidents, vendorEmployee }) => showIncidents && !vendorEmployee,
  },
  { name: 'loadIncidentTemplates', displayName: 'forms', background: true, allowed: hasForms },
  { name: 'loadTenants', displayName: 'tenant center', allowed: hasTenants },
  {
    name: 'loadBuilding',
    displayName: 'buildings',
    isRequired: true,
    background: true,
    upgrade: true,
  },
  { name: 'loadEquipmentMetadata', displayName: 'equipment codes', background: true },
  { name: 'loadGeneralPurposeQRs', displayName: 'location codes', background: true },
  { name: 'loadUDFLayout', displayName: 'equipment fields', background: true },
  // Photos have the network to themselves.
  { name: 'loadUserPhoto', displayName: 'your photo', background: true, upgrade: true },
  { name: 'loadThumbs', displayName: 'photos', isHurried: true },
  // Last: with them a first load is complete.
  {
    name: 'cacheLists',
    displayName: 'buildings',
    isRequired: true,
    background: true,
    upgrade: true,
  },
] as const satisfies readonly Loaded[];

export const ALL_LOADERS: readonly LoaderName[] = LOADERS.map(({ name }) => name);

/** What a loader brings. */
export function describeLoader(name: LoaderName): Pick<Loaded, 'displayName' | 'isRequired'> {
  return LOADERS.find((one) => one.name === name)!;
}

/** Those that must have come before one begins. */
const NEEDED: Readonly<Partial<Record<LoaderName, readonly LoaderName[]>>> = {
  // What leaves the one list may have come to the other.
  loadWorkOrders2: ['loadWorkOrders'],
  // One that has just ended is no task any more.
  loadMyTasks: ['loadWorkOrders'],
  loadBuildingsTenants: ['loadBuildings'],
  loadIncidents: ['loadBuildings'],
  // Those who have left a building leave its roster.
  loadTenants: ['loadBuildingsTenants'],
  loadUserPhoto: before('loadUserPhoto'),
  loadThumbs: before('loadThumbs'),
  cacheLists: before('cacheLists'),
};

function before(name: LoaderName): readonly LoaderName[] {
  return ALL_LOADERS.slice(0, ALL_LOADERS.indexOf(name));
}

export function neededBy(name: LoaderName): readonly LoaderName[] {
  return NEEDED[name] ?? [];
}

/**
 * Those of a run, as far as its user’s session allows them. What they have never had belongs to every
 * load: a new version brings new modules, and an organization gives new rights.
 */
export function loaderNames(
  { kind, session }: Pick<Run, 'kind' | 'session'>,
  hasHad: (name: LoaderName) => boolean,
): LoaderName[] {
  const isDue = (one: Loaded) =>
    (kind !== 'background' || one.background) && (kind !== 'upgrade' || one.upgrade);
  return LOADERS.filter(
    (one: Loaded & { readonly name: LoaderName }) =>
      (isDue(one) || !(one.isHurried || hasHad(one.name))) && (one.allowed?.(session) ?? true),
  ).map(({ name }) => name);
}
