/** The fields of a new inspection. */
import { html, nothing } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField } from '../../kit/controls/fields.ts';
import { blocker } from '../../kit/views/missing-data.ts';
import type { TemplateRow } from '../templates.ts';
import { tenantBlocker, type Entered, type Form } from './form.ts';

const LONGEST_NAME = 50;
const NO_TEMPLATE = { id: '', name: '--Select template--', isDynamic: false };

export type Template = Pick<TemplateRow, 'id' | 'name' | 'isDynamic'>;

interface Entering {
  readonly enter: (fields: Partial<Entered>) => void;
  readonly chooseTemplate: (template: Template) => unknown;
  readonly chooseBuilding: (id: string) => unknown;
}

export function fieldsOfForm(form: Form, { enter, chooseTemplate, chooseBuilding }: Entering) {
  return html`<div class="fields">
    ${choice<Template>({
      id: 'ddInspTemplate',
      label: 'TEMPLATE',
      isRequired: true,
      rows: [NO_TEMPLATE, ...form.templates],
      chosen: form.template,
      choose: chooseTemplate,
    })}
    ${textField({
      id: 'txtInspName',
      label: 'INSPECTION NAME',
      isRequired: true,
      longest: LONGEST_NAME,
      placeholder: 'Enter an Inspection name',
      value: form.name,
      change: (name) => enter({ name }),
    })}
    ${buildingChoice({
      id: 'ddInspBuilding',
      isRequired: true,
      // A building is always chosen, unless that one no longer exists.
      isGiven: form.building !== undefined,
      buildings: form.buildings,
      chosen: form.building?.buildingId,
      choose: chooseBuilding,
    })}
    ${choice({
      id: 'ddInspAssignee',
      label: 'ASSIGNEE',
      isRequired: true,
      rows: form.assignees,
      chosen: form.assignee,
      choose: ({ id }) => enter({ assignee: id }),
    })}
    ${form.template?.isForTenant ? tenant(form, enter) : nothing}
  </div>`;
}

function tenant(form: Form, enter: Entering['enter']) {
  const { tenants = [], tenant: chosen } = form;
  const reason = tenantBlocker(form);
  if (reason) return blocker(reason);
  const { referToTenantAs } = getPMO();
  return choice({
    id: 'ddInspTenant',
    label: referToTenantAs.toUpperCase(),
    isRequired: true,
    rows: chosen ? tenants : [{ id: '', name: `-- Select ${referToTenantAs} --` }, ...tenants],
    chosen,
    choose: ({ id }) => enter({ tenant: id }),
  });
}
