/** The page that shows one of the lists of PM tasks. */
import { html, nothing } from 'lit-html';
import { isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { ask, transition, type OpenPage, type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { filtered } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import type { MachineOfBuilding, PickedTask } from '../../records/module-links.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { withClocks } from '../../timer/marked.ts';
import { lookUpPMTasks, renewMyPMTasks } from '../loaders.ts';
import type { PMTaskRow } from '../pm-task.ts';
import { myPMTasks } from '../repository.ts';
import type { FilterName } from './filters.ts';
import { listRow } from './list-row.ts';
import { LISTS, type TaskListName } from './lists.ts';
import { SORTS, sortTasks, type Sort } from './sorting.ts';
import markup from './pm-list-page.html?raw';
import { offerUnscheduled } from './unscheduled-task.ts';
import { keepView, readView, type View } from './view.ts';
import './pm-list-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePMList: {
      readonly list: TaskListName;
      /** Whether the user is picking a task for another record. */
      readonly isPicking?: boolean;
      /** For the list of one machine. */
      readonly equipment?: MachineOfBuilding;
    };
  }
  interface Answers {
    pagePMList: PickedTask;
  }
}

export function pagePMListLoaded(opened: OpenPage<'pagePMList'>): void {
  const { list, equipment } = opened.args;
  getDOM('PMListTitle').textContent = LISTS[list].title(getPMO());
  show('eqAccordian2', equipment !== undefined);
  if (equipment) void offerUnscheduled(getDOM('eqAccordian2'), equipment, opened);
}

export async function pagePMListShown(visit: Visit<'pagePMList'>): Promise<void> {
  const { signal, args, answer } = visit;
  const { list, isPicking = false, equipment } = args;
  const isMine = list === 'mine';
  const [content, spinner] = [getDOM('pmListContent'), getDOM('pmLoading2')];
  let view = await readView(list);

  /** Only the server can filter tasks. Without it, all of the user's own are shown. */
  const canFilter = () => isOnline() && !(isMine && getPMO().syncMode === 'ON-DEMAND');

  function change(changes: Partial<View>): Promise<void> {
    view = { ...view, ...changes };
    return keepView(list, view);
  }

  const { filters, parameters } = LISTS[list];
  const { fields, rows, renew, needsNetwork, hint } = await filtered<FilterName, PMTaskRow>(
    {
      filters,
      ids: view,
      keep: change,
      source: (chosen, isNarrowed) =>
        isMine && !(isNarrowed && canFilter())
          ? { rows: myPMTasks, renew: renewMyPMTasks }
          : lookUpPMTasks(list, parameters(chosen, equipment?.id ?? '')),
    },
    signal,
  );
  if (signal.aborted) return;
  refreshIndicator('refreshIndicatorPMLists', 'pms', signal, () => renew(true));

  function sort(changes: Partial<Sort>, redraw: () => void): void {
    void change(changes);
    redraw();
  }

  async function openTask({ serviceRequestId: id }: PMTaskRow): Promise<void> {
    await checkForServerUpdates('pms');
    // The user may have left the list meanwhile.
    if (signal.aborted) return;
    if (isPicking) {
      const picked = await ask('pagePMEdit', { id, isPicking });
      if (picked) await answer(picked);
    } else await transition('pagePMEdit', { id });
  }

  await showList(
    {
      id: 'pmList',
      noun: 'PM tasks',
      needsNetwork,
      hint,
      rows: withClocks(rows),
      renew: () => renew(),
      controls: (redraw, again) =>
        html`<div class="filters" id="pmFilterList">
          ${canFilter() ? fields(again) : nothing}
          ${isMine ? sortFields(view, (changes) => sort(changes, redraw)) : nothing}
        </div>`,
      arrange: (tasks) => (isMine ? sortTasks(tasks, view) : tasks),
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (task, index, props) => listRow(task, index, props, () => openTask(task)),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}

function sortFields({ sortingPmType, isDesc }: Sort, sort: (changes: Partial<Sort>) => void) {
  const fields = Object.keys(SORTS) as (keyof typeof SORTS)[];
  return html`<div class="sorting">
    ${choice({
      id: 'sorting-pm-type',
      label: 'Order',
      isLabelHidden: true,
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
