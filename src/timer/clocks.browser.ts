import { expect, onTestFinished, test, vi } from 'vitest';
import { commit, getKV } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { ClockMoved, pause, readClocks, readTimer, turn } from './clocks.ts';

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
