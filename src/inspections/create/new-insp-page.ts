/**
 * The page for a new inspection from a template. A classic one for the user opens at once; all others appear
 * once the server has created them.
 */
import { render } from 'lit-html';
import {
  getBuilding,
  getBuildingTag,
  getPartialBuildingList,
  getSummaryTag,
} from '../../buildings/buildings.ts';
import { getTenants, tenantsKey } from '../../buildings/tenants.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { loading } from '../../kit/views/states.ts';
import { newRecord } from '../../records/new-record.ts';
import { watching } from '../../records/watch.ts';
import { isCreatedByServer } from '../inspection.ts';
import { inspections } from '../repository.ts';
import { readTemplate, templates } from '../templates.ts';
import { fieldsOfForm, type Template } from './fields.ts';
import { buildingOf, faultIn, formOf, UNTOUCHED, type Entered, type Known } from './form.ts';
import markup from './new-insp-page.html?raw';
import { newInspectionOf } from './save.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageNewInsp: void;
  }
}

export async function pageNewInspLoaded({ leave, signal }: OpenPage<'pageNewInsp'>): Promise<void> {
  const [content, button] = [getDOM('newInspContent'), getDOM('btnNewInsp2')];
  render(loading(), content);
  const inspection = await newRecord(
    inspections,
    {
      draftKey: 'newInsp',
      marker: 'VANTROIDENTISID',
      noun: 'inspection',
      untouched: UNTOUCHED,
      content,
      async created(made) {
        const isHere = content.isConnected;
        if (!isCreatedByServer(made)) {
          return leave({ to: ['pageInspEdit', { id: made.serviceRequestId }] });
        }
        await leave();
        const needsRefresh = made.isDynamicInspection && getPMO().syncMode === 'ON-DEMAND';
        if (needsRefresh && isHere) await nalert(STRINGS.INSP_CREATED_REFRESH_DATA);
      },
    },
    signal,
  );
  const { typed } = inspection;
  let known: Known;

  /** What can be chosen. It is read again when more of it is loaded while the form is open. */
  const source = {
    keys: [] as readonly string[],
    async read(): Promise<Known> {
      const [offered, all] = await Promise.all([
        templates.read(),
        getPartialBuildingList('hasInspectionsModule'),
      ]);
      const buildings = all.filter((building) => building.hasInspectionsModule);
      const chosen = buildingOf(typed.value, buildings)?.buildingId ?? '';
      source.keys = [
        ...templates.keys,
        getSummaryTag('hasInspectionsModule'),
        getBuildingTag(chosen),
        tenantsKey(chosen),
      ];
      const [building, tenants] = await Promise.all([getBuilding(chosen), getTenants(chosen)]);
      return { templates: offered, buildings, building, tenants };
    },
  };

  function enter(fields: Partial<Entered>): void {
    typed.change(fields);
    draw();
  }

  async function chooseTemplate({ id, name, isDynamic }: Template): Promise<void> {
    enter({ template: id });
    if (!isDynamic || (await whileUserWaits(() => getIsOnline()))) return;
    await nalert(name + STRINGS.IS_ONLY_ONLINE);
  }

  function chooseBuilding(building: string): Promise<void> {
    typed.change({ building, assignee: '', tenant: '' });
    return refreshKnown();
  }

  function draw(): void {
    const entering = { enter, chooseTemplate, chooseBuilding };
    render(fieldsOfForm(formOf(typed.value, known), entering), content);
  }

  const refreshKnown = watching(
    source,
    (latest) => {
      known = latest;
      draw();
    },
    signal,
  );
  await refreshKnown();

  async function make() {
    const form = formOf(typed.value, await source.read());
    // What is missing is said before a slow server is asked.
    const fault =
      (isOnline() && faultIn(form, true)) ||
      faultIn(form, !form.template?.isDynamic || (await getIsOnline()));
    if (fault) return fault;
    const template = await readTemplate(form.template!.id);
    // The template was removed meanwhile.
    if (!template) return { text: STRINGS.SELECT_TEMPLATE, field: 'ddInspTemplate' };
    return newInspectionOf(form, template, typed.value.placeholder);
  }
  bindEvent(button, 'click', () => inspection.create(make, STRINGS.INSP_CREATED));
}
