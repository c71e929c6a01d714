import { expect, onTestFinished, test, vi } from 'vitest';
import { commit, getKV } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { ClockConflict, pause, readClocks, readTimer, tick, setClockStatus } from './clocks.ts';

const leak = { id: '17', module: 'workorders' } as const;
const noise = { id: '18', module: 'workorders' } as const;

test('One clock runs at a time, and nothing is kept of what comes too late', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  await startClient();
  await commit(setClockStatus(leak, 'running'));
  const tooLate = [
    () => setClockStatus(noise, 'running'),
    () => setClockStatus(leak, 'running'),
    () => setClockStatus(leak, 'commited'),
  ];
  for (const step of tooLate) {
    await expect(commit([['arrival', 'yes'], ...step()])).rejects.toBeInstanceOf(ClockConflict);
  }
  expect(await getKV('arrival')).toBe('');

  vi.setSystemTime(60_000);
  await commit(pause(leak.id));
  await commit(setClockStatus(noise, 'running'));
  vi.setSystemTime(90_000);
  await commit(pause(leak.id));
  await commit(pause());
  await commit(setClockStatus(leak, 'stopped'));
  await commit(setClockStatus(leak, 'commited'));
  expect(await readClocks()).toMatchObject([
    { ...leak, status: 'commited', ticks: 60 },
    { ...noise, status: 'paused', ticks: 30 },
  ]);
});

const MINUTE = 60_000;
const A_DAY = 24 * 60 * MINUTE;

test.each([
  ['back', -A_DAY],
  ['ahead', A_DAY],
])('What a clock has counted stays when the phone’s time is set %s by a day', async (_, change) => {
  let now = new Date('2027-03-01T08:00').getTime();
  vi.useFakeTimers({ toFake: ['Date'], now });
  onTestFinished(() => void vi.useRealTimers());
  const pass = (time: number) => vi.setSystemTime((now += time));
  await startClient();
  await commit(setClockStatus(leak, 'running'));
  pass(90 * MINUTE);
  await commit(tick());
  pass(change);
  await commit(tick());
  // As from another window.
  await commit(tick());
  pass(30 * MINUTE);
  await commit(pause());

  // A change of time before it is started doesn't affect the next clock.
  pass(-change);
  await commit(setClockStatus(noise, 'running'));
  pass(10 * MINUTE);
  await commit(tick());
  pass(change);
  await commit(pause());
  const counted = (await readClocks()).map(({ id, ticks }) => [id, ticks / 60]);
  expect(counted).toEqual([
    ['18', 10],
    ['17', 120],
  ]);
});

test('A window that opens after a night counts the hours that another one has slept through', async () => {
  const now = new Date('2027-03-01T18:00').getTime();
  vi.useFakeTimers({ toFake: ['Date'], now });
  onTestFinished(() => void vi.useRealTimers());
  await startClient();
  await commit(setClockStatus(leak, 'running'));
  vi.setSystemTime(now + 13 * 60 * MINUTE);
  const window = './clocks.ts?new-window';
  const opened = (await import(/* @vite-ignore */ window)) as typeof import('./clocks.ts');
  await commit(opened.tick());
  await commit(pause());
  expect(await readClocks()).toMatchObject([{ ticks: 13 * 60 * 60 }]);
});

test('A record made on the phone has the same clock before and after it gets its number', async () => {
  await startClient();
  const placeholder = 'VANTROIDENTWOID1';
  const made = { serviceRequestId: placeholder, externalMapping: '' };
  const numbered = { serviceRequestId: '17', externalMapping: placeholder };
  await commit(setClockStatus({ id: placeholder, module: 'workorders' }, 'running'));
  for (const record of [made, numbered]) {
    expect(await readTimer(record)).toMatchObject({
      clock: { status: 'running' },
      other: undefined,
    });
  }
  expect(await readTimer({ serviceRequestId: '18', externalMapping: '' })).toMatchObject({
    clock: undefined,
    other: { id: placeholder },
  });
});
