/** Which tenants the user looks at, for as long as they stay; the building is kept on the device, too. */
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import type { Look } from './arrange.ts';

const key = () => `tenantRosterBuilding${getPMO().id}`;

interface At extends Look {
  readonly buildingId?: string;
}

const AT_FIRST: At = { sorting: 'Sort by Tenant', lookup: '' };
const looks = new WeakMap<AbortSignal, At>();

export function currentLook(): At {
  return looks.get(stay()) ?? AT_FIRST;
}

/** Its id; '' while none was chosen. */
export async function rosterBuilding(): Promise<string> {
  return currentLook().buildingId ?? (await getKV(key()));
}

export async function chooseBuilding(buildingId: string): Promise<void> {
  lookAt({ buildingId });
  await tryStore(setKV(key(), buildingId));
}

export function lookAt(changes: Partial<At>): void {
  looks.set(stay(), { ...currentLook(), ...changes });
}
