import { expect, onTestFinished, test, vi } from 'vitest';
import { commit, getKV } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { ClockMoved, pause, readClocks, readTimer, tick, turn } from './clocks.ts';

const leak = { id: '17', module: 'workorders' } as const;
const noise = { id: '18', module: 'workorders' } as const;

test('One clock runs at a time, and nothing is kept of what comes too late', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  await startClient();
  await commit(turn(leak, 'running'));
  const tooLate = [
    () => turn(noise, 'running'),
    () => turn(leak, 'running'),
    () => turn(leak, 'commited'),
  ];
  for (const step of tooLate) {
    await expect(commit([['arrival', 'yes'], ...step()])).rejects.toBeInstanceOf(ClockMoved);
  }
  expect(await getKV('arrival')).toBe('');

  vi.setSystemTime(60_000);
  await commit(pause(leak.id));
  await commit(turn(noise, 'running'));
  vi.setSystemTime(90_000);
  await commit(pause(leak.id));
  await commit(pause());
  await commit(turn(leak, 'stopped'));
  await commit(turn(leak, 'commited'));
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
  await commit(turn(leak, 'running'));
  pass(90 * MINUTE);
  await commit(tick());
  pass(change);
  await commit(tick());
  // Another window.
  await commit(tick());
  pass(30 * MINUTE);
  await commit(pause());

  // That was no time of the next one's.
  pass(-change);
  await commit(turn(noise, 'running'));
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
  await commit(turn(leak, 'running'));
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
  await commit(turn({ id: placeholder, module: 'workorders' }, 'running'));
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
