import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { VERSION } from '../../core/constants.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { type Bucket } from '../../core/queue/write.ts';
import type { Session } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { commit, setKV } from '../../core/store/store.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { icon, type IconName } from '../../kit/views/icons.ts';
import { registerModule } from '../../records/modules.ts';
import { registerTiles } from '../../records/tiles.ts';
import type { DataSource, ModuleName } from '../../sync/modules.ts';
import { countDownloads } from '../../sync/counters.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { fillDisk, makeRoom, useSmallDisk } from '../../testing/disk.ts';
import { aModule } from '../../testing/module.ts';
import { greet } from '../notices/greet.ts';

const opened = vi.fn();

function module(
  name: ModuleName,
  label: string,
  sign: IconName,
  allowed: (session: Session) => boolean,
  lists: DataSource['lists'] = {},
): void {
  const tile = { id: `li-${name}`, label, icon: icon(sign) };
  const made = aModule(name, { allowed, tile, lists, open: () => opened(name) });
  registerTiles(made.tile);
  registerModule(made);
}

beforeAll(() => {
  registerPages({ pageMenu: () => import('./menu-page.ts') });
  // Registered in any order, shown in the menu's own.
  module('timecards', 'Time Cards', 'timeCard', ({ showTimeCards }) => showTimeCards);
  module('workorders', 'Work Orders', 'wrench', ({ showWO }) => showWO, {
    workorders: async () => [],
    workorders_unassigned: async () => [],
  });
  module('incidents', 'Incidents', 'warning', ({ showIncidents }) => showIncidents);
});

async function openMenu(session: object): Promise<void> {
  await startClient({ session: { name: 'Ann Lee', ...session } });
  await setKV('whatIsNewVersion', VERSION);
  await resetTo('pageMenu');
}

const write = (bucket: Bucket) => makeCall(changeReq({ subTT: 'Update' }, { module_name: bucket }));

const tiles = () =>
  [...document.querySelectorAll('.tile')].map((tile) =>
    (tile as HTMLElement).innerText.replaceAll(/\s+/g, ' ').trim(),
  );

test('only what the user may use is there, and nothing counts while all goes by itself', async () => {
  await openMenu({ showWO: 'true', userCanSubmitTimeCards: 1 });
  await write('workorders');
  await vi.waitFor(() => expect(tiles()).toEqual(['Work Orders', 'Time Cards']));
  expect(document.getElementById('loggedUserName')!.textContent).toBe('Ann Lee');
  await expect.element(page.getByRole('button', { name: 'Refresh' })).not.toBeInTheDocument();
});

test('on a full disk the menu opens as ever, and says what is new once there is room', async () => {
  await useSmallDisk(400_000);
  const { said } = await startClient();
  await fillDisk();
  await resetTo('pageMenu');
  await greet(stay());
  expect(said).toEqual([]);
  await makeRoom();
  await resetTo('pageMenu');
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('This version')]));
});

test('on demand the tiles say what waits on either side', async () => {
  await openMenu({ showWO: true, showIncidents: true, manualSyncEnabled: true });
  const indicator = document.getElementById('refreshIndicatorMenu')!;
  await vi.waitFor(() => expect(tiles()).toEqual(['Work Orders', 'Incidents']));
  await vi.waitFor(() => expect(indicator.checkVisibility()).toBe(true));
  const colorOf = () => getComputedStyle(indicator).color;
  const idle = colorOf();

  // What waits for a module that the user can't see is not their concern.
  await write('timecards');
  await commit([countDownloads('7', { timecards: 4 })]);
  await write('workorders');
  await write('workorders_unassigned');
  await vi.waitFor(() => expect(tiles()).toEqual(['Work Orders 2 to send', 'Incidents']));
  expect(colorOf()).not.toBe(idle);

  await commit([countDownloads('7', { workorders_unassigned: 3, incidents: 0 })]);
  await commit([countDownloads('8', { incidents: 9 })]);
  await vi.waitFor(() =>
    expect(tiles()).toEqual(['Work Orders 2 to send 3 to fetch', 'Incidents']),
  );
});
