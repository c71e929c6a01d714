/** One of the lists of work orders. */
import { html, render } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Place, Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { choicesFor, choose } from '../../records/list/choices.ts';
import { showList } from '../../records/list/list.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { withClocks } from '../../timer/marked.ts';
import { bindCreateButton } from '../create/create-button.ts';
import { listRow } from './list-row.ts';
import { isPicked, titleOf, type ListName } from './lists.ts';
import type { Chosen } from './picked/filters.ts';
import { pickedList } from './picked/picked-list.ts';
import { sortRows, SORTS, type Sort } from './sorting.ts';
import { offlineList } from './offline-list.ts';
import markup from './wo-list-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageWOList: {
      readonly list: ListName;
      /** What a list that the server picks begins with, such as the place behind a door. */
      readonly chosen?: Partial<Chosen>;
    };
  }
}

export function pageWOListLoaded({ args: { list, chosen } }: Place<'pageWOList'>): void {
  getDOM('WOListTitle').textContent = titleOf(list, getPMO());
  bindCreateButton('btnNewWO2');
  render(icon('add', 'Create New Request'), getDOM('btnNewWO2'));
  if (chosen) choose(`workorders ${list}`, chosen);
}

export async function pageWOListShown({
  args: { list },
  signal,
}: Visit<'pageWOList'>): Promise<void> {
  const [content, spinner] = [getDOM('woListContent'), getDOM('loading_0')];
  refreshIndicator('refreshIndicatorWOLists', 'workorders', signal);

  const session = getPMO();
  const { mustAcknowledge } = session;
  const shown = isPicked(list)
    ? await pickedList(list, session)
    : await offlineList(list, session, signal);
  const sort = () => choicesFor<{ sort: Sort }>(`workorders ${list}`, { sort: SORTS[0] }).sort;

  await showList(
    {
      id: 'woList',
      noun: 'work orders',
      rows: withClocks(shown.rows),
      renew: shown.renew,
      needsNetwork: isPicked(list),
      controls: (redraw, renew) =>
        html`<div class="filters" id="paramList">
          ${shown.filters(isPicked(list) ? renew : redraw)}
          ${choice({
            id: 'ddSortByDate',
            label: 'Order',
            isPlain: true,
            rows: SORTS,
            chosen: sort(),
            textOf: (one) => one,
            choose(one) {
              choose(`workorders ${list}`, { sort: one });
              redraw();
            },
          })}
        </div>`,
      arrange: (rows, now) => sortRows(shown.arrange(rows), sort(), { mustAcknowledge, now }),
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (order, place, scene) => listRow(order, place, scene, () => shown.open(order)),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
