import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Filter } from './filters.ts';

/** One of the user's buildings or all; who has only one is asked for none. */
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
