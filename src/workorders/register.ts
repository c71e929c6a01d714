/** Registers the module of work orders with the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { mayCreateWorkOrders } from '../core/session/session.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { sayAssigned, tileSummary } from '../records/tile-summary.ts';
import { offerModuleLinks } from '../records/module-links.ts';
import {
  findWorkOrder,
  loadWorkOrders,
  loadWorkOrders2,
  renewOwnWorkOrders,
  rebaser,
  updateSingleWO,
} from './loaders.ts';
import { myWorkOrders, unassignedWorkOrders, workOrders } from './repository.ts';
import { workOrdersTile } from './tile.ts';

export function registerWorkOrders(): void {
  registerPages({
    pageWorkOrders: () => import('./menu/work-orders-page.ts'),
    pageWOList: () => import('./list/wo-list-page.ts'),
    pageWOCreate: () => import('./create/wo-create-page.ts'),
    pageWOEdit: () => import('./editor/wo-edit-page.ts'),
    pageAddSignature: () => import('./editor/signature/add-signature-page.ts'),
    pageAddCommentHold: () => import('./editor/hold/add-comment-hold-page.ts'),
    pageCloseTaskSummary: () => import('./editor/closing/close-task-summary-page.ts'),
    pageSaveCompleteWOSummary: () => import('./editor/closing/save-complete-wo-summary-page.ts'),
  });
  offerModuleLinks(
    {
      workOrdersOf({ buildingId: building, floorId, suiteId, inOficeLocationId }) {
        const chosen = {
          building,
          floor: floorId || '0',
          suite: suiteId || '0',
          location: inOficeLocationId || '0',
        };
        return transition('pageWOList', { list: 'byLocation', chosen });
      },
    },
    'workorders',
  );
  registerScreen('wo', {
    key: workOrders.key,
    renew: updateSingleWO,
    reopen: workOrders.reopen,
  });
  registerRebaser('wo', async () => rebaser);
  registerModule({
    tile: workOrdersTile,
    summary: tileSummary(myWorkOrders, sayAssigned),
    async open() {
      await transition('pageWorkOrders');
    },
    records: {
      key: workOrders.key,
      // The server has another name for work orders from inspections.
      sentAs: ['wo', 'woinsp'],
      find: findWorkOrder,
      alsoOpenedBy: mayCreateWorkOrders,
      page: (id) => ['pageWOEdit', { id }],
      below: ['pageWorkOrders'],
      missing: STRINGS.CANNOT_REQUEST_WO,
    },
    loaders: { loadWorkOrders, loadWorkOrders2 },
    renewOwn: renewOwnWorkOrders,
    refresh: { text: STRINGS.SYNC_WO, loaders: ['loadWorkOrders', 'loadWorkOrders2'] },
    lists: {
      workorders: () => myWorkOrders.ids(),
      workorders_unassigned: () => unassignedWorkOrders.ids(),
    },
    files: () => workOrders.files([myWorkOrders]),
    otherFiles: ({ vendorEmployee }) =>
      workOrders.files(vendorEmployee ? [] : [unassignedWorkOrders]),
  });
}
