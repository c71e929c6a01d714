/** Makes the buildings known to what loads them. */
import { registerData } from '../sync/modules.ts';
import { getPartialBuildingList } from './buildings.ts';
import { cacheLists, loadBuilding, loadBuildings } from './loaders.ts';

export function registerBuildings(): void {
  registerData({
    loaders: { loadBuildings, loadBuilding, cacheLists },
    lists: {
      buildings: async () =>
        (await getPartialBuildingList('names')).map(({ buildingId }) => buildingId),
    },
  });
}
