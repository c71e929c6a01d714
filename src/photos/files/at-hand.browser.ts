import { expect, onTestFinished, test, vi } from 'vitest';
import { getPMO } from '../../core/session/session.ts';
import { commit } from '../../core/store/store.ts';
import { registerData } from '../../sync/modules.ts';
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

  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  const stay = new AbortController();
  void keepAtHand(stay.signal);
  await vi.waitFor(async () => expect(await keptPaths()).toEqual(expected));
  stay.abort();
});
