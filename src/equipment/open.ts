/** Opens the equipment of a task. If it is not on the device, what the task says of it is shown. */
import type { Building } from '../buildings/building.ts';
import { getBuilding } from '../buildings/buildings.ts';
import { agrees, nalert } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { record, type Fields } from '../core/text/decode.ts';
import { transition } from '../kit/pages.ts';
import { whileUserWaits } from '../kit/turns.ts';
import type { MachineOfBuilding } from '../records/module-links.ts';
import { startRun } from '../sync/engine/run.ts';
import { decodeEquipment } from './equipment.ts';
import { downloadEquipment } from './loaders.ts';
import { allEquipment, equipmentIn } from './repository.ts';

export async function openEquipment(machine: MachineOfBuilding, summary?: unknown): Promise<void> {
  const { id, buildingId } = machine;
  if (!(await allEquipment.read(id))) {
    // The task may still name equipment that was deleted here.
    const { rows } = equipmentIn(buildingId);
    const [everHere, here] = await Promise.all([rows.known(), rows.ids()]);
    const wasHere = everHere.some(({ serviceRequestId }) => serviceRequestId === id);
    if (wasHere && !here.includes(id)) return nalert(STRINGS.EQ_DELETED);
    if (summary) {
      // The screen of the record then reads the rest from the server.
      const known = decodeEquipment(
        recordFrom(record(summary), buildingId, await getBuilding(buildingId)),
      );
      await startRun('record', (run) => run.store(() => equipmentIn(buildingId).add(known)));
    } else {
      if (!(await agrees(STRINGS.NO_EQ_REC_REFRESH, STRINGS.CANCEL_REFRESH_BUTTONS))) return;
      await whileUserWaits(() => downloadEquipment(buildingId));
      if (!(await allEquipment.read(id))) return openEquipment(machine);
    }
  }
  await transition('pageEqRecord', { id, code: '' });
}

/** The record from what a task says of it, where the fields have other names. */
function recordFrom(summary: Fields, buildingId: string, building?: Building): Fields {
  const pick = (...names: string[]) =>
    Object.fromEntries(names.map((name) => [name, summary[name]]));
  const date = (name: string) => (summary[name] === 'N/A' ? '' : summary[name]);
  return {
    ...pick('id', 'name', 'status', 'categoryId', 'isDefaultLayout', 'layoutSections'),
    isPartial: true,
    categoryName: summary['category'],
    critical: summary['isCritical'],
    closedTasks: summary['closedTasks'],
    location: {
      ...pick('locationId', 'floor', 'floorId', 'suite', 'location'),
      buildingId,
      building: building?.buildingName,
    },
    details: {
      ...pick('make', 'model', 'serialNumber', 'assetTag', 'vendorId', 'vendorName'),
      ...pick('supplier', 'website', 'notes'),
      purchasedOn: date('purchased'),
      warranty: date('warranty'),
    },
    measurements: { ...pick('voltage', 'amperage', 'rpm'), hp: summary['horsePower'] },
  };
}
