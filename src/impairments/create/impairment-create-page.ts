/** The page for a new impairment: what is out of service, how long, and who was notified. */
import { render } from 'lit-html';
import { getPartialBuildingList, getSummaryTag } from '../../buildings/buildings.ts';
import { getLastAccessedBuilding } from '../../buildings/last-building.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { onMinute } from '../../kit/minutes.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { newRecord } from '../../records/new-record.ts';
import { watch } from '../../records/watch.ts';
import { showInList } from '../list/view.ts';
import { loadMissingTypes } from '../loaders.ts';
import { confirmHours } from '../opening-hours.ts';
import { getLastImpairmentType, impairments, impairmentTypes } from '../repository.ts';
import { finishTyping } from '../time-fields.ts';
import {
  faultIn,
  formOf,
  impairmentOf,
  UNTOUCHED,
  type Entered,
  type KnownHere,
} from './entered.ts';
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
}: OpenPage<'pageImpairmentCreate'>): Promise<void> {
  const [content, create] = [getDOM('impCreateContent'), getDOM('btnCreateNewImp')];
  const session = getPMO();
  const [building, type] = await Promise.all([getLastAccessedBuilding(), getLastImpairmentType()]);
  const impairment = await newRecord(
    impairments,
    {
      draftKey: 'newImp',
      marker: 'VANTROIDENTIMPID',
      noun: 'impairment',
      untouched: { ...UNTOUCHED, last: { building, type } },
      fixed: ['last'],
      content,
      async created(one) {
        await showInList(one);
        await leave();
      },
    },
    signal,
  );
  const { typed } = impairment;
  const times = timesSection(typed, session.configsImpairment.duration, enter);
  let known: KnownHere;

  function enter(changes: Partial<Entered>): void {
    typed.change(changes);
    draw();
  }

  function draw(): void {
    if (signal.aborted) return;
    const form = formOf(typed.value, known);
    render(fieldsOfForm(form, enter, times()), content);
    create.setAttribute('aria-disabled', String(faultIn(form, session) !== undefined));
  }

  async function make() {
    if (!(await finishTyping())) return undefined;
    const form = formOf(typed.value, known);
    const fault = faultIn(form, session);
    if (fault) return fault;
    const { start = 0, restored = 0 } = form;
    if (!(await confirmHours(form.building?.buildingHours, start, restored))) return undefined;
    return impairmentOf(form, typed.value.placeholder, session);
  }

  const source = {
    keys: [impairmentTypes.key, getSummaryTag('namesForImpairments')],
    async read(): Promise<KnownHere> {
      const [buildings, types] = await Promise.all([
        getPartialBuildingList('namesForImpairments'),
        impairmentTypes.read(),
      ]);
      return { buildings, types };
    },
  };
  function showKnown(latest: KnownHere): void {
    known = latest;
    draw();
  }
  await watch(source, showKnown, signal);
  bindEvent(create, 'click', () => impairment.create(make, 'Impairment created'));
  onOnline(draw, signal);
  // Notifications expire: after half a day the contacts have to be called again.
  onMinute(draw, signal);
  await loadMissingTypes(signal);
}
