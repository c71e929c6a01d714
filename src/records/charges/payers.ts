/** Who can be billed for work in a building that shares its costs out. */
import type { Building } from '../../buildings/building.ts';
import { getTenants } from '../../buildings/tenants.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';

const NOBODY_YET: Named = { id: '0', name: 'Select' };

/**
 * The row for no choice and then the payers. Empty where no payer has to be chosen, or nobody can be billed.
 * If the device doesn't have the tenants yet, the row for no choice may be the only one.
 */
export async function payersOf(building: Building | undefined): Promise<readonly Named[]> {
  if (!building?.isSplitBillingEnabled || !getPMO().isMobileSplitBillingEnabled) return [];
  const { buildingId, multiUnitTenants } = building;
  const tenants = await getTenants(buildingId);
  const elsewhere = multiUnitTenants.map(({ id, name, bldgName }) => ({
    id,
    name: `${name} - ${bldgName}`,
  }));
  const payers = [...(tenants ?? []), ...elsewhere];
  return payers.length > 0 || !tenants ? [NOBODY_YET, ...payers] : [];
}
