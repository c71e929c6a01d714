import { expect, onTestFinished, test, vi } from 'vitest';
import { getSummaryTag } from '../../buildings/buildings.ts';
import { setKV } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { choose } from '../../testing/screen.ts';
import { find, press } from '../../testing/screen.ts';
import { registerIncidents } from '../register.ts';

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerIncidents();

test('a building without types of incidents says so before anything else is filled in', async () => {
  await resetTo('pageMenu');
  const { said } = await startClient({ session: { showIncidents: true } });
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const theft = [{ id: 22, name: 'Theft' }];
  const buildings = [
    { buildingId: 40, buildingName: 'Harbor', incidentTypes: theft },
    { buildingId: 41, buildingName: 'Mill', incidentTypes: [] },
  ];
  await setKV(getSummaryTag('incidentTypes'), JSON.stringify(buildings));
  await transition('pageNewInc');
  const says = (text: string) =>
    vi.waitFor(() => expect(find('newIncPane')!.textContent).toContain(text));

  await choose('ddBuildingInc2', 'Mill');
  await says('This building has no types of incidents');
  await press('btnNewInc2');
  await vi.waitFor(() => expect(said[0]).toContain('has no types of incidents'));
  await choose('ddBuildingInc2', 'Harbor');
  await says('Theft');
  expect(find('newIncPane')!.textContent).not.toContain('has no types');
});
