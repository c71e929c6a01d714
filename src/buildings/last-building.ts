/** The building that the user has last worked in: other screens begin with it. */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { getKV, setKV } from '../core/store/store.ts';

const key = () => `lastAccessedBulding${getPMO().id}`;

/** Its id; '' for none yet. */
export function getLastAccessedBuilding(): Promise<string> {
  return getKV(key());
}

export async function setLastAccessedBuilding(buildingId: string): Promise<void> {
  if (buildingId !== (await getLastAccessedBuilding())) await tryStore(setKV(key(), buildingId));
}
