/** What is out of service, since when and until when. */
import { html, nothing } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { showList } from '../../records/list/list.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { renewImpairments } from '../loaders.ts';
import {
  getLastImpairmentType,
  impairmentsList,
  impairmentTypes,
  setLastImpairmentType,
} from '../repository.ts';
import { chosenIn, matches, offersFor, type Chosen } from './filters.ts';
import markup from './impairments-page.html?raw';
import { listRow } from './list-row.ts';
import { keepView, readView, type View } from './view.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageImpairments: void;
  }
}

const FILTERS = [
  ['status', 'ddStatusImp', 'STATUS'],
  ['building', 'ddBuildingImp', 'BUILDING'],
  ['assignee', 'ddAssigneeImp', 'ASSIGNEE'],
  ['type', 'ddTypeImp', 'IMPAIRMENT TYPE'],
] as const;

export async function pageImpairmentsShown({ signal }: Visit<'pageImpairments'>): Promise<void> {
  const [content, spinner] = [getDOM('impListContent'), getDOM('impLoading2')];
  refreshIndicator('refreshIndicatorImpairmentsList', 'impairments', signal);
  bindEvent('btnCreateImpairment', 'click', () => transition('pageImpairmentCreate'));

  const [buildings, assignees, types] = await Promise.all([
    getPartialBuildingList('namesForImpairments'),
    getPartialBuildingList('assignees'),
    impairmentTypes.read(),
  ]);
  const session = getPMO();
  let view = await readView();
  const offers = () => offersFor(view.building, { buildings, assignees, types, session });

  function change(changes: Partial<View>, redraw: () => void): void {
    view = { ...view, ...changes };
    keepView(changes);
    redraw();
  }

  async function filter(name: keyof Chosen, id: string, redraw: () => void): Promise<void> {
    if (name === 'type') void setLastImpairmentType(id);
    if (name !== 'building') return change({ [name]: id }, redraw);
    void setLastAccessedBuilding(id);
    // Other people work there, and other types are offered.
    const type = await getLastImpairmentType();
    change({ building: id, assignee: session.lprty, type }, redraw);
  }

  function controls(redraw: () => void) {
    const offered = offers();
    const chosen = chosenIn(offered, view);
    const { areFiltersHidden } = view;
    const toggle = () => change({ areFiltersHidden: !areFiltersHidden }, redraw);
    return html`<button class="plain" aria-expanded=${!areFiltersHidden} @click=${toggle}>
        ${areFiltersHidden ? 'Show Filters' : 'Hide Filters'}
      </button>
      ${
        areFiltersHidden
          ? nothing
          : html`<div class="filters">
              ${FILTERS.map(([name, id, label]) =>
                choice({
                  id,
                  label,
                  isPlain: true,
                  rows: offered[name],
                  chosen: offered[name].find((one) => one.id === chosen[name]),
                  choose: (one) => filter(name, one.id, redraw),
                }),
              )}
            </div>`
      }`;
  }

  await showList(
    {
      id: 'impList',
      noun: 'impairments',
      rows: impairmentsList,
      renew: renewImpairments,
      controls,
      canGrow: true,
      arrange(rows) {
        const chosen = chosenIn(offers(), view);
        return rows.filter((one) => matches(one, chosen));
      },
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: listRow,
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
