/*
 * Drives the messages page with one stored message and a mocked `find`, to pin down which outcomes
 * of opening a record take the message off the list. The first tap meets a timeout and leaves it
 * unread. The second learns that the record doesn't exist, which counts as read and queues the
 * call that tells the server.
 */
import { expect, test, vi } from 'vitest';
import { getCalls } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { setKV } from '../../core/store/store.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { registerModule } from '../../records/modules.ts';
import { startClient } from '../../testing/client.ts';
import { aModule } from '../../testing/module.ts';
import { myMessages } from './my-messages.ts';

const find = vi.fn<() => Promise<string | undefined>>();
registerPages({ pageMyMessages: () => import('./my-messages-page.ts') });
registerModule(
  aModule('workorders', {
    records: { sentAs: ['wo'], find, missing: 'There is no such work order.' },
  }),
);

test('a message stays until its record was opened, or the server has none', async () => {
  const { said } = await startClient();
  const message = { id: 5, objectId: 17, objectType: 'wo', subject: 'The key is at the desk' };
  // Stored as text in the shape that `decode` expects: without an array in `data`, the list would
  // count as never loaded.
  await setKV(myMessages.key, JSON.stringify({ data: [message] }));
  await resetTo('pageMyMessages');
  const row = await vi.waitFor(() => {
    const found = document.querySelector<HTMLElement>('#myMessagesList button');
    return found ?? expect.fail('No message');
  });

  find.mockRejectedValueOnce(new RequestFailure('timeout')).mockResolvedValueOnce(undefined);
  row.click();
  await vi.waitFor(() => expect(said).toHaveLength(1));
  // The row must be done with the first tap, so that the next click starts an opening of its own.
  await vi.waitFor(() => expect(row.hasAttribute('aria-busy')).toBe(false));
  expect(await myMessages.read()).toHaveLength(1);
  expect(await getCalls()).toEqual([]);

  row.click();
  await vi.waitFor(async () => expect(await myMessages.read()).toEqual([]));
  expect(said.at(-1)).toBe('There is no such work order.');
  expect(await getCalls()).toMatchObject([{ fsbmt: 'doDeleteMessage' }]);
});
