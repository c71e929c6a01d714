/** Registers the loaders of buildings, and what is stored for each building. */
import { registerData } from '../sync/modules.ts';
import { getPartialBuildingList } from './buildings.ts';
import { chargesKey } from './charges.ts';
import { getPMOEmployeeChargesUpdates } from './load-charges.ts';
import { loadBuildingsTenants } from './load-tenants.ts';
import { cacheLists, loadBuilding, loadBuildings, registerBelongings } from './loaders.ts';
import { locationCodes } from './locations/location-codes.ts';
import { namesKey, tenantsKey } from './tenants.ts';

export function registerBuildings(): void {
  registerBelongings(async (id) => [tenantsKey(id), namesKey(id), chargesKey(id)]);
  registerData({
    loaders: {
      loadBuildings,
      loadBuildingsTenants,
      getPMOEmployeeChargesUpdates,
      loadBuilding,
      loadGeneralPurposeQRs: (run) => locationCodes.load(run),
      cacheLists,
    },
    lists: {
      buildings: async () =>
        (await getPartialBuildingList('names')).map(({ buildingId }) => buildingId),
    },
  });
}
