import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { getCalls, getRefusedCalls, hasCalls, makeCall } from '../../core/queue/queue.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { currentPage, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageTransactionDetails: () => import('./transaction-details-page.ts'),
});

let takesAll: boolean;
const body = () => document.getElementById('transactDetailsBody')?.innerText;

beforeEach(async () => {
  takesAll = false;
  await startClient({
    press: () => 2,
    server: ({ fsbmt }) => (fsbmt ? { success: takesAll, message: ['It is locked.'] } : {}),
  });
  await resetTo('pageMenu');
});

test('a change is read whole by its author; the technical part, which may be shown to others, has no secrets', async () => {
  const formValues = [['NAME', 'Ann\nLee']] as const;
  await makeCall(changeReq({ j_password: 'secret' }, { touches: addition('person'), formValues }));
  const [call] = await getCalls();
  await transition('pageTransactionDetails', { call: call! });
  await expect.poll(body).toMatch(/Waiting to be sent\s+NAME\s+Ann\nLee/);
  const raw = document.querySelector<HTMLTextAreaElement>('#txtTransactionData')!.value;
  const { textContent } = document.querySelector('#transactDetailsBody details')!;
  expect(raw + textContent).toContain('submitComment');
  expect(raw + textContent).not.toMatch(/secret|Ann/);

  takesAll = true;
  await hasCalls();
  await expect.poll(body, { timeout: 5000 }).toContain('It waits no more');
  expect(body()).toContain('Lee');
});

test('what can’t go without another one leads to that, and both are deleted together', async () => {
  const about = { recordKey: 'insp_17' };
  await makeCall([
    changeReq({ comment: 'Flat' }, { ...about, touches: 'answer 1' }),
    changeReq({ comment: 'Done' }, { ...about, touches: 'closing', dependsOn: ['answer'] }),
  ]);
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  while (await hasCalls()) now.mockReturnValue(Date.now() + 60_000);
  now.mockRestore();
  const [, end] = await getRefusedCalls();
  await transition('pageTransactionDetails', { call: end! });
  await page.getByRole('button', { name: /“Flat”.*Refused/ }).click();
  await expect.poll(body).toMatch(/With it:\s+Comment “Done”/);
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(currentPage).toBe('pageTransactionDetails');
  await expect.poll(getRefusedCalls).toEqual([]);
  await expect.poll(body, { timeout: 5000 }).toContain('It waits no more');
});
