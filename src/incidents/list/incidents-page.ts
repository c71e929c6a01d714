/** The page with the list of incidents, the newest first. */
import { html } from 'lit-html';
import { loadIncidentTemplates } from '../../forms/load-templates.ts';
import { templatesKey } from '../../forms/templates.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { buildingFilter } from '../../records/list/building-filter.ts';
import { filtered } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import { openRow } from '../../records/list/open-row.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import type { IncidentRow } from '../incident.ts';
import { renewIncidents } from '../loaders.ts';
import { allIncidents } from '../repository.ts';
import markup from './incidents-page.html?raw';
import { listRow } from './list-row.ts';
import { keepIds, readIds } from './view.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageIncidents: void;
  }
}

export async function pageIncidentsShown({ signal }: Visit<'pageIncidents'>): Promise<void> {
  const [content, spinner] = [getDOM('incListContent'), getDOM('incLoading2')];
  refreshIndicator('refreshIndicatorIncidentList', 'incidents', signal);
  bindEvent('btnNewInc', 'click', () => transition('pageNewInc'));
  // The user may report an incident next, which needs the organization's present questions.
  void quietly(
    renewList(templatesKey(), loadIncidentTemplates, { always: true, isAskedFor: true }),
  );

  const { fields, rows, renew, hint } = await filtered<'building', IncidentRow>(
    {
      filters: { building: () => buildingFilter('incList_BOFILTER_buildingId') },
      ids: readIds(),
      keep: keepIds,
      source: ({ building }) => ({
        rows: allIncidents.shown(({ buildingId }) => !building || buildingId === building.id),
        renew: renewIncidents,
      }),
    },
    signal,
  );

  const open = ({ serviceRequestId: id }: IncidentRow) =>
    openRow('incidents', ['pageIncEdit', { id }], signal);

  await showList(
    {
      id: 'incList',
      noun: 'incidents',
      rows,
      hint,
      renew: () => renew(),
      controls: (_, again) => html`<div class="filters" id="incFilterList">${fields(again)}</div>`,
      canGrow: () => true,
      arrange: (all) => all,
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (incident, index, props) => listRow(incident, index, props, () => open(incident)),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
