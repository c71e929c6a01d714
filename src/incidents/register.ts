/** Makes incidents known to the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { tileSummary } from '../records/tile-summary.ts';
import type { IncidentRow } from './incident.ts';
import { findIncident, loadIncidents, renewIncident, rebaser } from './loaders.ts';
import { allIncidents, incidents } from './repository.ts';
import { incidentsTile } from './tile.ts';

export function registerIncidents(): void {
  registerPages({
    pageIncidents: () => import('./list/incidents-page.ts'),
    pageNewInc: () => import('./create/new-inc-page.ts'),
    pageIncEdit: () => import('./editor/inc-edit-page.ts'),
    pagePersons: () => import('./entries/persons-page.ts'),
    pageAutos: () => import('./entries/autos-page.ts'),
    pageItems: () => import('./entries/items-page.ts'),
  });
  registerScreen('inc', { key: incidents.key, renew: renewIncident });
  registerRebaser('inc', async () => rebaser);
  registerModule({
    tile: incidentsTile,
    summary: tileSummary(allIncidents, sayHowMany),
    open: () => transition('pageIncidents'),
    records: {
      key: incidents.key,
      sentAs: ['inc'],
      find: findIncident,
      page: (id) => ['pageIncEdit', { id }],
      below: ['pageIncidents'],
      missing: STRINGS.INC_NOT_AVAILABLE,
    },
    loaders: { loadIncidents },
    refresh: { text: STRINGS.SYNC_INC, loaders: ['loadIncidents', 'loadIncidentTemplates'] },
    lists: { incidents: () => allIncidents.ids() },
    otherFiles: () => incidents.files([allIncidents]),
  });
}

function sayHowMany(list: readonly IncidentRow[]): string {
  const critical = list.filter(({ alert }) => alert).length;
  return `${list.length || 'None'} reported${critical > 0 ? `, ${critical} critical` : ''}`;
}
