/** Remembers the building in which the user has worked last: other screens preselect it. */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { getKV, setKV } from '../core/store/store.ts';

const key = () => `lastAccessedBulding${getPMO().id}`;

/** The building's id; '' if there is none yet. */
export function getLastAccessedBuilding(): Promise<string> {
  return getKV(key());
}

export async function setLastAccessedBuilding(buildingId: string): Promise<void> {
  if (buildingId !== (await getLastAccessedBuilding())) await tryStore(setKV(key(), buildingId));
}
