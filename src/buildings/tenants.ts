/** Who rents in a building, as it is kept on the device. */
import { list, named, type Named } from '../core/text/decode.ts';
import { getKV } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { getBuildingTag } from './buildings.ts';

export async function getTenants(buildingId: string): Promise<readonly Named[]> {
  return list(decodeJSON(await getKV(getBuildingTag(buildingId, 'tenants'))), named);
}
