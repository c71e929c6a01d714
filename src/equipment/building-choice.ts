/** What a search begins with: one of the user's buildings, at first the one last worked in. */
import { getPartialBuildingList } from '../buildings/buildings.ts';
import { getLastAccessedBuilding } from '../buildings/last-building.ts';
import { getPMO } from '../core/session/session.ts';
import { choice, type Choice } from '../kit/controls/choice.ts';

/** Without an id where none is chosen. */
export interface Chosen {
  readonly buildingId: string;
  readonly buildingName: string;
}

export async function buildingChoice(id: string) {
  const [names, last] = await Promise.all([
    getPartialBuildingList('names'),
    getLastAccessedBuilding(),
  ]);
  const none = { buildingId: '', buildingName: `-- Select ${getPMO().referToBuildingAs} --` };
  const rows: readonly Chosen[] = [none, ...names];
  return {
    none,
    first: names.find(({ buildingId }) => buildingId === last) ?? none,
    control: (chosen: Chosen, choose: Choice<Chosen>['choose']) =>
      choice({
        id,
        label: 'BUILDING',
        rows,
        chosen,
        textOf: ({ buildingName }) => buildingName,
        choose,
      }),
  };
}
