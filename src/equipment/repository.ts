/**
 * The equipment on the device: each record by itself, and for each building whose equipment has been
 * downloaded a list of short rows, by which a search over thousands finds them.
 */
import { getPMO } from '../core/session/session.ts';
import { id, record, text } from '../core/text/decode.ts';
import { codeList } from '../buildings/locations/code-list.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { equipmentReference } from '../records/reference.ts';
import { decodeEquipment, decodeRow, rowOf, type Equipment } from './equipment.ts';

export const equipmentKey = (equipmentId: string) => `equipment_${getPMO().id}_${equipmentId}`;

const KIND = {
  key: equipmentKey,
  decode: decodeEquipment,
  documentsOf: ({ documents }: Equipment) => documents,
  subTT: 'UpdatePM',
  site: 'site_id',
  bucket: () => 'pms' as const,
  placeholderAs: 'equip_id_externalKey',
  reference: ({ id }: Equipment) => equipmentReference(id),
};

/** Whatever building it is in. */
export const allEquipment = {
  ...createRecordCache({ ...KIND, lists: [] }),
  add: (equipment: Equipment) => equipmentIn(equipment.buildingId).add(equipment),
  change: (equipment: Equipment, change: (stored: Equipment) => Equipment) =>
    equipmentIn(equipment.buildingId).change(equipment, change),
};

type BuildingEquipment = ReturnType<typeof create>;

function create(buildingId: string) {
  const rows = storedList({
    key: () => `FullEquipmentCache_${getPMO().id}_${buildingId}`,
    decodeRow,
    toRow: rowOf,
    holds: ({ isDeleted }: Equipment & { readonly isDeleted?: boolean }) => !isDeleted,
  });
  return { ...createRecordCache({ ...KIND, lists: [rows] }), rows };
}

const buildings = new Map<string, BuildingEquipment>();

export function equipmentIn(buildingId: string): BuildingEquipment {
  const known = buildings.get(buildingId) ?? create(buildingId);
  buildings.set(buildingId, known);
  return known;
}

/** Whatever is kept of a building's equipment. */
export async function belongingsOf(buildingId: string): Promise<readonly string[]> {
  const { rows } = equipmentIn(buildingId);
  return [...rows.keys, ...(await rows.known()).flatMap(allEquipment.keysOf)];
}

/** The codes on machines. */
export const equipmentCodes = codeList({
  key: () => `EquipmentMetadata${getPMO().id}`,
  decode(value) {
    const fields = record(value);
    return {
      qrCode: text(fields['qrCode']),
      equipmentId: id(fields['equipmentId']),
      buildingId: id(fields['buildingId']),
    } as const;
  },
  subTT: 'GetQrCodesWithEquipmentAndBuildingIds',
  doing: 'Loading equipment',
  subject: 'Equipment.',
});
