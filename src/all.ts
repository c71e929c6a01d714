/** Registers all modules. Loaded after the first page, since only a logged-in user needs them. */
import { registerBuildings } from './buildings/register.ts';
import { registerCommunication } from './communication/register.ts';
import { registerEquipment } from './equipment/register.ts';
import { registerForms } from './forms/register.ts';
import { registerImpairments } from './impairments/register.ts';
import { registerIncidents } from './incidents/register.ts';
import { registerInspections } from './inspections/register.ts';
import { evictCopiesWhenFull, registerPhotos } from './photos/register.ts';
import { registerPMTasks } from './pmtasks/register.ts';
import { registerRecords } from './records/register.ts';
import { registerInbox } from './shell/inbox/register.ts';
// Loaded together with the modules, so that no log-in waits for it.
import './shell/login/background-tasks.ts';
import { registerSync } from './sync/register.ts';
import { registerTenants } from './tenants/register.ts';
import { registerTimeCards } from './timecards/register.ts';
import { registerWorkOrders } from './workorders/register.ts';
import { checkRegistered } from './sync/modules.ts';

export function registerAll(): void {
  evictCopiesWhenFull();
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
  registerInbox();
  checkRegistered();
}
