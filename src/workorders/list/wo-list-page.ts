/** One of the lists of work orders. */
import { html, nothing } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Place, Visit } from '../../kit/pages.ts';
import { choicesFor, choose } from '../../records/list/choices.ts';
import { showList } from '../../records/list/list.ts';
import { bindRefreshIndicator, showRefreshIndicator } from '../../records/refresh-indicator.ts';
import { onCounters } from '../../sync/counters.ts';
import { withClocks } from '../../timer/marked.ts';
import { updateViaReqWithOffline } from '../loaders.ts';
import { listRow } from './list-row.ts';
import { LISTS, type ListName } from './lists.ts';
import { sortRows, SORTS } from './sorting.ts';
import markup from './wo-list-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageWOList: { readonly list: ListName };
  }
}

export function pageWOListLoaded({ args }: Place<'pageWOList'>): void {
  getDOM('WOListTitle').textContent = LISTS[args.list].title;
  bindRefreshIndicator('refreshIndicatorWOLists', 'workorders');
}

export async function pageWOListShown({ args, signal }: Visit<'pageWOList'>): Promise<void> {
  const { source, hasBuildingFilter } = LISTS[args.list];
  const [content, spinner] = [getDOM('woListContent'), getDOM('loading_0')];
  onCounters((counters) => {
    showRefreshIndicator('refreshIndicatorWOLists', 'workorders', counters);
  }, signal);

  const session = getPMO();
  const buildings = [
    { buildingId: '0', buildingName: `-- All ${session.referToBuildingAsPlural} --` },
    ...(await getPartialBuildingList('names')),
  ];
  const chosen = () => {
    const { buildingId, sort } = choicesFor(args.list, { buildingId: '0', sort: SORTS[0] });
    return { sort, building: buildings.find((one) => one.buildingId === buildingId) };
  };

  await showList(
    {
      id: 'woList',
      noun: 'work orders',
      rows: withClocks(source.rows),
      renew: () => updateViaReqWithOffline(source),
      controls: (redraw) =>
        html`<div class="filters" id="paramList">
          ${
            hasBuildingFilter(session) && buildings.length > 2
              ? choice({
                  id: 'ddFilterBuilding',
                  label: 'Building',
                  isPlain: true,
                  rows: buildings,
                  chosen: chosen().building,
                  textOf: ({ buildingName }) => buildingName,
                  choose({ buildingId }) {
                    choose(args.list, { buildingId });
                    redraw();
                  },
                })
              : nothing
          }
          ${choice({
            id: 'ddSortByDate',
            label: 'Order',
            isPlain: true,
            rows: SORTS,
            chosen: chosen().sort,
            textOf: (sort) => sort,
            choose(sort) {
              choose(args.list, { sort });
              redraw();
            },
          })}
        </div>`,
      arrange(rows, now) {
        const { building = buildings[0]!, sort } = chosen();
        const inBuilding = rows.filter(
          ({ buildingName }) =>
            building.buildingId === '0' || buildingName.trim() === building.buildingName.trim(),
        );
        return sortRows(inBuilding, sort, { mustAcknowledge: session.mustAcknowledge, now });
      },
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (order, place, scene) => listRow(order, place, scene, signal),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
