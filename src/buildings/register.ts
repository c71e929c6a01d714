/** Makes the buildings known to what loads them. */
import { registerLoaders } from '../sync/engine/steps.ts';
import { registerIds } from '../sync/on-demand/lists.ts';
import { getPartialBuildingList } from './buildings.ts';
import { cacheLists, loadBuilding, loadBuildings } from './loaders.ts';

export function registerBuildings(): void {
  registerLoaders({ loadBuildings, loadBuilding, cacheLists });
  registerIds({
    buildings: async () =>
      (await getPartialBuildingList('names')).map(({ buildingId }) => buildingId),
  });
}
