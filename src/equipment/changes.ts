/** All changes of equipment: the call for the server, and what changes on the device. */
import { makeCall } from '../core/queue/queue.ts';
import {
  getPropsReq,
  type ChangeParameters,
  type FormValues,
  type QueuedWrite,
  type TouchedParts,
} from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { commit, remove, type StoreOps } from '../core/store/store.ts';
import { tryStore } from '../core/store/try-store.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { formatDate } from '../core/text/dates.ts';
import type { New } from '../records/new-record.ts';
import { equipmentReference, lastingId, referenceParameters } from '../records/reference.ts';
import { save, type Write } from '../records/save.ts';
import type { Equipment } from './equipment.ts';
import { toParameters } from './form/entered.ts';
import { allEquipment, equipmentCodes, equipmentIn, equipmentKey } from './repository.ts';

/**
 * For changes that don't go through `records/save.ts`: calls about codes don't name the building, and a
 * deleted record isn't stored.
 */
function write(
  subTT: string,
  equipment: Equipment,
  parameters: ChangeParameters,
  touches: TouchedParts,
  formValues: FormValues = [],
): QueuedWrite {
  return getPropsReq(
    {
      ...parameters,
      subTT,
      tz: Date.now(),
      ...referenceParameters(equipmentReference(equipment.id)),
    },
    {
      module_name: 'pms',
      recordKey: equipmentKey(equipment.id),
      previousRecordKey: equipmentKey(lastingId(equipment)),
      touches,
      formValues,
      displayName: equipment.name,
    },
  );
}

const sendAll = (equipment: Equipment): Write<Equipment> => ({
  parameters: { fsbmt: 'submitEquip', ...toParameters(equipment) },
  touches: 'details',
});

/** Creates a record under its placeholder. */
export function addEquipment(id: string, entered: Equipment): New<Equipment> {
  const record = { ...entered, id, serviceRequestId: id, externalMapping: id };
  return { record, writes: sendAll(record) };
}

/** `change` applies what was entered to a record: to the one `shown`, and to the one that is stored. */
export async function saveEquipment(
  shown: Equipment,
  change: (stored: Equipment) => Equipment,
  formValues: FormValues,
  alongside: StoreOps,
): Promise<void> {
  await save(allEquipment, shown, { ...sendAll(change(shown)), formValues, change }, alongside);
}

/** Deletes a record, and frees its codes. */
export async function deleteEquipment(equipment: Equipment): Promise<void> {
  const { id, buildingId } = equipment;
  const parameters = { fsbmt: 'deleteEquip', site_id: buildingId } as const;
  const call = write('UpdatePM', equipment, parameters, 'details', [['NAME', equipment.name]]);
  await makeCall({ ...call, deletes: id }, await removalOf(equipment));
}

async function removalOf(equipment: Equipment): Promise<StoreOps> {
  const deletion = { before: equipment, after: { ...equipment, isDeleted: true } };
  return [
    ...remove(allEquipment.keysOf(equipment.id)),
    equipmentIn(equipment.buildingId).rows.updateRow(() => deletion),
    ...(await codesOf(equipment)).map(equipmentCodes.remove),
  ];
}

/** For a record that the server has deleted. It is on the device again if that was refused at first. */
export async function removeDeleted(id: string): Promise<void> {
  const again = await allEquipment.read(id);
  if (again) await tryStore(commit(await removalOf(again)));
}

/** Whatever building they are listed in: the equipment may have moved since. */
async function codesOf(equipment: Equipment): Promise<readonly string[]> {
  const ids = new Set([equipment.id, lastingId(equipment)]);
  const all = [...(await equipmentCodes.all()).values()];
  return all.filter(({ equipmentId }) => ids.has(equipmentId)).map(({ qrCode }) => qrCode);
}

export async function addCode(equipment: Equipment, code: string): Promise<void> {
  const { id: equipmentId, buildingId } = equipment;
  const added = {
    id: 0,
    externalKey: code,
    createdBy: getPMO().username,
    dateCreated: formatDate(new Date()),
  };
  const parameters = { fsbmt: 'addQrCode', qr_code: code, extMappings: 1 } as const;
  await makeCall(
    write('UpdateQRCode', equipment, parameters, `code ${code}`, [[STRINGS.CODE, code]]),
    [
      ...(await allEquipment.change(equipment, (stored) => ({
        ...stored,
        qrCodes: [...stored.qrCodes, added],
      }))),
      equipmentCodes.put({ qrCode: code, equipmentId, buildingId }),
    ],
  );
}

export async function deleteCodes(equipment: Equipment, codes: readonly string[]): Promise<void> {
  const ownCodes = new Set(await codesOf(equipment));
  const parameters = { fsbmt: 'deleteQrCodes', qrcodes: codes.join() } as const;
  const parts = codes.map((code) => `code ${code}` as const);
  await makeCall(
    write('UpdateQRCode', equipment, parameters, parts, [[STRINGS.CODE, codes.join(', ')]]),
    [
      ...(await allEquipment.change(equipment, (stored) => ({
        ...stored,
        qrCodes: stored.qrCodes.filter(({ externalKey }) => !codes.includes(externalKey)),
      }))),
      ...codes.filter((code) => ownCodes.has(code)).map(equipmentCodes.remove),
    ],
  );
}
