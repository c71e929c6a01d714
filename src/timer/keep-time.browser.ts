import { expect, onTestFinished, test, vi } from 'vitest';
import { getPMO } from '../core/session/session.ts';
import { commit } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { secondsOf } from './clock.ts';
import { readClocks, turn } from './clocks.ts';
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

/** Of this test's user: others run beside it. */
async function countWindows(): Promise<number> {
  const { held = [] } = await navigator.locks.query();
  return held.filter(({ name }) => name?.includes(getPMO().id)).length;
}

/** In hours. */
const worked = async () =>
  (await readClocks()).map((clock) => Math.floor(secondsOf(clock, Date.now()) / 3600));

/** Works for an hour, and comes back two hours after the client has ended; answers what is said then. */
async function comeBack(press: number): Promise<readonly string[]> {
  vi.useFakeTimers({ toFake: ['Date'], now: MORNING });
  onTestFinished(() => void vi.useRealTimers());
  const { said } = await startClient({ press: () => press });
  const window = await open();
  await commit(turn(leak, 'running'));
  await vi.waitFor(() => expect(isClockRunning()).toBe(true));
  vi.setSystemTime(MORNING + HOUR);
  document.dispatchEvent(new Event('visibilitychange'));
  // It is noted before the client ends.
  await commit([['later', '']]);
  await window.close();
  vi.setSystemTime(MORNING + 3 * HOUR);
  await open();
  return said;
}

test('A clock stands where the client ended, unless the user went on working', async () => {
  const said = await comeBack(1);
  expect(said).toEqual([
    expect.stringMatching(/closed at 10:00 AM, Aug 5.*paused at 01:00.*the 02:00 since/s),
  ]);
  expect(isClockRunning()).toBe(false);
  expect(await worked()).toEqual([1]);

  await comeBack(2);
  await vi.waitFor(() => expect(isClockRunning()).toBe(true));
  expect(await worked()).toEqual([3]);
});

test('A second window leaves a running clock alone, and so does the end of the first', async () => {
  const { said } = await startClient();
  const first = await open();
  await commit(turn(leak, 'running'));
  await open();
  await first.close();
  await open();
  expect(said).toEqual([]);
  expect(await readClocks()).toMatchObject([{ status: 'running' }]);
});
