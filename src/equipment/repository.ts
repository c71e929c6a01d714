/**
 * Stores equipment: each record, and for each building a list of short rows, so that thousands can be
 * searched.
 */
import type { Group } from '../core/reads/reads.ts';
import { getPMO } from '../core/session/session.ts';
import { id, record, text } from '../core/text/decode.ts';
import { codeList } from '../buildings/locations/code-list.ts';
import type { Kind } from '../records/cache/kind.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { equipmentReference, type Identified } from '../records/reference.ts';
import { decodeEquipment, decodeRow, rowOf, type Equipment } from './equipment.ts';
import { REBASING } from './rebasing.ts';

export const equipmentKey = (equipmentId: string) => `equipment_${getPMO().id}_${equipmentId}`;

const KIND = {
  key: equipmentKey,
  decode: decodeEquipment,
  documentsOf: ({ documents }: Equipment) => documents,
  subTT: 'UpdatePM' as const,
  site: 'site_id',
  bucket: () => 'pms' as const,
  placeholderAs: 'equip_id_externalKey',
  reference: ({ id }: Equipment) => equipmentReference(id),
  displayName: ({ name }: Equipment) => name,
  ...REBASING,
} satisfies Omit<Kind<Equipment, Identified>, 'lists'>;

type BuildingRows = ReturnType<typeof createRows>;
type BuildingEquipment = ReturnType<typeof create>;

function createRows(buildingId: string) {
  return storedList({
    key: () => `FullEquipmentCache_${getPMO().id}_${buildingId}`,
    decodeRow,
    toRow: rowOf,
    holds: (equipment: Equipment & { readonly isDeleted?: boolean }) =>
      !equipment.isDeleted && equipment.buildingId === buildingId,
  });
}

function create(buildingId: string) {
  const rows = createRows(buildingId);
  const stillNeeded = (ids: readonly string[]) => movedFrom(buildingId, ids);
  return { ...createRecordCache({ ...KIND, lists: [rows], stillNeeded }), rows };
}

const buildings = new Map<string, BuildingEquipment>();

export function equipmentIn(buildingId: string): BuildingEquipment {
  const known = buildings.get(buildingId) ?? create(buildingId);
  buildings.set(buildingId, known);
  return known;
}

/** Equipment of all buildings. */
export const allEquipment = {
  ...createRecordCache({
    ...KIND,
    lists: [] as readonly BuildingRows[],
    listsOf: ({ buildingId }) => [equipmentIn(buildingId).rows],
  }),
  add: (equipment: Equipment) => equipmentIn(equipment.buildingId).add(equipment),
  change: (equipment: Equipment, change: (stored: Equipment) => Equipment) =>
    equipmentIn(equipment.buildingId).change(equipment, change),
  /** A record that has moved to another building is removed from the old one's list. */
  async keepSingle(fresh: Equipment): Promise<readonly Group[]> {
    const before = await allEquipment.read(fresh.id);
    const groups = await equipmentIn(fresh.buildingId).keepSingle(fresh);
    if (!before || before.buildingId === fresh.buildingId) return groups;
    const removal = [
      equipmentIn(before.buildingId).rows.updateRow(() => ({ before, after: fresh })),
    ];
    return [...groups, (isNewer) => (isNewer(equipmentKey(fresh.id)) ? [] : removal)];
  },
};

/** The ids of records that have moved to another building. */
async function movedFrom(buildingId: string, ids: readonly string[]): Promise<readonly string[]> {
  const found = await Promise.all(ids.map((one) => allEquipment.read(one)));
  return ids.filter((_, index) => found[index] && found[index].buildingId !== buildingId);
}

/** The keys of all equipment that is stored for a building. */
export async function belongingsOf(buildingId: string): Promise<readonly string[]> {
  const { rows } = equipmentIn(buildingId);
  const known = (await rows.known()).map(({ serviceRequestId }) => serviceRequestId);
  const elsewhere = new Set(await movedFrom(buildingId, known));
  const here = known.filter((one) => !elsewhere.has(one));
  return [...rows.keys, ...here.flatMap(allEquipment.keysOf)];
}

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
  recordKey: ({ equipmentId }) => equipmentKey(equipmentId),
  subTT: 'GetQrCodesWithEquipmentAndBuildingIds',
  doing: 'Loading equipment',
  subject: 'Equipment.',
});
