/** The menu of work orders: the lists that the user may open, with their sizes. */
import { html, nothing, render } from 'lit-html';
import { isOneBuildingUser } from '../../buildings/buildings.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { getDOM, show, tap } from '../../kit/controls/binding.ts';
import { protectOnlineLink } from '../../kit/controls/online-links.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { painted } from '../../kit/painted.ts';
import { refreshIndicator, waitingBadges } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { onCounters, type Counters } from '../../sync/counters.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { bindCreateButton } from '../create/create-button.ts';
import type { OrderListName } from '../list/lists.ts';
import { MINE, UNASSIGNED, updateViaReqWithOffline } from '../loaders.ts';
import markup from './work-orders-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageWorkOrders: void;
  }
}

/** `badge` is the first part of the ids of the entry's badges, `counter` the name of its counters. */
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

const LOOKED_UP: readonly {
  readonly list: OrderListName;
  readonly id: string;
  readonly by: (session: Session) => string;
}[] = [
  { list: 'byTenant', id: 'btnWorkOrdersByTenant', by: ({ referToTenantAs }) => referToTenantAs },
  { list: 'byLocation', id: 'btnWorkOrdersByBuilding', by: () => 'Location' },
  { list: 'byIssueType', id: 'btnWorkOrdersByIssueType', by: () => 'Issue Type' },
  { list: 'byAssignee', id: 'btnWorkOrdersByAssignee', by: () => 'Assignee' },
];

export function pageWorkOrdersLoaded(): void {
  bindCreateButton('btnNewWO');
}

export async function pageWorkOrdersShown({ signal }: Visit<'pageWorkOrders'>): Promise<void> {
  refreshIndicator('refreshIndicatorWOQuickLists', 'workorders', signal);
  const session = getPMO();
  const { vendorEmployee, syncMode } = session;
  const sizes: { mine?: number; unassigned?: number } = vendorEmployee ? { unassigned: 0 } : {};
  let counters: Counters | undefined;
  const holder = getDOM('woQuickLists');
  const hasOneBuilding = await isOneBuildingUser();
  if (signal.aborted) return;
  const lookedUp = LOOKED_UP.filter(({ list }) => list !== 'byLocation' || !hasOneBuilding);

  function draw(): void {
    render([ENTRIES.map(entry), lookedUp.map(lookedUpEntry)], holder);
  }

  function lookedUpEntry({ list, id, by }: (typeof LOOKED_UP)[number]) {
    return html`<li>
      <button
        class="row more ${isOnline() ? '' : 'offline'}"
        id=${id}
        ?disabled=${vendorEmployee}
        @click=${tap(() => protectOnlineLink(() => transition('pageWOList', { list })))}
      >
        <span class="row-what"><span class="row-title">Work Orders by ${by(session)}</span></span>
      </button>
    </li>`;
  }

  function entry({ list, id, label, countId, badge, counter }: (typeof ENTRIES)[number]) {
    const waits = syncMode === 'ON-DEMAND' && counters;
    return html`<li>
      <button
        class="row more"
        id=${id}
        ?disabled=${vendorEmployee && list !== 'mine'}
        @click=${tap(() => transition('pageWOList', { list }))}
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

  draw();
  onOnline(draw, signal);
  onCounters((now) => {
    counters = now;
    draw();
  }, signal);
  const lists = { mine: MINE, ...(!vendorEmployee && { unassigned: UNASSIGNED }) };
  for (const [name, { rows }] of Object.entries(lists)) {
    // Counting may read thousands of rows, so the page is drawn first.
    await painted();
    if (signal.aborted) return;
    const showSize = (list: readonly unknown[] | undefined) => {
      if (list) sizes[name as keyof typeof sizes] = list.length;
      draw();
    };
    await watch(rows, showSize, signal);
  }

  await keepFresh(async () => {
    show('loading_00', syncMode === 'AUTO');
    try {
      for (const list of Object.values(lists)) {
        await updateViaReqWithOffline(list);
        if (signal.aborted) return;
      }
    } finally {
      if (!signal.aborted) show('loading_00', false);
    }
  }, signal);
}
