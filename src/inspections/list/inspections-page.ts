/** The list of the user's own inspections or, with a network, of all that they may see. */
import { html } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import { filtered, type Filter } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import { openRow } from '../../records/list/open-row.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { withClocks } from '../../timer/marked.ts';
import { offerNew } from '../create/offer-new.ts';
import { onArriving, withArriving } from '../arriving.ts';
import type { InspectionRow } from '../inspection.ts';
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

type FilterName = 'inspListType';

/** Vendors see only their own. */
function typeFilter(): Filter {
  const mine = { id: '0', name: 'My Inspections' };
  const all = { id: 'all', name: 'All Inspections' };
  return {
    id: 'inspList_BOFILTER_inspListType',
    label: 'Show',
    rows: getPMO().vendorEmployee ? [mine] : [mine, all],
  };
}

export async function pageInspectionsShown({ signal }: Visit<'pageInspections'>): Promise<void> {
  const [content, spinner] = [getDOM('inspListContent'), getDOM('inspLoading2')];
  offerNew(signal);
  const { fields, rows, renew, needsNetwork } = await filtered<FilterName, InspectionRow>(
    {
      filters: { inspListType: typeFilter },
      ids: viewSettingsFor('inspections list', {}),
      keep: (changes) => saveViewSettings('inspections list', changes),
      source: ({ inspListType }) =>
        inspListType
          ? { rows: allInspections.shown(), renew: renewAllInspections, needsNetwork: true }
          : { rows: myInspections.shown(), renew: renewMyInspections },
    },
    signal,
  );
  if (signal.aborted) return;
  refreshIndicator('refreshIndicatorInspectionsList', 'inspections', signal, () =>
    needsNetwork() ? renew(true) : undefined,
  );

  const open = ({ serviceRequestId: id }: ShownRow) =>
    openRow('inspections', ['pageInspEdit', { id }], signal);

  await showList<ShownRow>(
    {
      id: 'inspList',
      noun: 'inspections',
      needsNetwork,
      canGrow: () => !needsNetwork(),
      rows: withClocks(rows),
      renew: () => renew(),
      controls: (_, again) => html`<div class="filters" id="inspFilterList">${fields(again)}</div>`,
      arrange: (stored) => withArriving(stored, rows.keys),
      redrawOn: onArriving,
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (inspection, index, props) => listRow(inspection, index, props, () => open(inspection)),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
