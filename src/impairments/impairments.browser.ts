import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getSummaryTag } from '../buildings/buildings.ts';
import { setLastAccessedBuilding } from '../buildings/last-building.ts';
import { commit } from '../core/store/store.ts';
import { registerPages, resetTo, transition } from '../kit/pages.ts';
import { startClient } from '../testing/client.ts';
import { enter, find } from '../testing/section.ts';
import { decodeImpairment } from './impairment.ts';
import { registerImpairments } from './register.ts';
import { getLastImpairmentType, impairments } from './repository.ts';

const TYPES = {
  impairmentTypeData: [
    { id: 1, name: 'Other', profileId: 0 },
    { id: 2, name: 'Elevator', profileId: 0 },
  ],
  notificationProfileData: [],
  bldgData: [],
};
const ME = 70;
const OPEN = { site: 40, assignToId: ME, impairmentTypeId: 2, status: 'Open' };

let impairmentData: readonly object[] | undefined;

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerImpairments();

beforeEach(async () => {
  await resetTo('pageMenu');
  impairmentData = [{ ...OPEN, id: 501, serviceRequestId: 1 }];
  await startClient({
    session: { partyId: ME, showImpairments: true, impairmentStatuses: [{ id: 'Open' }] },
    server: ({ subTT }) =>
      subTT === 'getImpairmentTypes' ? TYPES : { impairmentData, timestamp: 1700 },
  });
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const buildings = ['Harbor', 'Mill'].map((buildingName, index) => ({
    buildingId: 40 + index,
    buildingName,
    hasImpairmentModule: true,
  }));
  await commit([[getSummaryTag('namesForImpairments'), JSON.stringify(buildings)]]);
});

const chosen = (id: string) =>
  (find(id) as unknown as HTMLSelectElement | null)?.selectedOptions[0]?.text.trim();

test('a half-filled form stays with its building and type, wherever the user has been since', async () => {
  await setLastAccessedBuilding('40');
  await transition('pageImpairmentCreate');
  // The phone had no types.
  await vi.waitFor(() => expect(find('ddNewImpType')!.textContent).toContain('Elevator'));
  enter('txtNewImpSystem', 'Lift 3');
  await resetTo('pageMenu');
  await setLastAccessedBuilding('41');
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('txtNewImpSystem')!.value).toBe('Lift 3'));
  expect(chosen('ddNewImpBuilding')).toBe('Harbor');
});

test('the type of the one last opened is remembered', async () => {
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impli_0')).not.toBeNull());
  await transition('pageImpairmentEdit', { id: '1' });
  await vi.waitFor(async () => expect(await getLastImpairmentType()).toBe('2'));
});

test('what was made here is there although the list has never come', async () => {
  impairmentData = undefined;
  const id = 'VANTROIDENTIMPID1';
  const made = decodeImpairment({ ...OPEN, siteName: 'Mill', id, serviceRequestId: id });
  await commit(impairments.add(made));
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impli_0')?.textContent).toContain('Mill'));
  enter('ddBuildingImp', '2');
  await vi.waitFor(() => expect(find('impListContent')!.textContent).toContain('not be loaded'));
});
