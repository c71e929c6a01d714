import { expect, test } from 'vitest';
import { commit } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { readClocks, setClockStatus } from './clocks.ts';
import { switchToRunning } from './switch.ts';

registerWorkOrders();

test.each([
  ['the server has it no more', () => ({ data: [] }), 'could not be found'],
  ['there is no network', () => undefined, 'Cannot access'],
])('A running clock gives way when %s', async (_, server, reason) => {
  const { said } = await startClient({ session: { showWO: true }, server });
  await commit(setClockStatus({ id: '17', module: 'workorders' }, 'running'));
  await switchToRunning();
  expect(said).toEqual([
    expect.stringContaining(reason),
    expect.stringContaining('Its timer is paused'),
  ]);
  expect(await readClocks()).toMatchObject([{ status: 'paused' }]);
});
