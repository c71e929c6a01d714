/** The page that shows one of the lists of work orders. */
import { html, render } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { type OpenPage, type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import { filtered, type Ids } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import { openRow } from '../../records/list/open-row.ts';
import { open } from '../../records/modules.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { withClocks } from '../../timer/marked.ts';
import { bindCreateButton } from '../create/create-button.ts';
import type { WorkOrderRow } from '../work-order.ts';
import type { FilterName } from './filters.ts';
import { listRow } from './list-row.ts';
import { LISTS, type OrderListName } from './lists.ts';
import { sortRows, SORTS, type Sort } from './sorting.ts';
import { withStatus } from './with-status.ts';
import markup from './wo-list-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageWOList: {
      readonly list: OrderListName;
      /** The filters to begin with, such as the place of a scanned door. */
      readonly chosen?: Ids<FilterName>;
    };
  }
}

export function pageWOListLoaded({ args: { list, chosen } }: OpenPage<'pageWOList'>): void {
  getDOM('WOListTitle').textContent = LISTS[list].title(getPMO());
  bindCreateButton('btnNewWO2');
  render(icon('add', 'New Work Order'), getDOM('btnNewWO2'));
  if (chosen) saveViewSettings(`workorders ${list}`, chosen);
}

export async function pageWOListShown({
  args: { list },
  signal,
}: Visit<'pageWOList'>): Promise<void> {
  const [content, spinner] = [getDOM('woListContent'), getDOM('loading_0')];
  const session = getPMO();
  const { mustAcknowledge } = session;
  const { filters, source } = LISTS[list];
  const view = viewSettingsFor<Ids<FilterName> & { sort: Sort }>(`workorders ${list}`, {
    sort: SORTS[0],
  });
  let { sort } = view;
  const { fields, rows, renew, needsNetwork, hint } = await filtered<FilterName, WorkOrderRow>(
    {
      filters: filters(session),
      ids: view,
      keep: (changes) => saveViewSettings(`workorders ${list}`, changes),
      source,
    },
    signal,
  );
  if (signal.aborted) return;
  refreshIndicator('refreshIndicatorWOLists', 'workorders', signal, () => renew(true));

  async function openOrder({ serviceRequestId: id }: WorkOrderRow): Promise<void> {
    if (needsNetwork()) await open('workorders', id, { backHere: true });
    else await openRow('workorders', ['pageWOEdit', { id }], signal);
  }

  await showList(
    {
      id: 'woList',
      noun: 'work orders',
      rows: withClocks(withStatus(rows)),
      renew: () => renew(),
      needsNetwork,
      hint,
      controls: (redraw, again) =>
        html`<div class="filters" id="paramList">
          ${fields(again)}
          ${choice({
            id: 'ddSortByDate',
            label: 'Order',
            isLabelHidden: true,
            rows: SORTS,
            chosen: sort,
            textOf: (one) => one,
            choose(one) {
              sort = one;
              saveViewSettings(`workorders ${list}`, { sort });
              redraw();
            },
          })}
        </div>`,
      arrange: (orders, now) => sortRows(orders, sort, { mustAcknowledge, now }),
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (order, index, props) => listRow(order, index, props, () => openOrder(order)),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
