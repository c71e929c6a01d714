import { beforeEach, expect, test, vi } from 'vitest';
import { getBuildingTag, getSummaryTag } from '../../buildings/buildings.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { setKV, commit } from '../../core/store/store.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { queuedParameters } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { choose, field, press, type } from '../../testing/screen.ts';
import { followOffers } from './offer.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageSendBroadcastMes: () => import('./send-broadcast-mes-page.ts'),
  pageCreateMessage: () => import('./create-message-page.ts'),
});

let said: readonly string[];
/** The button that the user presses when asked. */
let pressed: number;

const building = (name: string, groups: object[], hasSendWordNow: boolean) =>
  JSON.stringify({
    data: [
      { buildingName: name, hasSendWordNow, broadcastMessaging: { groups, templates: [DRILL] } },
    ],
  });
const DRILL = { name: 'Drill', subject: 'Drill today', message: 'Leave' };
const TENANTS = { id: 1, name: 'Tenants' };
/** Has no id, and must not count as chosen from the start. */
const NOBODY = { name: 'Nobody' };

beforeEach(async () => {
  await resetTo('pageMenu');
  pressed = 1;
  ({ said } = await startClient({ press: () => pressed }));
  const names = [40, 41].map((id) => ({ buildingId: id, buildingName: `Tower ${id}` }));
  const codes = [40, 41, 42].map((buildingId) => ({ buildingId, hashCode: 1 }));
  await commit([
    [getSummaryTag('names'), JSON.stringify(names)],
    ['GetBuildingUpdates7', JSON.stringify({ data: codes })],
    [getBuildingTag('40'), building('Tower 40', [TENANTS], true)],
    [
      getBuildingTag('41'),
      building('Tower 41', [NOBODY, TENANTS, { id: 2, name: 'Owners' }], true),
    ],
  ]);
  await transition('pageSendBroadcastMes');
});

const groups = async () => {
  const { options } = await field<HTMLSelectElement>('ddSendBrGroup');
  return Array.from(options, ({ text }) => text.trim()).slice(1);
};

test('Of several choices the last counts, however late the others are read', async () => {
  const shown: (number | undefined)[] = [];
  const { signal } = new AbortController();
  const offers = followOffers(() => shown.push(offers.current?.groups.length), signal);
  offers.choose(['40', '41']);
  offers.choose(['40']);
  await offers.read();
  // By now the first would have been read, too.
  const later = followOffers(() => {}, signal);
  later.choose(['40', '41', '40', '41']);
  await later.read();
  expect(shown).toEqual([1]);
});

test('Who leaves right after the tap has sent it to the group that they had chosen', async () => {
  await resetTo('pageMenu');
  const written = { building: 'all', group: '2', addresses: ['ann@x.example'] };
  const words = { subject: 'Fire', message: 'Leave the building' };
  await setKV(storeKeyOf('broadcast'), JSON.stringify({ ...written, ...words }));
  await transition('pageSendBroadcastMes');
  // By then the groups are still being read.
  await new Promise<void>((resolve) => {
    const drawn = new MutationObserver(() => resolve());
    drawn.observe(document.getElementById('broadcast')!, { childList: true });
  });
  expect(document.getElementById('ddSendBrGroup')).toHaveProperty('value', '0');
  await press('btnSendBroadCastMessage');
  await resetTo('pageMenu');
  const expected = [{ group: '2', bcXRecips: 'ann@x.example' }];
  await vi.waitFor(async () => expect(await queuedParameters()).toMatchObject(expected));
});

test('A template takes the place of the user’s own words only once they agree', async () => {
  await choose('ddSendBrBuilding', 'Tower 40');
  await press('btnCreateMessage');
  await type('txtSendBrSubject', 'Noon');
  await type('txtSendBrMsg', 'No water');
  await press('btnDoneMes');
  await choose('ddSendBrMsgTemplate', 'Drill');
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('This template takes')]));
  await vi.waitFor(async () =>
    expect(await field('ddSendBrMsgTemplate')).toHaveProperty('value', '0'),
  );
  expect((await field('subjectView')).textContent).toBe('Noon');
  pressed = 2;
  await choose('ddSendBrMsgTemplate', 'Drill');
  await vi.waitFor(async () =>
    expect((await field('subjectView')).textContent).toBe('Drill today'),
  );
  // Nobody is asked about words that came from a template.
  await choose('ddSendBrMsgTemplate', '-- Select a template (optional) --');
  await field('btnCreateMessage');
  expect(said).toHaveLength(2);
});

test('A building that the phone lacks says so', async () => {
  await choose('ddSendBrBuilding', 'All Buildings');
  await vi.waitFor(async () => expect(await groups()).toEqual(['Tenants', 'Owners']));
  expect(document.getElementById('liRecipients')!.textContent).toContain('A building is not on');
  // The phone can't know whether that building has the telephone service.
  await press('chkDeliveryPhone');
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('A building is not on')]));
  expect((await field('chkDeliveryPhone')).checked).toBe(false);
});

test('What a building has no longer is no longer sent', async () => {
  await choose('ddSendBrBuilding', 'Tower 41');
  await vi.waitFor(async () => expect(await groups()).toContain('Owners'));
  await choose('ddSendBrGroup', 'Owners');
  await press('chkDeliveryPhone');
  await vi.waitFor(async () => expect((await field('chkDeliveryPhone')).checked).toBe(true));
  await setKV(getBuildingTag('41'), building('Tower 41', [TENANTS], false));
  await vi.waitFor(async () => expect(await groups()).toEqual(['Tenants']));
  expect((await field('chkDeliveryPhone')).checked).toBe(false);
  await press('btnSendBroadCastMessage');
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('select a Group')]));
  expect(await getCalls()).toEqual([]);
});

test('Nobody takes the few who were added for the group that was chosen and is gone', async () => {
  await resetTo('pageMenu');
  const written = { building: '40', group: '2', addresses: ['ann@x.example'] };
  const words = { subject: 'Fire', message: 'Leave the building' };
  await setKV(storeKeyOf('broadcast'), JSON.stringify({ ...written, ...words }));
  await transition('pageSendBroadcastMes');
  await field('ddSendBrGroup');
  await press('btnSendBroadCastMessage');
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('no longer there')]));
  expect(await getCalls()).toEqual([]);
  await press('btnSendBroadCastMessage');
  await vi.waitFor(async () =>
    expect((await getCalls())[0]?.write!.parameters).toMatchObject({ group: 0 }),
  );
});
