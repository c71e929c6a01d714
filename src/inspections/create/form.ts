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
  /** The buildings with the inspections module. */
  readonly buildings: readonly Summary<'hasInspectionsModule'>[];
  /** The chosen building; undefined if it is not on the device. */
  readonly building: Building | undefined;
  /** Undefined if they are not on the device. */
  readonly tenants: readonly Tenant[] | undefined;
}

export type Form = ReturnType<typeof formOf>;

/**
 * If nothing was chosen, the first building and the first tenant are; a template has to be chosen. If a
 * chosen building or tenant no longer exists, the field is empty, and no other takes its place unnoticed.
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

/** Why no tenant of the building can be chosen; '' if one can. */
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
