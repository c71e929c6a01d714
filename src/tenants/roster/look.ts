/** Which tenants the user looks at. The building stays on the device; order and lookup last as long as the user does. */
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { ifRoom } from '../../core/store/room.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import type { Look } from './arrange.ts';

const key = () => `tenantRosterBuilding${getPMO().id}`;

/** Its id; '' while none was chosen. */
export function rosterBuilding(): Promise<string> {
  return getKV(key());
}

export async function chooseBuilding(buildingId: string): Promise<void> {
  await ifRoom(setKV(key(), buildingId));
}

const AT_FIRST: Look = { sorting: 'Sort by Tenant', lookup: '' };
const looks = new WeakMap<AbortSignal, Look>();

export function currentLook(): Look {
  return looks.get(stay()) ?? AT_FIRST;
}

export function lookAt(changes: Partial<Look>): void {
  looks.set(stay(), { ...currentLook(), ...changes });
}
