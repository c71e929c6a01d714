/** Who can be billed for work in a building that shares its costs out. */
import type { Building } from '../../buildings/building.ts';
import { getTenants } from '../../buildings/tenants.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';

const NOBODY_YET: Named = { id: '0', name: 'Select' };

/** Whether the user has to say who pays for work there. */
export function sharesCosts(building: Building | undefined): building is Building {
  return (building?.isSplitBillingEnabled ?? false) && getPMO().isMobileSplitBillingEnabled;
}

/** After the row for no choice; none at all where nobody has to be named. */
export async function payersOf(building: Building | undefined): Promise<readonly Named[]> {
  if (!sharesCosts(building)) return [];
  const elsewhere = building.multiUnitTenants.map(({ id, name, bldgName }) => ({
    id,
    name: `${name} - ${bldgName}`,
  }));
  return [NOBODY_YET, ...(await getTenants(building.buildingId)), ...elsewhere];
}
