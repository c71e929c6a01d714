import { expect, onTestFinished, test, vi } from 'vitest';
import { setOnline } from '../../core/requests/online.ts';
import { endStay, stay } from '../../core/session/stay.ts';
import { NoRoomForData } from '../../core/reads/failure.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { StorageFailure } from '../../device/services.ts';
import { startClient } from '../../testing/client.ts';
import { registerData } from '../modules.ts';
import { keepOwnLists, renewOwnLists } from './own-lists.ts';

const renewed: string[] = [];
let renew: () => Promise<unknown>;
const own = (name: string) => async () => {
  renewed.push(name);
  await renew();
};
registerData({ loaders: {}, renewOwn: own('tasks') });
registerData({ loaders: {}, renewOwn: own('orders'), allowed: ({ showWO }) => showWO });
registerData({ loaders: {}, renewOwn: own('time'), allowed: ({ showTimeCards }) => showTimeCards });

async function start(renewing = async () => {}): Promise<readonly string[]> {
  renewed.length = 0;
  renew = renewing;
  const { said } = await startClient({ session: { showWO: true, intervalAutoSync: 15 } });
  await renewOwnLists();
  keepOwnLists(stay());
  return said;
}

function comeBack(minutes: number): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  document.dispatchEvent(new Event('visibilitychange'));
}

const ONCE = ['tasks', 'orders'];

test('The user’s own lists are renewed at the start, and once in an interval when they come back', async () => {
  await start();
  expect(renewed).toEqual(ONCE);
  comeBack(14);
  comeBack(2);
  comeBack(0);
  await vi.waitFor(() => expect(renewed).toEqual([...ONCE, ...ONCE]));
});

test('Without a network no list is tried after the first, and all come with it', async () => {
  onTestFinished(() => setOnline(true));
  await start();
  renewed.length = 0;
  renew = async () => setOnline(false);
  await renewOwnLists();
  expect(renewed).toEqual(['tasks']);
  renew = async () => {};
  setOnline(true);
  await vi.waitFor(() => expect(renewed).toEqual(['tasks', ...ONCE]));
});

test('Nothing more is renewed for who leaves meanwhile', async () => {
  await start();
  renewed.length = 0;
  renew = async () => endStay();
  await renewOwnLists();
  expect(renewed).toEqual(['tasks']);
});

test('A list that the server never answers keeps no other back', async () => {
  await start();
  renewed.length = 0;
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  renew = () => new Promise(() => {});
  await renewOwnLists();
  expect(renewed).toEqual(ONCE);
});

test('Who comes in hears that a full disk takes no new lists, and whoever stays hears it once a day', async () => {
  const full = async () => {
    throw new NoRoomForData(new StorageFailure('full', ''));
  };
  const said = await start(full);
  expect(said).toEqual([STRINGS.NOT_CURRENT_FULL]);
  comeBack(16);
  await vi.waitFor(() => expect(renewed).toEqual([...ONCE, ...ONCE]));
  expect(said).toHaveLength(1);
  comeBack(24 * 60);
  await vi.waitFor(() => expect(said).toHaveLength(2));
  expect(await start(full)).toHaveLength(1);
});
