/** The choice of a building to search in. At first it is the one in which the user has worked last. */
import { buildingChoice } from '../buildings/building-choice.ts';
import { getPartialBuildingList } from '../buildings/buildings.ts';
import { getLastAccessedBuilding } from '../buildings/last-building.ts';

/** The id is '' if none is chosen. */
export interface Chosen {
  readonly buildingId: string;
}

export async function searchedBuilding(id: string) {
  const [buildings, last] = await Promise.all([
    getPartialBuildingList('names'),
    getLastAccessedBuilding(),
  ]);
  const none: Chosen = { buildingId: '' };
  return {
    none,
    first: buildings.find(({ buildingId }) => buildingId === last) ?? none,
    control: ({ buildingId: chosen }: Chosen, choose: (building: Chosen) => unknown) =>
      buildingChoice({
        id,
        buildings,
        chosen,
        choose: (buildingId) => choose({ buildingId }),
      }),
  };
}
