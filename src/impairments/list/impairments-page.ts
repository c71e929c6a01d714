/** The page with the list of impairments. */
import { html } from 'lit-html';
import { getPartialBuildingList, getSummaryTag } from '../../buildings/buildings.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { filtered } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import type { ImpairmentRow } from '../impairment.ts';
import { renewImpairments } from '../loaders.ts';
import { impairmentsList } from '../repository.ts';
import { FILTERS, matching, type Name } from './filters.ts';
import markup from './impairments-page.html?raw';
import { listRow } from './list-row.ts';
import { withOwn } from './own.ts';
import { keepIds, readIds } from './view.ts';
import './impairments-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageImpairments: void;
  }
}

export async function pageImpairmentsShown({ signal }: Visit<'pageImpairments'>): Promise<void> {
  const [content, spinner] = [getDOM('impListContent'), getDOM('impLoading2')];
  refreshIndicator('refreshIndicatorImpairmentsList', 'impairments', signal);
  bindEvent('btnCreateImpairment', 'click', () => transition('pageImpairmentCreate'));
  const buildings = {
    keys: [getSummaryTag('namesForImpairments')],
    read: () => getPartialBuildingList('namesForImpairments'),
  };
  void watch(
    buildings,
    (all) => {
      const isSomewhere = all.some(({ hasImpairmentModule }) => hasImpairmentModule);
      show('impListActions', isSomewhere);
    },
    signal,
  );

  const { fields, rows, renew, hint } = await filtered<Name, ImpairmentRow>(
    {
      filters: FILTERS,
      ids: await readIds(),
      keep: keepIds,
      source: (chosen) => ({
        rows: impairmentsList.shown(matching(chosen)),
        renew: renewImpairments,
      }),
    },
    signal,
  );
  await showList(
    {
      id: 'impList',
      noun: 'impairments',
      ...withOwn(rows),
      hint,
      renew: () => renew(),
      controls: (_, again) =>
        html`<details id="impFilters" open>
          <summary><span>Show Filters</span><span>Hide Filters</span></summary>
          <div class="filters">${fields(again)}</div>
        </details>`,
      canGrow: () => true,
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: listRow,
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
