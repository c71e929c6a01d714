/** What is entered for a new inspection, and what can be chosen for it. */
import type { Building } from '../../buildings/building.ts';
import type { Summary } from '../../buildings/buildings.ts';
import { sayTenantsMissing } from '../../buildings/not-here.ts';
import type { Tenant } from '../../buildings/tenants.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import type { TemplateRow } from '../templates.ts';

export const UNTOUCHED = { template: '', name: '', building: '', assignee: '', tenant: '' };
export type Entered = typeof UNTOUCHED;

export interface Known {
  readonly templates: readonly TemplateRow[];
  /** Those where inspections are made. */
  readonly buildings: readonly Summary<'hasInspectionsModule'>[];
  /** The chosen one; undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  /** Undefined while the device doesn't have them. */
  readonly tenants: readonly Tenant[] | undefined;
}

export type Form = ReturnType<typeof formOf>;

/**
 * Where nothing was chosen the first row is, but for the template. What was chosen and is no longer there has
 * to be chosen anew: the first building or tenant would stand in for it unnoticed.
 */
export function formOf(entered: Entered, { templates, buildings, building, tenants }: Known) {
  const { lprty } = getPMO();
  const self: Named = { id: lprty, name: 'Self' };
  const others = (building?.assignees ?? []).filter(
    ({ id, inspectionsAssignee }) => inspectionsAssignee && id !== lprty,
  );
  const assignees = [self, ...others];
  const template = templates.find(({ id }) => id === entered.template);
  const tenant = entered.tenant ? tenants?.find(({ id }) => id === entered.tenant) : tenants?.[0];
  return {
    templates,
    template,
    name: entered.name,
    buildings,
    building: buildingOf(entered, buildings),
    assignees,
    assignee: assignees.find(({ id }) => id === entered.assignee) ?? self,
    tenants: tenants as readonly Named[] | undefined,
    tenant: template?.isForTenant ? tenant : undefined,
  };
}

export function buildingOf({ building }: Entered, buildings: Known['buildings']) {
  return building ? buildings.find(({ buildingId }) => buildingId === building) : buildings[0];
}

/** Why no tenant of the building can be inspected; '' where one can. */
export function tenantBlocker({ tenants }: Pick<Form, 'tenants'>): string {
  if (!tenants) return sayTenantsMissing();
  return tenants.length === 0 ? STRINGS.TEN_INSP_NOT_AVAILABLE_FOR_BUILDING : '';
}

export function faultIn(form: Form, isOnline: boolean): Fault | undefined {
  const { template, name, building, tenant } = form;
  if (template?.isDynamic && !isOnline) {
    return { text: template.name + STRINGS.IS_ONLY_ONLINE, field: 'ddInspTemplate' };
  }
  if (!template) return { text: STRINGS.SELECT_TEMPLATE, field: 'ddInspTemplate' };
  if (name.trim() === '') return { text: STRINGS.ENTER_INSP_NAME, field: 'txtInspName' };
  if (!building) return { text: STRINGS.SELECT_BUILDING, field: 'ddInspBuilding' };
  if (template.isForTenant && !tenant) {
    const blocker = tenantBlocker(form);
    return blocker
      ? { text: blocker, field: 'ddInspBuilding' }
      : { text: STRINGS.SELECT_TENANT, field: 'ddInspTenant' };
  }
  return undefined;
}
