/** What a load brings to the device, in this order. Modules register how each step is done. */
import type { Session } from '../../core/session/session.ts';
import type { Run } from './run.ts';

export type StepName = (typeof STEPS)[number]['name'];

interface Step {
  readonly name: string;
  /** Also loaded silently, behind the main menu. */
  readonly background?: true;
  /** Also loaded anew by a new version of the client. */
  readonly upgrade?: true;
  allowed?(session: Session): boolean;
}

const hasForms = (session: Session) =>
  session.showWO || session.showInspections || (session.showIncidents && !session.vendorEmployee);
const hasTenants = (session: Session) => session.showTenantComm && !session.vendorEmployee;

const STEPS = [
  { name: 'loadWorkOrders', upgrade: true, allowed: ({ showWO }) => showWO },
  {
    name: 'loadWorkOrders2',
    upgrade: true,
    allowed: ({ showWO, vendorEmployee }) => showWO && !vendorEmployee,
  },
  { name: 'loadMyTasks' },
  { name: 'loadMyMessages' },
  { name: 'loadTCards', allowed: ({ showTimeCards }) => showTimeCards },
  { name: 'loadPMs', allowed: ({ showPM }) => showPM },
  { name: 'loadInspections', allowed: ({ showInspections }) => showInspections },
  {
    name: 'loadImpairments',
    background: true,
    allowed: ({ showImpairments }) => showImpairments,
  },
  {
    name: 'loadImpairmentTypes',
    background: true,
    allowed: ({ showImpairments }) => showImpairments,
  },
  {
    name: 'loadInspectionTemplates',
    background: true,
    allowed: ({ showInspections, vendorEmployee }) => showInspections && !vendorEmployee,
  },
  { name: 'loadKelmira', background: true, allowed: hasTenants },
  { name: 'loadBuildings', background: true, upgrade: true },
  { name: 'loadBuildingsTenants', background: true, upgrade: true },
  { name: 'getPMOEmployeeChargesUpdates', background: true, upgrade: true },
  {
    name: 'loadIncidents',
    upgrade: true,
    allowed: ({ showIncidents, vendorEmployee }) => showIncidents && !vendorEmployee,
  },
  { name: 'loadIncidentTemplates', background: true, allowed: hasForms },
  { name: 'loadTenants', allowed: hasTenants },
  { name: 'loadThumbs' },
  { name: 'loadBuilding', background: true, upgrade: true },
  { name: 'loadEquipmentMetadata', background: true },
  { name: 'loadGeneralPurposeQRs', background: true },
  { name: 'loadUDFLayout', background: true },
  { name: 'loadUserPhoto', background: true, upgrade: true },
  // Last: with them a first load is complete.
  { name: 'cacheLists', background: true, upgrade: true },
] as const satisfies readonly Step[];

/** The steps of a run, as far as its user's session allows them. */
export function stepsFor({ kind, session }: Pick<Run, 'kind' | 'session'>): StepName[] {
  return STEPS.filter(
    (step: Step) =>
      (kind !== 'background' || step.background) &&
      (kind !== 'upgrade' || step.upgrade) &&
      (step.allowed?.(session) ?? true),
  ).map(({ name }) => name);
}
