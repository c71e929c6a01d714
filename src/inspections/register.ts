/** Makes inspections known to the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { sayAssigned, tileSummary } from '../records/tile-summary.ts';
import {
  findInspection,
  loadInspections,
  renewMyInspections,
  updateSingleInspection,
} from './loaders.ts';
import { refreshAfterCreate } from './refresh-after-create.ts';
import { inspections, myInspections } from './repository.ts';
import { loadInspectionTemplates } from './templates.ts';
import { inspectionsTile } from './tile.ts';

export function registerInspections(): void {
  registerPages({
    pageInspections: () => import('./list/inspections-page.ts'),
    pageNewInsp: () => import('./create/new-insp-page.ts'),
    pageInspEdit: () => import('./editor/insp-edit-page.ts'),
    pageSectionStatus: () => import('./editor/status/section-status-page.ts'),
    pageSectionEdit: () => import('./editor/status/section-edit-page.ts'),
  });
  registerScreen('insp', {
    key: inspections.key,
    renew: updateSingleInspection,
    reopen: inspections.reopen,
  });
  registerRebaser('insp', async () => (await import('./answering/rebaser.ts')).rebaser);
  refreshAfterCreate();
  registerModule({
    tile: inspectionsTile,
    summary: tileSummary(myInspections, sayAssigned),
    open: () => transition('pageInspections'),
    records: {
      key: inspections.key,
      sentAs: ['insp'],
      find: findInspection,
      page: (id) => ['pageInspEdit', { id }],
      below: ['pageInspections'],
      missing: STRINGS.INSP_NOT_AVAILABLE,
    },
    loaders: { loadInspections, loadInspectionTemplates },
    renewOwn: () => renewMyInspections(),
    refresh: { text: STRINGS.SYNC_INSP, loaders: ['loadInspections', 'loadInspectionTemplates'] },
    lists: { inspections: () => myInspections.ids() },
    files: () => inspections.files([myInspections]),
  });
}
