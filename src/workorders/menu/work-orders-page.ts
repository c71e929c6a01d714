/** The way into work orders: the lists that the user may open, and how much is in each. */
import { html, nothing, render } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show, tap } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import {
  bindRefreshIndicator,
  showRefreshIndicator,
  waitingBadges,
} from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { onCounters, type Counters } from '../../sync/counters.ts';
import { LISTS, openList, type ListName } from '../list/lists.ts';
import { updateViaReqWithOffline } from '../loaders.ts';
import markup from './work-orders-page.html?raw';

export { markup };

/** `badge` begins the ids of its badges, `counter` names what waits on either side. */
const ENTRIES = [
  {
    list: 'mine',
    id: 'btnMyWorkOrders',
    label: 'My Work Orders',
    countId: 'myWorkOrdersCount',
    badge: 'my_workorders',
    counter: 'workorders',
  },
  {
    list: 'unassigned',
    id: 'btnUnassignedWorkOrders',
    label: 'Unassigned Work Orders',
    countId: 'unassignedWorkOrdersCount',
    badge: 'un_workorders',
    counter: 'workorders_unassigned',
  },
] as const;

export function pageWorkOrdersLoaded(): void {
  bindRefreshIndicator('refreshIndicatorWOQuickLists', 'workorders');
}

export async function pageWorkOrdersShown({ signal }: Visit): Promise<void> {
  const { vendorEmployee, syncMode } = getPMO();
  const sizes: Partial<Record<ListName, number>> = vendorEmployee ? { unassigned: 0 } : {};
  let counters: Counters | undefined;

  function draw(): void {
    render(ENTRIES.map(entry), getDOM('woQuickLists'));
  }

  function entry({ list, id, label, countId, badge, counter }: (typeof ENTRIES)[number]) {
    const waits = syncMode === 'ON-DEMAND' && counters;
    return html`<li>
      <button
        class="row more"
        id=${id}
        ?disabled=${vendorEmployee && list !== 'mine'}
        @click=${tap(() => openList(list))}
      >
        <span class="row-what"><span class="row-title">${label}</span></span>
        ${
          waits
            ? waitingBadges(badge, {
                uploads: waits.uploads[counter] ?? 0,
                downloads: waits.downloads[counter] ?? 0,
              })
            : nothing
        }
        <span class="count" id=${countId}>${sizes[list] ?? '...'}</span>
      </button>
    </li>`;
  }

  onCounters((now) => {
    counters = now;
    showRefreshIndicator('refreshIndicatorWOQuickLists', 'workorders', now);
    draw();
  }, signal);
  const lists = [LISTS.mine, ...(vendorEmployee ? [] : [LISTS.unassigned])];
  for (const { name, source } of lists) {
    const showSize = (list: readonly unknown[] | undefined) => {
      if (list) sizes[name] = list.length;
      draw();
    };
    await watch(source.rows, showSize, signal);
  }

  show('loading_00', syncMode === 'AUTO');
  try {
    for (const { source } of lists) {
      await updateViaReqWithOffline(source);
      if (signal.aborted) return;
    }
  } finally {
    if (!signal.aborted) show('loading_00', false);
  }
}
