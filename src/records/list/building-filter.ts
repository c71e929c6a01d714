import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Filter } from './filters.ts';

/** Lets the user choose one of their buildings, or all. With a single building there is nothing to choose. */
export async function buildingFilter(id: string): Promise<Filter> {
  const { referToBuildingAs, referToBuildingAsPlural } = getPMO();
  const buildings = await getPartialBuildingList('names');
  const rows = buildings.map(({ buildingId, buildingName }) => ({
    id: buildingId,
    name: buildingName,
  }));
  const all = { id: '0', name: `-- All ${referToBuildingAsPlural} --` };
  return { id, label: referToBuildingAs, rows: rows.length === 1 ? rows : [all, ...rows] };
}
