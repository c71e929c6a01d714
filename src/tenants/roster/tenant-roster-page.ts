/** The page with the tenants of a building: their satisfaction, work orders, and who needs attention. */
import { html } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField } from '../../kit/controls/fields.ts';
import { onTransition, transition, type OpenPage } from '../../kit/pages.ts';
import { showList } from '../../records/list/list.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { guideTitle, hint, offerGuide } from '../guide.ts';
import { renewRoster } from '../renew.ts';
import { roster } from '../repository.ts';
import { arrange, SORTS, type RosterView, type Sort } from './arrange.ts';
import { chooseBuilding, currentView, changeView, rosterBuilding } from './view.ts';
import { tenantRow } from './tenant-row.ts';
import markup from './tenant-roster-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantRoster: void;
  }
}

/** How many rows are shown at first, and added each time. */
const ROWS = 10;

export async function pageTenantRosterLoaded({
  page,
  signal,
}: OpenPage<'pageTenantRoster'>): Promise<void> {
  offerGuide(page, getDOM('tenantRosterHelpIcon'));
  const [content, spinner] = [getDOM('tenantRosterContent'), getDOM('trLoading')];
  const [buildings, chosen] = await Promise.all([
    getPartialBuildingList('names'),
    rosterBuilding(),
  ]);
  let building = buildings.find(({ buildingId }) => buildingId === chosen) ?? buildings[0];
  if (!building || signal.aborted) return;
  /** The tenants, each with its building: the user may choose another one before these are read. */
  async function readHere() {
    const { buildingId: id, buildingName: name } = building!;
    const tenants = await roster(id).read();
    return tenants?.map((tenant) => ({ ...tenant, building: { id, name } }));
  }
  // Not while another page covers this one: the roster is read when the user is back.
  const renew = async () => page.isConnected && renewRoster(building!.buildingId);
  onTransition(() => void quietly(renew()), signal);

  function controls(redraw: () => void, fetch: () => Promise<void>) {
    const update = (changes: Partial<RosterView>) => {
      changeView(changes);
      redraw();
    };
    return html`${guideTitle('tenantRosterHelpScreen', "A Building's Tenant Center")}
      <div class="filters">
        <div>
          ${hint('Select a building first!')}
          ${choice({
            id: 'tenantRosterList',
            label: getPMO().referToBuildingAs,
            isLabelHidden: true,
            rows: buildings,
            chosen: building,
            textOf: ({ buildingName }) => buildingName,
            async choose(one) {
              building = one;
              await chooseBuilding(one.buildingId);
              await fetch();
            },
          })}
        </div>
        <div>
          ${hint('Tenant center can be sorted')}
          ${choice({
            id: 'tenantRosterSubFilterList',
            label: 'Order',
            isLabelHidden: true,
            rows: Object.keys(SORTS) as Sort[],
            chosen: currentView().sorting,
            textOf: (sorting) => sorting,
            choose: (sorting) => update({ sorting }),
          })}
        </div>
        <div>
          ${hint('Filter tenant center by entering keyword')}
          ${textField({
            id: 'tenantRosterLookup',
            label: 'Lookup',
            isLabelHidden: true,
            placeholder: 'Enter lookup text...',
            value: currentView().lookup,
            change: (lookup) => update({ lookup }),
          })}
        </div>
      </div>`;
  }

  await showList(
    {
      id: 'tenantList',
      noun: 'tenants',
      canGrow: () => true,
      step: ROWS,
      rows: {
        get keys() {
          return roster(building!.buildingId).keys;
        },
        read: readHere,
      },
      renew,
      controls,
      arrange: (tenants) => arrange(tenants, currentView()),
      none: STRINGS.NO_TENANT_FOUND,
      hint: () => ({ text: STRINGS.USE_CORRECT_SPELLING }),
      idOf: ({ id }) => id,
      row: (tenant, index) =>
        tenantRow(tenant, index, () =>
          transition('pageTenantDetails', { tenant, building: tenant.building }),
        ),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}
