/** One of the lists of PM tasks, with what the user looks for in it. */
import { html, nothing } from 'lit-html';
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline, isOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { ask, transition, type Place, type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { showList } from '../../records/list/list.ts';
import type { MachineOfBuilding, PickedTask } from '../../records/ways.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { withClocks } from '../../timer/marked.ts';
import { questionText, renewAnswer, renewMyPMTasks } from '../loaders.ts';
import type { PMTaskRow } from '../pm-task.ts';
import { answers, myPMTasks } from '../repository.ts';
import { filterFields, offerFilters, onlyBuilding, rowsFor } from './filter-fields.ts';
import { listRow } from './list-row.ts';
import { LISTS, type Filters, type ListName } from './lists.ts';
import { SORTS, sortTasks } from './sorting.ts';
import markup from './pm-list-page.html?raw';
import { offerUnscheduled } from './unscheduled-task.ts';
import { keepView, readView, type View } from './view.ts';
import './pm-list-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePMList: {
      readonly list: ListName;
      /** The user looks for one that another record is to refer to. */
      readonly isPicked?: boolean;
      /** For the list of one machine. */
      readonly equipment?: MachineOfBuilding;
    };
  }
  interface Answers {
    pagePMList: PickedTask;
  }
}

export function pagePMListLoaded(place: Place<'pagePMList'>): void {
  const { list, equipment } = place.args;
  getDOM('PMListTitle').textContent = LISTS[list].title(getPMO());
  show('eqAccordian2', equipment !== undefined);
  if (equipment) void offerUnscheduled(getDOM('eqAccordian2'), equipment, place);
}

export async function pagePMListShown(visit: Visit<'pagePMList'>): Promise<void> {
  const { signal, args, answer } = visit;
  const { list, isPicked = false, equipment } = args;
  const isMine = list === 'mine';
  const [content, spinner] = [getDOM('pmListContent'), getDOM('pmLoading2')];
  refreshIndicator('refreshIndicatorPMLists', 'pms', signal, () => source().renew(true));
  const only = await onlyBuilding();
  let [view, offered] = await offerFilters(LISTS[list].filters, await readView(list));
  let showing = new AbortController();

  /** Only the server can look for tasks. Without it, the user's own are shown whole. */
  const canFilter = () => isOnline() && !(isMine && getPMO().syncMode === 'ON-DEMAND');

  const isFiltered = () => LISTS[list].filters.some((field) => view[field] !== '0');

  function source() {
    if (isMine && !(isFiltered() && canFilter())) return { rows: myPMTasks, renew: renewMyPMTasks };
    const filters = { ...view, buildingId: view.buildingId === '0' ? only : view.buildingId };
    const question = { list, parameters: LISTS[list].parameters(filters, equipment?.id ?? '') };
    return {
      rows: answers[list].to(questionText(question)),
      renew: (isAskedFor?: boolean) => renewAnswer(question, isAskedFor),
    };
  }

  async function lookFor(changes: Partial<Filters>, redraw: () => void): Promise<void> {
    const fault = await whyNotNow();
    if (fault) {
      redraw();
      return nalert(fault);
    }
    view = { ...view, ...changes };
    await keepView(list, view);
    offered = await rowsFor(LISTS[list].filters, view);
    await open();
  }

  function sort(changes: Partial<View>, redraw: () => void): void {
    view = { ...view, ...changes };
    redraw();
    void keepView(list, view);
  }

  async function openTask({ serviceRequestId: id }: PMTaskRow): Promise<void> {
    await checkForServerUpdates('pms');
    // That may take a while, and they may have gone elsewhere.
    if (signal.aborted) return;
    if (isPicked) {
      const picked = await ask('pagePMEdit', { id, isPicked });
      if (picked) await answer(picked);
    } else await transition('pagePMEdit', { id });
  }

  async function open(): Promise<void> {
    if (signal.aborted) return;
    showing.abort();
    showing = new AbortController();
    const { rows, renew } = source();
    await showList(
      {
        id: 'pmList',
        noun: 'PM tasks',
        needsNetwork: !isMine,
        rows: withClocks(rows),
        renew: () => renew(),
        controls: (redraw) =>
          html`<div class="filters" id="pmFilterList">
            ${
              canFilter()
                ? filterFields(offered, view, (changes) => lookFor(changes, redraw))
                : nothing
            }
            ${isMine ? sortFields(view, (changes) => sort(changes, redraw)) : nothing}
          </div>`,
        arrange: (tasks) => (isMine ? sortTasks(tasks, view) : tasks),
        idOf: ({ serviceRequestId }) => serviceRequestId,
        row: (task, place, scene) => listRow(task, place, scene, () => openTask(task)),
      },
      content,
      (isLoading) => show(spinner, isLoading),
      AbortSignal.any([signal, showing.signal]),
    );
  }

  onOnline(() => {
    if (isMine && isFiltered()) void open();
  }, signal);
  await open();
}

/** Why the server can't look for anything else at the moment. */
async function whyNotNow(): Promise<string | undefined> {
  if (!(await getIsOnline())) return STRINGS.REQUIRES_NETWORK;
  const isWaiting = getPMO().syncMode === 'ON-DEMAND' && (await hasCallsInstant());
  return isWaiting ? STRINGS.FILTER_UNAVAILABLE : undefined;
}

function sortFields({ sortingPmType, isDesc }: View, sort: (changes: Partial<View>) => void) {
  const fields = Object.keys(SORTS) as (keyof typeof SORTS)[];
  return html`<div class="sorting">
    ${choice({
      id: 'sorting-pm-type',
      label: 'Order',
      isPlain: true,
      rows: fields,
      chosen: sortingPmType,
      textOf: (field) => SORTS[field],
      choose: (field) => sort({ sortingPmType: field }),
    })}
    <button
      id="pm-sorting-container-right"
      class=${isDesc ? 'descending' : ''}
      @click=${() => sort({ isDesc: !isDesc })}
    >
      ${icon('sort', isDesc ? 'Latest first' : 'Earliest first')}
    </button>
  </div>`;
}
