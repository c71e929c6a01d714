/** Every call that the server answers, by its `subTT`. */
import {
  listBuildingChanges,
  listBuildings,
  listTenants,
  tenantChange,
} from './calls/buildings.ts';
import { listCharges } from './calls/charges.ts';
import { changeEquipment, isAboutEquipment } from './calls/equipment/equipment-changes.ts';
import { EQUIPMENT_READS } from './calls/equipment/equipment.ts';
import { listFormTemplates } from './calls/forms.ts';
import { changeImpairment, listImpairments, listImpairmentTypes } from './calls/impairments.ts';
import { changeIncident, createIncident, listIncidents } from './calls/incidents.ts';
import { changeInspection, createInspection } from './calls/inspections/inspection-changes.ts';
import { listInspectionTemplates } from './calls/inspections/inspection-templates.ts';
import { listInspections, listSectionQuestions } from './calls/inspections/inspections.ts';
import { acceptAgreement } from './calls/login.ts';
import { createWorkOrder } from './calls/workorders/new-work-order.ts';
import { changeCodes, listEquipmentCodes, listDoorLabels } from './calls/equipment/labels.ts';
import { createMaterial } from './calls/material.ts';
import { listMyTasks } from './calls/my-tasks.ts';
import { changePMTask } from './calls/pmtasks/pm-task-changes.ts';
import { listPMTasks, listPMTasksOfEquipment } from './calls/pmtasks/pm-tasks.ts';
import { listMessages, readMessage } from './calls/messages.ts';
import type { Route } from './calls/route.ts';
import { listTenantCenter } from './calls/tenants/tenant-center.ts';
import { changeTenant } from './calls/tenants/tenant-changes.ts';
import { listTenantSites, takeMessage } from './calls/tenants/tenant-communication.ts';
import { changeTimeCard, listTimeCards } from './calls/time-cards.ts';
import { listUpdates } from './calls/updates.ts';
import { changeWorkOrder } from './calls/workorders/work-order-changes.ts';
import { countWorkOrders, listWorkOrders } from './calls/workorders/work-orders.ts';

/** A new material comes under the name of the kind of record that it is made for. */
const orCreateMaterial =
  (change: Route): Route =>
  (asked) =>
    asked.parameters.get('fsbmt') === 'submitCreateMaterial'
      ? createMaterial(asked)
      : change(asked);

/**
 * The organization looks a call's name up here after it has dealt with `login` and `logout`, so
 * entries under those two names would never run. Names must match in case, and a name that is not
 * found is refused as an unknown call. Being a `Map`, it finds nothing for a name such as
 * `constructor`, which a plain object would inherit. Keys are unique: where two are equal the
 * later one wins, so `EQUIPMENT_READS` replaces entries above it and gives way to those below. One
 * function may serve two names, as `changeWorkOrder` does, but only `UpdateWO` looks for a new
 * material first.
 */
export const ROUTES: ReadonlyMap<string, Route> = new Map(
  Object.entries({
    WOList: listWorkOrders,
    QuickSizes: countWorkOrders,
    NewWO: createWorkOrder,
    UpdateWO: orCreateMaterial(changeWorkOrder),
    submitCosts: changeWorkOrder,
    TaskList: listPMTasks,
    getPMTasksByEquipmentId: listPMTasksOfEquipment,
    // Changes to equipment and to PM tasks arrive under this one name, and the map holds one
    // function per name, so the choice is made anew for each request. The equipment check comes
    // first, and whatever it turns down goes to `changePMTask`, even a request of some third kind;
    // a check for such a kind has to stand before that last branch. A fault planned with
    // `fail('UpdatePM', …)` hits both kinds, because it compares the name before any route is
    // chosen. To hit one kind, pass a function that looks at the parameters.
    UpdatePM: (asked) => (isAboutEquipment(asked) ? changeEquipment(asked) : changePMTask(asked)),
    ...EQUIPMENT_READS,
    UpdateQRCode: changeCodes,
    GetQrCodesWithEquipmentAndBuildingIds: listEquipmentCodes,
    GetQrCodesWithBuildingIds: listDoorLabels,
    GetUpdates: listUpdates,
    GetBuildingUpdates: listBuildingChanges,
    GetBuildingList: listBuildings,
    GetBuildingTenantUpdates: tenantChange,
    GetBuildingTenantList: listTenants,
    GetPMOEmployeeChargesUpdates: listBuildingChanges,
    GetPMOEmployeeCharges: listCharges,
    GetTenantCenter: listTenantCenter,
    TenantCenter: changeTenant,
    GetKelmiraData: listTenantSites,
    TenantComm: takeMessage,
    GetFormTemplatesShared: listFormTemplates,
    GetImpairment: listImpairments,
    getImpairmentTypes: listImpairmentTypes,
    UpdateImpairment: changeImpairment,
    IncidentList: listIncidents,
    NewInc: createIncident,
    UpdateInc: changeIncident,
    InspectionsList: listInspections,
    GetSectionQuestions: listSectionQuestions,
    NewIns: createInspection,
    UpdateIns: orCreateMaterial(changeInspection),
    GetInspectionTemplates: listInspectionTemplates,
    GetMyTasksList: listMyTasks,
    GetFeedMessages: listMessages,
    UpdateFeedMsg: readMessage,
    DeviceAgreement: acceptAgreement,
    GetTimeCardDataByDate: listTimeCards,
    UpdateTimeCardData: changeTimeCard,
  }),
);
