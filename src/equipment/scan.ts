/**
 * Scans a code, and opens the equipment or the location that it is assigned to. A code that isn't assigned
 * can be added to either.
 */
import { getPartialBuildingList } from '../buildings/buildings.ts';
import { locationCodes } from '../buildings/locations/location-codes.ts';
import { isReadTooEarly } from '../core/queue/queue.ts';
import type { RequestProps } from '../core/requests/builders.ts';
import { RequestFailure } from '../core/requests/failure.ts';
import { getIsOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { confirm, nalert } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { transition } from '../kit/pages.ts';
import { whileUserWaits } from '../kit/turns.ts';
import type { Equipment } from './equipment.ts';
import {
  findEquipment,
  getEquipmentByCode,
  getEquipmentById,
  renewBuildingEquipment,
} from './loaders.ts';
import { allEquipment, equipmentCodes, equipmentIn } from './repository.ts';

export async function scanCode(): Promise<void> {
  const entered = await device.scanner.scan();
  if (!entered) return;
  const [onMachine, door] = await Promise.all([
    equipmentCodes.find(entered),
    locationCodes.find(entered),
  ]);
  // Codes are also found without their capitals. If a machine and a door match, the one with the exact code counts.
  const isDoor = door?.qrCode === entered && onMachine?.qrCode !== entered;
  const machine = isDoor ? undefined : onMachine;
  const code = (machine ?? door)?.qrCode ?? entered;
  const buildings = await getPartialBuildingList('names');
  const mayEnter = (id: string) => buildings.some(({ buildingId }) => buildingId === id);

  if (machine) {
    if (!mayEnter(machine.buildingId)) return nalert(STRINGS.NO_EQ_FOR_BUILDING);
    const { equipmentId } = machine;
    const known =
      (await allEquipment.read(equipmentId)) ?? (await ask(getEquipmentById(equipmentId)));
    if (known === 'offline') return nalert(STRINGS.NEED_CON_FOR_EQ_REC);
    if (known) return open(known);
    // The list of codes is outdated: the code isn't assigned any more.
    await tryStore(commit([equipmentCodes.remove(code)]));
  } else if (door) {
    if (!mayEnter(door.buildingId)) return nalert(STRINGS.NO_CODE_FOR_BUILDING);
    await transition('pageLocationRecord', door);
    return undefined;
  } else if (!(await isReadTooEarly())) {
    const found = await ask(getEquipmentByCode(code));
    if (found && found !== 'offline') return open(found);
  }
  return offerToAssign(code);
}

/** The first record that the server finds. 'offline' if it can't be reached or doesn't answer properly. */
async function ask(request: RequestProps): Promise<Equipment | 'offline' | undefined> {
  try {
    return await whileUserWaits(async (signal) => {
      if (!(await getIsOnline())) return 'offline';
      const [found] = await findEquipment(request, signal);
      return found;
    });
  } catch (error) {
    if (error instanceof RequestFailure) return 'offline';
    throw error;
  }
}

async function open({ id, buildingId }: Equipment): Promise<void> {
  await transition('pageEqRecord', { id, code: '' });
  // The user may scan more equipment of this building, perhaps without a network.
  if (!(await equipmentIn(buildingId).rows.wasLoaded())) void renewBuildingEquipment(buildingId);
}

async function offerToAssign(code: string): Promise<void> {
  const text = STRINGS.NO_REC_FOR_CODE + code;
  const toDoor = () => transition('pageAddQRtoLocation', { code });
  const toMachine = () => transition('pageEqSearch', { code });
  const { canAssignQRcodesToSpaces } = getPMO();
  const [buttons, actions] = canAssignQRcodesToSpaces
    ? [STRINGS.CANCEL_ADD_CODE_LOC_EQ_BUTTONS, [toDoor, toMachine]]
    : [STRINGS.CANCEL_ADD_CODE_EQ_BUTTONS_ONLY, [undefined, toMachine]];
  await actions[(await confirm(text, buttons)) - 1]?.();
}
