/** Keeps materials that were created on this phone with their building until that is loaded again. */
import { commit } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, list, record } from '../core/text/decode.ts';
import { getBuildingTag } from './buildings.ts';

/** Adds a material as the server has sent it. False if the device doesn't have the building. */
export async function keepMaterial(buildingId: string, created: unknown): Promise<boolean> {
  let isKept = false;
  function put(stored: string | undefined): string | undefined {
    const reply = record(decodeJSON(stored));
    const [building] = list(reply['data'], record);
    isKept = building !== undefined;
    if (!building) return stored;
    const added = (rows: unknown) => [...list(rows, record).filter(isOther), created];
    const { materials, addedMaterials } = building;
    const changed = { materials: added(materials), addedMaterials: added(addedMaterials) };
    return JSON.stringify({ ...reply, data: [{ ...building, ...changed }] });
  }
  const isOther = (row: object) => id(record(row)['id']) !== id(record(created)['id']);
  await commit([[getBuildingTag(buildingId), put]]);
  return isKept;
}
