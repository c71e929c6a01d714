/** What is entered for a new inspection, and what can be chosen for it. */
import type { Building } from '../../buildings/building.ts';
import type { Summary } from '../../buildings/buildings.ts';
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
  readonly tenants: readonly Tenant[];
}

export type Form = ReturnType<typeof formOf>;

/** Where nothing was chosen the first row is, but for the template. */
export function formOf(entered: Entered, { templates, buildings, building, tenants }: Known) {
  const { lprty } = getPMO();
  const self: Named = { id: lprty, name: 'Self' };
  const others = (building?.assignees ?? []).filter(
    ({ id, inspectionsAssignee }) => inspectionsAssignee && id !== lprty,
  );
  const assignees = [self, ...others];
  const template = templates.find(({ id }) => id === entered.template);
  const offered: readonly Named[] = template?.isForTenant ? tenants : [];
  return {
    templates,
    template,
    name: entered.name,
    buildings,
    building: buildingOf(entered, buildings),
    assignees,
    assignee: assignees.find(({ id }) => id === entered.assignee) ?? self,
    tenants: offered,
    tenant: offered.find(({ id }) => id === entered.tenant) ?? offered[0],
  };
}

export function buildingOf({ building }: Entered, buildings: Known['buildings']) {
  return buildings.find(({ buildingId }) => buildingId === building) ?? buildings[0];
}

export function faultIn({ template, name, tenant }: Form, isOnline: boolean): Fault | undefined {
  if (template?.isDynamic && !isOnline) {
    return { text: template.name + STRINGS.IS_ONLY_ONLINE, field: 'ddInspTemplate' };
  }
  if (!template) return { text: STRINGS.SELECT_TEMPLATE, field: 'ddInspTemplate' };
  if (name.trim() === '') return { text: STRINGS.ENTER_INSP_NAME, field: 'txtInspName' };
  if (template.isForTenant && !tenant) {
    return { text: STRINGS.TEN_INSP_NOT_AVAILABLE_FOR_BUILDING, field: 'ddInspBuilding' };
  }
  return undefined;
}
