/** Finds equipment on the device or, if there is none, on the server. */
import { isReadTooEarly } from '../../core/queue/queue.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { equipmentRequest, findEquipment } from '../loaders.ts';
import { equipmentIn } from '../repository.ts';
import { findMatches, type Criteria } from './matches.ts';

/** The ids in the order found. Undefined if the server can't be asked, since changes are unsent. */
export async function find(
  buildingId: string,
  criteria: Criteria,
): Promise<readonly string[] | undefined> {
  const onDevice = findMatches((await equipmentIn(buildingId).rows.read()) ?? [], criteria);
  if (onDevice.length > 0) return onDevice.map(({ serviceRequestId }) => serviceRequestId);
  if (!(await getIsOnline())) return [];
  if (await isReadTooEarly()) return undefined;
  const { categoryId, status, text, assetTag, isCritical } = criteria;
  const found = await findEquipment(
    equipmentRequest({
      subTT: 'GetEquipmentListByAdvancedSearch',
      id_site: buildingId,
      eqcategoryid: categoryId,
      eqstatus: status,
      ...(isCritical && { eqiscritical: true }),
      eqnamemakemodel: text,
      eqassettag: assetTag,
    }),
  );
  return found.map(({ serviceRequestId }) => serviceRequestId);
}
