/** Where a new impairment is entered: what is out of service, how long, and who has been told. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import type { Place } from '../../kit/pages.ts';
import { newRecord } from '../../records/new-record.ts';
import { lookAt } from '../list/view.ts';
import { confirmHours } from '../opening-hours.ts';
import { getLastImpairmentType, impairments, impairmentTypes } from '../repository.ts';
import { finishTyping } from '../time-fields.ts';
import { faultIn, formOf, impairmentOf, UNTOUCHED, type Entered } from './entered.ts';
import { fieldsOfForm } from './fields.ts';
import markup from './impairment-create-page.html?raw';
import { timesSection } from './times.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageImpairmentCreate: void;
  }
}

export async function pageImpairmentCreateLoaded({
  signal,
  leave,
}: Place<'pageImpairmentCreate'>): Promise<void> {
  const [content, create] = [getDOM('impCreateContent'), getDOM('btnCreateNewImp')];
  const session = getPMO();
  const [buildings, types, building, type] = await Promise.all([
    getPartialBuildingList('namesForImpairments'),
    impairmentTypes.read(),
    getLastAccessedBuilding(),
    getLastImpairmentType(),
  ]);
  const known = { buildings, types, last: { building, type }, session };
  const impairment = await newRecord(
    impairments,
    {
      draftKey: 'newImp',
      marker: 'VANTROIDENTIMPID',
      noun: 'impairment',
      untouched: { ...UNTOUCHED, begunAt: Date.now() },
      begun: ['begunAt'],
      content,
      async created(one) {
        await lookAt(one);
        await leave();
      },
    },
    signal,
  );
  const { typed } = impairment;
  const times = timesSection(typed, session.configsImpairment.duration, enter);

  function enter(changes: Partial<Entered>): void {
    typed.change(changes);
    draw();
  }

  function draw(): void {
    if (signal.aborted) return;
    const form = formOf(typed.value, known);
    render(fieldsOfForm(form, known, enter, times()), content);
    create.setAttribute('aria-disabled', String(faultIn(form) !== undefined));
  }

  async function make() {
    if (!(await finishTyping())) return undefined;
    const form = formOf(typed.value, known);
    const fault = faultIn(form);
    if (fault) return fault;
    const { start = 0, restored = 0 } = form;
    if (!(await confirmHours(form.building?.buildingHours, start, restored))) return undefined;
    return impairmentOf(form, typed.value.placeholder, session);
  }
  bindEvent(create, 'click', () => impairment.create(make, 'Impairment created'));
  draw();
}
