/** The page that asks for a building when the roster is opened for the first time. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { isMeant } from '../../kit/controls/meant.ts';
import { replacePage, type OpenPage } from '../../kit/pages.ts';
import { chooseBuilding } from './view.ts';
import markup from './tenant-roster-building-select-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantRosterBuildingSelect: void;
  }
}

export async function pageTenantRosterBuildingSelectLoaded({
  signal,
}: OpenPage<'pageTenantRosterBuildingSelect'>): Promise<void> {
  const holder = getDOM('tenantRosterBuildings');
  const buildings = await getPartialBuildingList('names');
  const noun = getPMO().referToBuildingAs;
  const none = { buildingId: '0', buildingName: `Select a ${noun}...` };

  async function choose(building: typeof none): Promise<void> {
    if (building === none || !(await isMeant())) return;
    await chooseBuilding(building.buildingId);
    if (!signal.aborted) await replacePage('pageTenantRoster');
  }

  render(
    choice({
      id: 'tenantRosterListBuildingSelect',
      label: noun,
      rows: [none, ...buildings],
      textOf: ({ buildingName }) => buildingName,
      choose,
    }),
    holder,
  );
}
