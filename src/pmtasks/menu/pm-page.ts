/** The menu of PM tasks. The user's own are on the device; the others are looked up on the server. */
import { html, nothing, render } from 'lit-html';
import { isOneBuildingUser } from '../../buildings/buildings.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show, tap } from '../../kit/controls/binding.ts';
import { protectOnlineLink } from '../../kit/controls/online-links.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { moduleLink } from '../../records/module-links.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { LISTS } from '../list/lists.ts';
import { renewMyPMTasks } from '../loaders.ts';
import { myPMTasks } from '../repository.ts';
import markup from './pm-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePM: void;
  }
}

const ENTRIES = [
  { list: 'mine', id: 'btnMyTasks' },
  { list: 'critical', id: 'btnCriticalPM' },
  { list: 'overdue', id: 'btnOverduePM' },
  { list: 'building', id: 'btnPMByBuilding' },
  { list: 'assignee', id: 'btnPMByAssignee' },
] as const;

export async function pagePMShown({ signal }: Visit<'pagePM'>): Promise<void> {
  refreshIndicator('refreshIndicatorPMQuickLists', 'pms', signal);
  const session = getPMO();
  const holder = getDOM('pmQuickLists');
  const spinner = getDOM('loadingPM');
  let count: number | undefined;

  // With only one building, the list by building would add nothing.
  const hidden = (await isOneBuildingUser()) ? 'building' : undefined;

  function entry({ list, id }: (typeof ENTRIES)[number]) {
    const isMine = list === 'mine';
    const open = () => transition('pagePMList', { list });
    return html`<li>
      <button
        class="row more ${isMine || isOnline() ? '' : 'offline'}"
        id=${id}
        ?disabled=${session.vendorEmployee && !isMine}
        @click=${tap(isMine ? open : () => protectOnlineLink(open))}
      >
        <span class="row-what"><span class="row-title">${LISTS[list].title(session)}</span></span>
        ${isMine ? html`<span class="count" id="myPMTasksCount">${count ?? '...'}</span>` : nothing}
      </button>
    </li>`;
  }

  function search() {
    const open = moduleLink('equipmentSearch');
    if (!open || session.vendorEmployee) return nothing;
    return html`<li id="QR_Container">
      <button class="row more" id="btnEquipmentSearch" @click=${tap(open)}>
        <span class="row-what"><span class="row-title">Equipment Search</span></span>
      </button>
    </li>`;
  }

  function draw(): void {
    if (signal.aborted) return;
    render([ENTRIES.filter(({ list }) => list !== hidden).map(entry), search()], holder);
  }

  onOnline(draw, signal);
  const showCount = (tasks: readonly unknown[] | undefined) => {
    count = tasks?.length;
    draw();
  };
  await watch(myPMTasks, showCount, signal);
  if (signal.aborted) return;
  await keepFresh(async () => {
    show(spinner, session.syncMode === 'AUTO');
    await renewMyPMTasks().finally(() => show(spinner, false));
  }, signal);
}
