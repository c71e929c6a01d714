/** The tenants of a building: how satisfied each is, how much work there is, and who needs attention. */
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
import { arrange, SORTS, type Look, type Sort } from './arrange.ts';
import { chooseBuilding, currentLook, lookAt, rosterBuilding } from './look.ts';
import { tenantRow } from './tenant-row.ts';
import markup from './tenant-roster-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantRoster: void;
  }
}

/** At a time. */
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
  /** Each with its building: the user may have chosen the next one before its tenants are there. */
  async function readHere() {
    const { buildingId: id, buildingName: name } = building!;
    const tenants = await roster(id).read();
    return tenants?.map((tenant) => ({ ...tenant, building: { id, name } }));
  }
  // Behind the page of a tenant nobody needs it: it is read when the user is back.
  const renew = async () => page.isConnected && renewRoster(building!.buildingId);
  onTransition(() => void quietly(renew()), signal);

  function controls(redraw: () => void, fetch: () => Promise<void>) {
    const look = (changes: Partial<Look>) => {
      lookAt(changes);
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
            chosen: currentLook().sorting,
            textOf: (sorting) => sorting,
            choose: (sorting) => look({ sorting }),
          })}
        </div>
        <div>
          ${hint('Filter tenant center by entering keyword')}
          ${textField({
            id: 'tenantRosterLookup',
            label: 'Lookup',
            isLabelHidden: true,
            placeholder: 'Enter lookup text...',
            value: currentLook().lookup,
            change: (lookup) => look({ lookup }),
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
      arrange: (tenants) => arrange(tenants, currentLook()),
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
