/**
 * One list of work orders at a time. What the device has is there at once; it is filtered and sorted
 * whole before the first fifty are shown, so that nothing urgent stays out of reach.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { getDropdownVal, populateDropdown } from '../../kit/controls/dropdowns.ts';
import type { Visit } from '../../kit/pages.ts';
import { empty, loading, unavailable } from '../../kit/views/states.ts';
import { bindRefreshIndicator, showRefreshIndicator } from '../../records/refresh-indicator.ts';
import { onUnsent } from '../../records/unsent.ts';
import { watch } from '../../records/watch.ts';
import { onCounters } from '../../sync/counters.ts';
import { updateViaReqWithOffline } from '../loaders.ts';
import type { WorkOrderRow } from '../work-order.ts';
import { choicesFor, choose } from './choices.ts';
import { listRow } from './list-row.ts';
import { openedList } from './lists.ts';
import { sortRows, SORTS } from './sorting.ts';
import markup from './wo-list-page.html?raw';
import './wo-list-page.css';

export { markup };

/** Rows on screen at most. */
const SHOWN = 50;

export function pageWOListLoaded(): void {
  bindRefreshIndicator('refreshIndicatorWOLists', 'workorders');
}

export async function pageWOListShown({ backwards, signal }: Visit): Promise<void> {
  // Nobody must tap a row of the list that was open before.
  if (!backwards) render(nothing, getDOM('woList'));
  const { name, title, source, hasBuildingFilter } = openedList();
  const session = getPMO();
  const buildings = await getPartialBuildingList('names');
  if (signal.aborted) return;

  /** Undefined while the list has never been loaded. */
  let all: readonly WorkOrderRow[] | undefined;
  let unsent: ReadonlySet<string> = new Set();
  let isLoading = true;

  function draw(): void {
    const { sort, buildingId } = choicesFor(name);
    const building = buildings.find((one) => one.buildingId === buildingId)?.buildingName.trim();
    const rows = (all ?? []).filter(
      ({ buildingName }) => building === undefined || buildingName.trim() === building,
    );
    const scene = { mustAcknowledge: session.mustAcknowledge, now: Date.now(), unsent };
    render(
      repeat(
        sortRows(rows, sort, scene).slice(0, SHOWN),
        ({ serviceRequestId }) => serviceRequestId,
        (order, place) => listRow(order, place, scene),
      ),
      getDOM('woList'),
    );
    show('woList', rows.length > 0);
    render(below(rows.length), getDOM('woListMessage'));
    show('loading_0', isLoading && all !== undefined);
  }

  function below(count: number): unknown {
    if (count >= SHOWN) return html`<p id="message_1000">${STRINGS.ONLINE_MESSAGE}</p>`;
    if (count > 0) return nothing;
    if (all) return empty({ title: STRINGS.NONE_FOUND });
    if (isLoading) return loading('Loading work orders');
    return unavailable({
      title: 'Not on this device yet',
      text: 'These work orders come with the next refresh that reaches the server.',
    });
  }

  getDOM('WOListTitle').textContent = title;
  show('divFilterBuilding', hasBuildingFilter(session) && buildings.length > 1);
  populateDropdown({
    src: 'ddFilterBuilding',
    elements: [
      { buildingId: '0', buildingName: `-- All ${session.referToBuildingAsPlural} --` },
      ...buildings,
    ],
    idField: 'buildingId',
    labelField: 'buildingName',
    defaultValue: choicesFor(name).buildingId,
  });
  bindEvent('ddFilterBuilding', 'change', () => {
    choose(name, { buildingId: getDropdownVal('ddFilterBuilding') as string });
    draw();
  });
  populateDropdown({
    src: 'ddSortByDate',
    elements: SORTS.map((label, id) => ({ id, name: label })),
    defaultValue: choicesFor(name).sort,
  });
  bindEvent('ddSortByDate', 'change', () => {
    choose(name, { sort: getDropdownVal('ddSortByDate') as number });
    draw();
  });

  onCounters((counters) => {
    showRefreshIndicator('refreshIndicatorWOLists', 'workorders', counters);
  }, signal);
  void onUnsent((keys) => {
    unsent = keys;
    draw();
  }, signal);
  await watch(
    source.rows,
    (list) => {
      all = list;
      draw();
    },
    signal,
  );
  try {
    await updateViaReqWithOffline(source);
  } finally {
    isLoading = false;
    if (!signal.aborted) draw();
  }
}
