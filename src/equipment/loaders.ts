/** Brings equipment to the device: all of a building's, or single records that the user looks for. */
import { getReadReq, type Parameters } from '../core/requests/builders.ts';
import type { Group } from '../core/reads/reads.ts';
import { list, record, type Fields } from '../core/text/decode.ts';
import { refer } from '../records/reference.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { decodeEquipment, rowOf, type Equipment } from './equipment.ts';
import { layouts } from './fields/layout.ts';
import { equipmentIn } from './repository.ts';

/** Records that are stored at once: between two parts the screen has its turn. */
const PART = 200;

const equipmentRequest = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', ...parameters });

export async function loadEquipment(run: Run, buildingId: string): Promise<void> {
  run.progress('Loading equipment');
  const { value: records } = await run.read(
    equipmentRequest({ subTT: 'GetEquipmentByBuildingId', id_site: buildingId }),
    'Equipment.',
    decodeGroups,
  );
  const { rows, keep, keepList } = equipmentIn(buildingId);
  const found: Equipment[] = [];
  for (let from = 0; from < records.length; from += PART) {
    const part = records.slice(from, from + PART).map(decodeEquipment);
    found.push(...part);
    await run.store(...part.map((one): Group => keep(one)));
    run.progress('Loading equipment', found.length, records.length);
  }
  const fresh = {
    rows: found.map(({ serviceRequestId: id }) => ({ id, code: '' })),
    reply: JSON.stringify({ data: found.map(rowOf) }),
    code: '',
    timestamp: '',
  };
  await run.store(...(await keepList(rows, fresh)));
}

/** By category; each record says its own, or has that of its group. */
function decodeGroups({ equipmentData }: Fields): Fields[] | undefined {
  if (!Array.isArray(equipmentData)) return undefined;
  return list(equipmentData, record).flatMap(({ categoryId, categoryName, equipment }) =>
    list(equipment, (one) => ({ categoryId, categoryName, ...record(one) })),
  );
}

/** For a building whose equipment isn't on the device, or is to be read anew at any rate. */
export function downloadEquipment(
  buildingId: string,
  options: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<void> {
  return startRun('list', (run) => loadEquipment(run, buildingId), options);
}

/** Brings a building's equipment, or renews it where that is due. What can't be had now stays as it is. */
export async function haveEquipment(buildingId: string): Promise<void> {
  const { rows } = equipmentIn(buildingId);
  const isHere = (await rows.read()) !== undefined;
  await quietly(
    isHere
      ? renewList(rows.key, (run) => loadEquipment(run, buildingId))
      : downloadEquipment(buildingId),
  );
}

/** Asks the server for records, and keeps what it gives: each opens without a network from then on. */
export function findEquipment(
  parameters: Parameters,
  signal?: AbortSignal,
): Promise<readonly Equipment[]> {
  return startRun(
    'record',
    async (run) => {
      const { value: found } = await run.read(
        equipmentRequest(parameters),
        'Equipment.',
        // The search by code has a name of its own for them.
        ({ equipmentData, equipment = equipmentData }) =>
          Array.isArray(equipment) ? list(equipment, decodeEquipment) : undefined,
      );
      const known = found.filter(({ serviceRequestId: id }) => Number(id) !== 0);
      const kept = known.map((one) => equipmentIn(one.buildingId).renew(one));
      await run.store(...(await Promise.all(kept)).flat());
      return known;
    },
    signal ? { signal } : {},
  );
}

export const getEquipmentById = (id: string): Parameters => ({
  subTT: 'GetEquipmentById',
  ...refer({ name: 'equip_id', objectType: 'EQUIPMENT', id }),
});

export async function loadUDFLayout(run: Run): Promise<void> {
  run.progress('Loading user defined fields');
  const request = equipmentRequest({ subTT: 'GetPageLayoutList' });
  const { text } = await run.read(request, 'User Defined Fields.', ({ layoutData }) =>
    Array.isArray(layoutData) ? true : undefined,
  );
  await run.store([[layouts.key, text]]);
}
