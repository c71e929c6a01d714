import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { Part } from '../../core/queue/parts.ts';
import { getRefusedCalls, hasCalls, makeCall } from '../../core/queue/queue.ts';
import { addition, CLOSE } from '../../core/queue/touched-parts.ts';
import type { QueuedWrite } from '../../core/queue/write.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { untilNoneWaits } from '../../testing/refusals.ts';

afterEach(() => void vi.restoreAllMocks());

test.each<[string, Partial<QueuedWrite>]>([
  ['a newer change', { recordKey: 'pm_17', touches: 'readings' }],
  ['a later message', { keepsOrder: true, touches: addition('message') }],
])('who sends a refused change once more hears that the server has %s', async (words, options) => {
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
  await makeCall([changeReq({ value: 'old' }, options), changeReq({ value: 'new' }, options)]);
  await hasCalls();
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  expect(await hasCalls()).toBe(false);

  registerPages({ pageQueueList: () => import('./queue-list-page.ts') });
  await resetTo('pageQueueList');
  const sendAgain = page.getByRole('button', { name: 'Send once more' });
  await sendAgain.click();
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining(words)]));
  expect(await getRefusedCalls()).toHaveLength(1);

  isLocked = false;
  button = 2;
  await sendAgain.click();
  await vi.waitFor(() => expect(received.at(-1)).toBe('old'));
  await expect.element(sendAgain).not.toBeInTheDocument();
});

test('who deletes a change that is sent while they are asked hears that the server may have it', async () => {
  let isDown = true;
  const { said } = await startClient({
    server: () => (isDown ? undefined : {}),
    async press() {
      isDown = false;
      await hasCalls();
      return 2;
    },
  });
  await makeCall(changeReq({}));
  registerPages({ pageQueueList: () => import('./queue-list-page.ts') });
  await resetTo('pageQueueList');
  await page.getByRole('button', { name: 'Delete' }).click();
  await vi.waitFor(() => expect(said).toEqual([expect.any(String), STRINGS.WAITS_NO_MORE]));
});

test('who deletes a photo hears that the record is open again whose closing waits for it', async () => {
  const { said } = await startClient({ server: () => undefined });
  const order = { subTT: 'UpdateWO', sr: 17 };
  await makeCall([
    changeReq(order, { recordKey: 'wo_17', touches: addition('photo') }),
    changeReq(order, { recordKey: 'wo_17', touches: CLOSE, dependsOn: ['photo'] }),
  ]);
  registerPages({ pageQueueList: () => import('./queue-list-page.ts') });
  await resetTo('pageQueueList');
  await page.getByRole('button', { name: 'Delete' }).first().click();
  await vi.waitFor(() =>
    expect(said).toEqual([expect.stringContaining('Then work order 17 is open again.')]),
  );
});

test('all that were refused go out once more with one tap, in their order, but for those that would take something back or be there twice', async () => {
  let isLocked = true;
  const received: string[] = [];
  await startClient({
    server({ value }) {
      if (!value) return {};
      if (!isLocked) received.push(value);
      return { success: !isLocked || value === 'new' };
    },
  });
  const answers = (value: string, ...touches: readonly Part[]) =>
    changeReq({ subTT: 'UpdateIns', value }, { recordKey: 'insp_17', touches });
  const all = [
    answers('a', 'answer 1', 'answer 2'),
    answers('b', 'answer 3'),
    answers('c', 'flag'),
  ];
  const labor = changeReq({ value: 'd' }, { touches: addition('labor') });
  const incident = changeReq({ value: 'e' }, { creates: 'VANTRO1', touches: addition('record') });
  const person = changeReq({ value: 'f' }, { adds: 'VANTRO2', touches: 'person VANTRO2' });
  await makeCall([...all, labor, incident, person, answers('new', 'answer 2')]);
  await untilNoneWaits();

  registerPages({ pageQueueList: () => import('./queue-list-page.ts') });
  await resetTo('pageQueueList');
  isLocked = false;
  await page.getByRole('button', { name: 'Send 2 once more' }).click();
  await vi.waitFor(() => expect(received).toEqual(['b', 'c']));
  const left = (await getRefusedCalls()).map(({ write }) => write!.parameters['value']);
  expect(left).toEqual(['a', 'd', 'e', 'f']);
});
