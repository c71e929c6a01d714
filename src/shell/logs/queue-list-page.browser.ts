import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { getRefusedCalls, hasCalls, makeCall } from '../../core/queue/queue.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';

afterEach(() => void vi.restoreAllMocks());

test('who sends a refused change once more hears that they have sent a newer one since', async () => {
  let isLocked = true;
  let button = 1;
  const received: string[] = [];
  const { said } = await startClient({
    server({ value }) {
      if (!value) return {};
      received.push(value);
      return { success: !isLocked || value === 'new' };
    },
    press: () => button,
  });
  const readings = (value: string) =>
    changeReq(
      { subTT: 'UpdatePM', fsbmt: 'submitSaveReadings', sr: 17, value },
      { module_name: 'pms', about: 'pm_17', tells: 'readings' },
    );
  await makeCall([readings('old'), readings('new')]);
  await hasCalls();
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  expect(await hasCalls()).toBe(false);

  registerPages({ pageQueueList: () => import('./queue-list-page.ts') });
  await resetTo('pageQueueList');
  const sendAgain = page.getByRole('button', { name: 'Send once more' });
  await sendAgain.click();
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('a newer change')]));
  expect(await getRefusedCalls()).toHaveLength(1);

  isLocked = false;
  button = 2;
  await sendAgain.click();
  await vi.waitFor(() => expect(received.at(-1)).toBe('old'));
  await expect.element(sendAgain).not.toBeInTheDocument();
});
