/** Asks whose tenants the user wants to see, once: the roster remembers it. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { turnTo, type OpenPage } from '../../kit/pages.ts';
import { chooseBuilding } from './look.ts';
import markup from './tenant-roster-building-select-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantRosterBuildingSelect: void;
  }
}

const NONE = { buildingId: '0', buildingName: 'Select a Building...' };

export async function pageTenantRosterBuildingSelectLoaded({
  signal,
}: OpenPage<'pageTenantRosterBuildingSelect'>): Promise<void> {
  const holder = getDOM('tenantRosterBuildings');
  const buildings = await getPartialBuildingList('names');

  async function choose(building: typeof NONE): Promise<void> {
    if (building === NONE) return;
    await chooseBuilding(building.buildingId);
    if (!signal.aborted) await turnTo('pageTenantRoster');
  }

  render(
    choice({
      id: 'tenantRosterListBuildingSelect',
      label: getPMO().referToBuildingAs,
      rows: [NONE, ...buildings],
      textOf: ({ buildingName }) => buildingName,
      choose,
    }),
    holder,
  );
}
