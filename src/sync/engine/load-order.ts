/**
 * The loaders: all kinds of data that a load brings to the device, in the order in which they start. Some run
 * side by side. Each is implemented and registered by its module.
 */
import { mayCreateWorkOrders, type Session } from '../../core/session/session.ts';
import type { Run } from './run.ts';

export type LoaderName = (typeof LOADERS)[number]['name'];

interface Loaded {
  readonly name: string;
  /** What it loads, in the user's words. */
  readonly displayName: string;
  /** The client is useless without these data: if they can't be loaded, neither can the user enter. */
  readonly isRequired?: true;
  /** Also runs in the background, while the user works. */
  readonly background?: true;
  /** Also runs after an update of the client. */
  readonly upgrade?: true;
  /** These data are also renewed outside of loads, so a load in the background can leave them out. */
  readonly renewsItself?: true;
  allowed?(session: Session): boolean;
}

const hasForms = (session: Session) => session.showWO || mayCreateWorkOrders(session);
const hasTenants = (session: Session) => session.showTenantComm && !session.vendorEmployee;

const LOADERS = [
  {
    name: 'loadWorkOrders',
    displayName: 'work orders',
    upgrade: true,
    renewsItself: true,
    allowed: ({ showWO }) => showWO,
  },
  {
    name: 'loadWorkOrders2',
    displayName: 'unassigned work orders',
    upgrade: true,
    renewsItself: true,
    allowed: ({ showWO, vendorEmployee }) => showWO && !vendorEmployee,
  },
  { name: 'loadMyTasks', displayName: 'tasks', renewsItself: true },
  { name: 'loadMyMessages', displayName: 'messages', renewsItself: true },
  {
    name: 'loadTCards',
    displayName: 'time cards',
    renewsItself: true,
    allowed: ({ showTimeCards }) => showTimeCards,
  },
  { name: 'loadPMs', displayName: 'PM tasks', renewsItself: true, allowed: ({ showPM }) => showPM },
  {
    name: 'loadInspections',
    displayName: 'inspections',
    renewsItself: true,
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
  // Photos would slow down all other data, so they come after them.
  { name: 'loadUserPhoto', displayName: 'your photo', background: true, upgrade: true },
  { name: 'loadThumbs', displayName: 'photos', renewsItself: true },
  // The last one: once these are stored, a first load is complete.
  {
    name: 'cacheLists',
    displayName: 'buildings',
    isRequired: true,
    background: true,
    upgrade: true,
  },
] as const satisfies readonly Loaded[];

export const ALL_LOADERS: readonly LoaderName[] = LOADERS.map(({ name }) => name);

export function describeLoader(name: LoaderName): Pick<Loaded, 'displayName' | 'isRequired'> {
  return LOADERS.find((one) => one.name === name)!;
}

/** The loaders that must have ended before this one starts. */
const NEEDED: Readonly<Partial<Record<LoaderName, readonly LoaderName[]>>> = {
  // A work order may have moved from one list to the other.
  loadWorkOrders2: ['loadWorkOrders'],
  // A closed work order is no task any more.
  loadMyTasks: ['loadWorkOrders'],
  loadBuildingsTenants: ['loadBuildings'],
  loadIncidents: ['loadBuildings'],
  // The rosters leave out tenants who have left their building.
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
 * The loaders of a run that the user's session allows. Data that were never loaded belong to every run: they
 * are missing after an update with new modules, or when the user gets new rights.
 */
export function loaderNames(
  { kind, session }: Pick<Run, 'kind' | 'session'>,
  wasLoaded: (name: LoaderName) => boolean,
): LoaderName[] {
  const isDue = (one: Loaded) =>
    (kind !== 'background' || one.background) && (kind !== 'upgrade' || one.upgrade);
  return LOADERS.filter(
    (one: Loaded & { readonly name: LoaderName }) =>
      (isDue(one) || !(one.renewsItself || wasLoaded(one.name))) &&
      (one.allowed?.(session) ?? true),
  ).map(({ name }) => name);
}
