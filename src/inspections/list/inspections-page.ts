/** The user's own inspections, and with a network all others that they may see. */
import { html, nothing } from 'lit-html';
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { choicesFor, choose } from '../../records/list/choices.ts';
import { showList } from '../../records/list/list.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { withClocks } from '../../timer/marked.ts';
import { arrivingIn, onArriving } from '../arriving.ts';
import { renewAllInspections, renewMyInspections } from '../loaders.ts';
import { allInspections, myInspections } from '../repository.ts';
import markup from './inspections-page.html?raw';
import { listRow, type ShownRow } from './list-row.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageInspections: void;
  }
}

const LISTS = {
  my: { name: 'My Inspections', rows: myInspections, renew: renewMyInspections },
  all: { name: 'All Inspections', rows: allInspections, renew: renewAllInspections },
} as const;
type ListType = keyof typeof LISTS;
const TYPES = Object.keys(LISTS) as ListType[];

const shownType = () =>
  choicesFor<{ type: ListType }>('inspections inspListType', { type: 'my' }).type;

export async function pageInspectionsShown({ signal }: Visit<'pageInspections'>): Promise<void> {
  const [content, spinner] = [getDOM('inspListContent'), getDOM('inspLoading2')];
  refreshIndicator('refreshIndicatorInspectionsList', 'inspections', signal, () =>
    shownType() === 'all' ? renewAllInspections() : undefined,
  );
  let showing = new AbortController();

  async function showType(type: ListType, redraw: () => void): Promise<void> {
    if (getPMO().syncMode === 'ON-DEMAND' && (await hasCallsInstant())) {
      redraw();
      return nalert(STRINGS.FILTER_UNAVAILABLE);
    }
    choose('inspections inspListType', { type });
    await open();
  }

  /** Without a network the way back to their own is left. */
  const typeField = (redraw: () => void) =>
    getPMO().vendorEmployee || !(isOnline() || shownType() === 'all')
      ? nothing
      : html`<div class="filters" id="inspFilterList">
          ${choice({
            id: 'inspList_BOFILTER_inspListType',
            label: 'Show',
            isPlain: true,
            rows: TYPES,
            chosen: shownType(),
            textOf: (type) => LISTS[type].name,
            choose: (type) => showType(type, redraw),
          })}
        </div>`;

  async function openInspection({ serviceRequestId: id }: ShownRow): Promise<void> {
    await checkForServerUpdates('inspections');
    // That may take a while, and they may have gone elsewhere.
    if (!signal.aborted) await transition('pageInspEdit', { id });
  }

  async function open(): Promise<void> {
    if (signal.aborted) return;
    showing.abort();
    showing = new AbortController();
    const ended = AbortSignal.any([signal, showing.signal]);
    const type = shownType();
    const { rows, renew } = LISTS[type];
    let redrawList = () => {};
    onArriving(() => redrawList(), ended);
    await showList<ShownRow>(
      {
        id: 'inspList',
        noun: 'inspections',
        needsNetwork: type === 'all',
        canGrow: type === 'my',
        rows: withClocks(rows),
        renew: () => renew(),
        controls(redraw) {
          redrawList = redraw;
          return typeField(redraw);
        },
        arrange: (stored) => [...stored, ...arrivingIn(rows.key)],
        idOf: ({ serviceRequestId }) => serviceRequestId,
        row: (inspection, place, scene) =>
          listRow(inspection, place, scene, () => openInspection(inspection)),
      },
      content,
      (isLoading) => show(spinner, isLoading),
      ended,
    );
  }

  await open();
}
