/** Starts the client: the device it runs on, all that it can do, then its first page. */
import { registerBuildings } from './buildings/register.ts';
import { registerCommunication } from './communication/register.ts';
import { TABLES } from './core/store/database.ts';
import { openErrorLog } from './core/log/error-log.ts';
import { provide } from './device/bridge.ts';
import { webServices } from './device/web/services.ts';
import { registerEquipment } from './equipment/register.ts';
import { registerForms } from './forms/register.ts';
import { registerIncidents } from './incidents/register.ts';
import { registerInspections } from './inspections/register.ts';
import { registerImpairments } from './impairments/register.ts';
import { onTransition } from './kit/pages.ts';
import { letFilesMakeWay, registerPhotos } from './photos/register.ts';
import { receiveNotifications } from './shell/notifications/receive.ts';
import { startShell } from './shell/start.ts';
import { registerRecords } from './records/register.ts';
import { registerSync } from './sync/register.ts';
import { registerTenants } from './tenants/register.ts';
import { registerPMTasks } from './pmtasks/register.ts';
import { registerTimeCards } from './timecards/register.ts';
import { keepCurrent } from './updates.ts';
import { registerWorkOrders } from './workorders/register.ts';

provide(webServices({ database: 'vantro', tables: TABLES }));
letFilesMakeWay();
openErrorLog();
if (import.meta.env.PROD) void keepCurrent();

const started = Promise.withResolvers<void>();
receiveNotifications(started.promise);

onTransition(() => document.getElementById('pageLoadingIndicatorOnStart')?.remove());

registerSync();
registerBuildings();
registerRecords();
registerForms();
registerPhotos();
registerWorkOrders();
registerPMTasks();
registerIncidents();
registerInspections();
registerImpairments();
registerTenants();
registerCommunication();
registerTimeCards();
registerEquipment();
await startShell();
started.resolve();
