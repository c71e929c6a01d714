import { expect, onTestFinished, test, vi } from 'vitest';
import { makeCall } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { commit } from '../../core/store/store.ts';
import { registerData } from '../../sync/modules.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { keepAtHand } from './at-hand.ts';
import { getFile, keptPaths } from './server-files.ts';

let parts: (readonly object[] | undefined)[];
registerData({
  loaders: {},
  async *files() {
    yield* parts;
  },
});

const file = (link: string) => ({ link, isPhoto: true });

function hurry(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
}

test.each([
  ['what nobody names goes', [[file('/listed.jpg')]], ['/found.jpg', '/listed.jpg']],
  [
    'where a list was never loaded, all stays',
    [[file('/listed.jpg')], undefined],
    ['/found.jpg', '/listed.jpg', '/unnamed.jpg'],
  ],
])('Files of records in lists come, and %s', async (_case, named, expected) => {
  parts = named;
  await startClient({ server: () => new Blob(['photo'], { type: 'image/jpeg' }) });
  const found = { documents: [file('/found.jpg')] };
  await commit([[`wo_${getPMO().id}_17_documents`, JSON.stringify(found)]]);
  await getFile('/found.jpg');
  await getFile('/unnamed.jpg');

  hurry();
  const stay = new AbortController();
  void keepAtHand(stay.signal);
  await vi.waitFor(async () => expect(await keptPaths()).toEqual(expected));
  stay.abort();
});

test('Nothing is fetched for later before all that the user has done is sent', async () => {
  parts = [[file('/listed.jpg')]];
  const sent = Promise.withResolvers<object>();
  let asked = 0;
  await startClient({
    server(_, url) {
      if (!url.endsWith('.jpg')) return sent.promise;
      asked += 1;
      return new Blob(['photo'], { type: 'image/jpeg' });
    },
  });
  await makeCall(changeReq({}, { module_name: 'pms' }));
  hurry();
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const stay = new AbortController();
  void keepAtHand(stay.signal);
  const MINUTE = 60;
  for (let second = 0; second < MINUTE; second += 1) {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    expect(await keptPaths()).toEqual([]);
  }
  expect(asked).toBe(0);
  expect(timers.mock.calls.length - MINUTE, 'It looks again and again.').toBeLessThan(10);
  timers.mockRestore();
  sent.resolve({ success: true });
  await vi.waitFor(async () => expect(await keptPaths()).toEqual(['/listed.jpg']));
  stay.abort();
});
