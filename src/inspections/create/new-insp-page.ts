/** A new inspection from a template. A classic one for oneself opens at once; all others wait for the server. */
import { html, nothing, render } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { getBuilding, getPartialBuildingList } from '../../buildings/buildings.ts';
import { getTenants } from '../../buildings/tenants.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField } from '../../kit/controls/fields.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newRecord } from '../../records/new-record.ts';
import { isOnlyQueued } from '../inspection.ts';
import { inspections } from '../repository.ts';
import { readTemplate, templates, type TemplateRow } from '../templates.ts';
import { buildingOf, faultIn, formOf, UNTOUCHED, type Entered, type Known } from './form.ts';
import markup from './new-insp-page.html?raw';
import { newInspectionOf } from './save.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageNewInsp: void;
  }
}

const LONGEST_NAME = 50;
const NO_TEMPLATE = { id: '', name: '--Select template--', isDynamic: false };

export async function pageNewInspLoaded({ leave, signal }: OpenPage<'pageNewInsp'>): Promise<void> {
  const [content, button] = [getDOM('newInspContent'), getDOM('btnNewInsp2')];
  render(loading(), content);
  const [inspection, offered, buildings] = await Promise.all([
    newRecord(
      inspections,
      {
        draftKey: 'newInsp',
        marker: 'VANTROIDENTISID',
        noun: 'inspection',
        untouched: UNTOUCHED,
        content,
        created: (made) =>
          isOnlyQueued(made)
            ? leave()
            : leave({ to: ['pageInspEdit', { id: made.serviceRequestId }] }),
      },
      signal,
    ),
    templates.read(),
    getPartialBuildingList('hasInspectionsModule'),
  ]);
  const { typed } = inspection;
  let known: Known = {
    templates: offered,
    buildings: buildings.filter((building) => building.hasInspectionsModule),
    building: undefined,
    tenants: [],
  };

  let learning = learn();

  /** Reads who is in the chosen building. */
  async function learn(): Promise<void> {
    const chosen = buildingOf(typed.value, known.buildings)?.buildingId ?? '';
    const [building, tenants] = await Promise.all([getBuilding(chosen), getTenants(chosen)]);
    if (buildingOf(typed.value, known.buildings)?.buildingId !== chosen) return;
    known = { ...known, building, tenants };
    draw();
  }

  function enter(fields: Partial<Entered>): void {
    typed.change(fields);
    draw();
  }

  async function chooseTemplate({ id, name, isDynamic }: typeof NO_TEMPLATE): Promise<void> {
    enter({ template: id });
    if (isDynamic && !(await getIsOnline())) await nalert(name + STRINGS.IS_ONLY_ONLINE);
  }

  function draw(): void {
    if (signal.aborted) return;
    const form = formOf(typed.value, known);
    render(
      html`<div class="fields">
        ${choice<Pick<TemplateRow, 'id' | 'name' | 'isDynamic'>>({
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
          value: form.name,
          change: (name) => typed.change({ name }),
        })}
        ${buildingChoice({
          id: 'ddInspBuilding',
          isRequired: true,
          isGiven: true,
          buildings: form.buildings,
          chosen: form.building?.buildingId,
          choose(building) {
            typed.change({ building, assignee: '', tenant: '' });
            return (learning = learn());
          },
        })}
        ${choice({
          id: 'ddInspAssignee',
          label: 'ASSIGNEE',
          isRequired: true,
          rows: form.assignees,
          chosen: form.assignee,
          choose: ({ id }) => enter({ assignee: id }),
        })}
        ${
          form.tenants.length > 0
            ? choice({
                id: 'ddInspTenant',
                label: 'TENANT',
                isRequired: true,
                rows: form.tenants,
                chosen: form.tenant,
                choose: ({ id }) => enter({ tenant: id }),
              })
            : nothing
        }
      </div>`,
      content,
    );
  }

  bindEvent(button, 'click', () => {
    const chosen = formOf(typed.value, known).template;
    // On demand a sectioned one comes with the next refresh.
    const isLate = chosen?.isDynamic && getPMO().syncMode === 'ON-DEMAND';
    return inspection.create(
      async () => {
        await learning;
        const form = formOf(typed.value, known);
        const fault = faultIn(form, !form.template?.isDynamic || (await getIsOnline()));
        if (fault) return fault;
        const template = await readTemplate(form.template!.id);
        // The server has dropped it meanwhile.
        if (!template) return { text: STRINGS.SELECT_TEMPLATE, field: 'ddInspTemplate' };
        return newInspectionOf(form, template, typed.value.placeholder);
      },
      isLate ? STRINGS.INSP_CREATED_REFRESH_DATA : STRINGS.INSP_CREATED,
    );
  });

  await learning;
}
