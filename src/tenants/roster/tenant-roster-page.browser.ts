import { expect, test } from 'vitest';
import { getSummaryTag } from '../../buildings/buildings.ts';
import { commit } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { fillDisk, useSmallDisk } from '../../testing/disk.ts';
import { choose, find, shows } from '../../testing/screen.ts';
import { registerTenants } from '../register.ts';
import { rosterKey } from '../repository.ts';

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerTenants();

test('a full disk shows the tenants of the chosen building, and of no other', async () => {
  await useSmallDisk(400_000);
  await startClient({ session: { showTenantComm: true } });
  const buildings = ['Tower', 'Annex'].map((buildingName) => ({
    buildingId: buildingName,
    buildingName,
  }));
  await commit([
    [getSummaryTag('names'), JSON.stringify(buildings)],
    [rosterKey('Tower'), JSON.stringify([{ id: 1, name: 'Acme' }])],
    [rosterKey('Annex'), JSON.stringify([{ id: 2, name: 'Zeta' }])],
  ]);
  await fillDisk();
  await resetTo('pageMenu');
  await transition('pageTenantRosterBuildingSelect');
  await choose('tenantRosterListBuildingSelect', 'Annex');
  await shows('tenantList', 'Zeta');
  expect(find('tenantList')!.innerText).not.toContain('Acme');
});
