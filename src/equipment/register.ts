/** Makes equipment known to the rest of the client, with the codes on equipment and doors. */
import { registerBelongings } from '../buildings/loaders.ts';
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerScreen } from '../records/screens.ts';
import { offerModuleLinks } from '../records/module-links.ts';
import { registerData } from '../sync/modules.ts';
import { refreshAfterChanges } from './refresh-after-changes.ts';

const loaders = () => import('./loaders.ts');
const repository = () => import('./repository.ts');
const upcomingScreen = async () => (await import('./upcoming/upcoming.ts')).upcomingScreen;

export function registerEquipment(): void {
  registerPages({
    pageEqSearch: () => import('./search/eq-search-page.ts'),
    pageEqList: () => import('./search/eq-list-page.ts'),
    pageEqRecord: () => import('./record/eq-record-page.ts'),
    pageEquipmentQrCodes: () => import('./codes/equipment-qr-codes-page.ts'),
    pageEquipmentHistory: () => import('./history/equipment-history-page.ts'),
    pageEqUpcomingTasksList: () => import('./upcoming/eq-upcoming-tasks-list-page.ts'),
    pageFireTaskEdit: () => import('./upcoming/fire-task-edit-page.ts'),
    pageLocationRecord: () => import('./doors/location-record-page.ts'),
    pageAddQRtoLocation: () => import('./doors/add-qr-to-location-page.ts'),
  });
  offerModuleLinks({
    equipment: async (machine, summary) =>
      (await import('./open.ts')).openEquipment(machine, summary),
    equipmentSearch: () => transition('pageEqSearch', { code: '' }),
  });
  refreshAfterChanges();
  registerScreen('eqRecord', {
    key: async (id) => (await repository()).equipmentKey(id),
    renew: async (...asked) => (await loaders()).renewEquipment(...asked),
  });
  registerScreen('upcoming', {
    key: async (id) => (await upcomingScreen()).key(id),
    renew: async (...asked) => (await upcomingScreen()).renew(...asked),
  });
  registerRebaser('equipment', async () => (await loaders()).rebaser);
  registerBelongings(async (buildingId) => (await repository()).belongingsOf(buildingId));
  registerData({
    loaders: {
      loadEquipmentMetadata: async (run) => (await repository()).equipmentCodes.load(run),
      loadUDFLayout: async (run) => (await loaders()).loadUDFLayout(run),
    },
  });
}
