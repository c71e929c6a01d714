import { expect, onTestFinished, test, vi } from 'vitest';
import { getPMO } from '../core/session/session.ts';
import { commit } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { StorageFailure } from '../device/services.ts';
import { startClient } from '../testing/client.ts';
import { secondsOf } from './clock.ts';
import { readClocks, tick, setClockStatus } from './clocks.ts';
import { isClockRunning, keepTime } from './keep-time.ts';

const leak = { id: '17', module: 'workorders' } as const;
const HOUR = 3_600_000;
const MORNING = new Date(2026, 7, 5, 9).getTime();

/** A window of the client, until it is closed. */
async function open(): Promise<{ close(): Promise<void> }> {
  const stay = new AbortController();
  onTestFinished(() => stay.abort());
  await keepTime(stay.signal);
  return {
    async close() {
      const before = await countWindows();
      stay.abort();
      await vi.waitFor(async () => expect(await countWindows()).toBe(before - 1));
    },
  };
}

/** Counts only those of this test's user, since other tests run at the same time. */
async function countWindows(): Promise<number> {
  const { held = [] } = await navigator.locks.query();
  return held.filter(({ name }) => name?.includes(getPMO().id)).length;
}

/** In hours. */
const worked = async () =>
  (await readClocks()).map((clock) => Math.floor(secondsOf(clock, Date.now()) / 3600));

test.each([
  ['stands where the client ended', 1, 1, 1],
  ['runs on where the user went on working', 2, 3, 1],
  ['is asked about until there is an answer', 0, 1, 2],
])('A clock %s', async (_, press, hours, questions) => {
  vi.useFakeTimers({ toFake: ['Date'], now: MORNING });
  onTestFinished(() => void vi.useRealTimers());
  const { said } = await startClient({ press: () => press });
  const first = await open();
  await commit(setClockStatus(leak, 'running'));
  await vi.waitFor(() => expect(isClockRunning()).toBe(true));
  vi.setSystemTime(MORNING + HOUR);
  document.dispatchEvent(new Event('visibilitychange'));
  // Waits until the tick is stored.
  await commit([['later', '']]);
  await first.close();

  vi.setSystemTime(MORNING + 3 * HOUR);
  const second = await open();
  await vi.waitFor(async () => expect(await worked()).toEqual([hours]));
  await second.close();
  // If the clock runs on, the next start asks about it again.
  if (press !== 2) await open();
  expect(said).toHaveLength(questions);
  expect(said[0]).toMatch(/closed at 10:00 AM on 08\/05\/2026.*paused at 01:00/s);
});

test('A clock stands where the client ended, though a full disk could not store that at first', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: MORNING });
  onTestFinished(() => void vi.useRealTimers());
  await startClient({ press: () => 1 });
  const first = await open();
  await commit(setClockStatus(leak, 'running'));
  vi.setSystemTime(MORNING + HOUR);
  await commit(tick());
  await first.close();

  const { storage } = device;
  const transact = storage.transact.bind(storage);
  const writing = vi.spyOn(storage, 'transact');
  onTestFinished(() => writing.mockRestore());
  writing.mockImplementation(async (tables, mode, ...work) => {
    if (mode === 'readwrite') throw new StorageFailure('full', '');
    return transact(tables, mode, ...work);
  });
  vi.setSystemTime(MORNING + 15 * HOUR);
  void open();
  await vi.waitFor(() => expect(writing.mock.calls.map(([, mode]) => mode)).toContain('readwrite'));
  writing.mockRestore();
  dispatchEvent(new Event('online'));
  await vi.waitFor(async () => expect(await worked()).toEqual([1]));
});

test('A clock runs on from now where the phone’s time was set back while the client was closed', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: MORNING });
  onTestFinished(() => void vi.useRealTimers());
  const { said } = await startClient({ press: () => 2 });
  const first = await open();
  await commit(setClockStatus(leak, 'running'));
  vi.setSystemTime(MORNING + HOUR);
  await commit(tick());
  await first.close();

  vi.setSystemTime(MORNING - 20 * HOUR);
  await open();
  await vi.waitFor(async () => expect(await readClocks()).toMatchObject([{ status: 'running' }]));
  expect(said[0]).toContain('closed at 01:00 PM on 08/04/2026');
  vi.setSystemTime(MORNING - 18 * HOUR);
  expect(await worked()).toEqual([3]);
});

test('A second window leaves a running clock alone, and so does the end of the first', async () => {
  const { said } = await startClient();
  const first = await open();
  await commit(setClockStatus(leak, 'running'));
  await open();
  await first.close();
  await open();
  expect(said).toEqual([]);
  expect(await readClocks()).toMatchObject([{ status: 'running' }]);
});

test('A window that the browser has frozen doesn’t count as open, and comes back without a question', async () => {
  const { said } = await startClient();
  await open();
  await commit(setClockStatus(leak, 'running'));
  document.dispatchEvent(new Event('freeze'));
  await vi.waitFor(async () => expect(await countWindows()).toBe(0));
  document.dispatchEvent(new Event('resume'));
  await vi.waitFor(async () => expect(await countWindows()).toBe(1));
  expect(said).toEqual([]);
  expect(await readClocks()).toMatchObject([{ status: 'running' }]);
});
