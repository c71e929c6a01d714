/** Registers the module of PM tasks with the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { ask, registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { sayAssigned, tileSummary } from '../records/tile-summary.ts';
import { offerModuleLinks } from '../records/module-links.ts';
import { preselectBuilding } from './list/view.ts';
import { findPMTask, loadPMs, renewMyPMTasks, rebaser, updateSinglePM } from './loaders.ts';
import { myPMTasks, pmTasks } from './repository.ts';
import { pmTasksTile } from './tile.ts';

export function registerPMTasks(): void {
  registerPages({
    pagePM: () => import('./menu/pm-page.ts'),
    pagePMList: () => import('./list/pm-list-page.ts'),
    pagePMEdit: () => import('./editor/pm-edit-page.ts'),
    pageUnscheduledTaskEdit: () => import('./create/unscheduled-task-edit-page.ts'),
    pageSaveCompletePMSummary: () => import('./editor/closing/save-complete-pm-summary-page.ts'),
  });
  registerScreen('pm', { key: pmTasks.key, renew: updateSinglePM, reopen: pmTasks.reopen });
  registerRebaser('pm', async () => rebaser);
  registerModule({
    tile: pmTasksTile,
    summary: tileSummary(myPMTasks, sayAssigned),
    open: () => transition('pagePM'),
    records: {
      key: pmTasks.key,
      sentAs: ['pm'],
      find: findPMTask,
      page: (id) => ['pagePMEdit', { id }],
      below: ['pagePM'],
      missing: STRINGS.PM_NOT_AVAILABLE,
    },
    loaders: { loadPMs },
    renewOwn: renewMyPMTasks,
    refresh: { text: STRINGS.SYNC_PM, loaders: ['loadPMs'] },
    lists: { pms: () => myPMTasks.ids() },
    files: () => pmTasks.files([myPMTasks]),
  });
  offerModuleLinks(
    {
      tasksOfEquipment: (equipment) => transition('pagePMList', { list: 'equipment', equipment }),
      pickTask(buildingId) {
        preselectBuilding(buildingId);
        return ask('pagePMList', { list: 'building', isPicking: true });
      },
    },
    'pms',
  );
  // For everybody: a user who inspects a machine may not see this module, but may ask for a repair.
  offerModuleLinks({
    newTask: (seed, alongside) => ask('pageUnscheduledTaskEdit', { seed, alongside }),
  });
}
