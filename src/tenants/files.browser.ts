import { expect, test, vi } from 'vitest';
import { commit } from '../core/store/store.ts';
import { getFile, keptOf } from '../photos/files/server-files.ts';
import { keepFilesAtHand } from '../photos/register.ts';
import { startClient } from '../testing/client.ts';
import { registerTenants } from './register.ts';
import { tenantKey } from './repository.ts';

test('the files that tenants name come by themselves and stay, unlike one that nobody names', async () => {
  const asked: string[] = [];
  await startClient({
    session: { showTenantComm: true },
    server(_, url) {
      asked.push(new URL(url).pathname);
      return new Blob(['content'], { type: 'image/png' });
    },
  });
  registerTenants();
  const photo = { isPhoto: true, link: '/3.png', smallPhoto: '/3s.png', thumbPhoto: '/3t.png' };
  const papers = {
    cois: [],
    leases: [{ documents: [{ link: '/lease.png' }] }],
    documents: [photo],
  };
  const people = [{ photoUrl: '/ann.png', photoUrlFcode: 5 }, { photoUrl: '' }];
  await commit([
    [tenantKey('tenantDocuments', '1', '11'), JSON.stringify(papers)],
    [tenantKey('tenantContacts', '1', '11'), JSON.stringify(people)],
  ]);
  await getFile('/lease.png');
  await getFile('/unnamed.png');

  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const stay = new AbortController();
  const files = ['/lease.png', '/3s.png', '/3t.png', '/ann-fcode5-.png', '/unnamed.png'];
  void keepFilesAtHand(stay.signal);
  const look = async () => {
    const kept = await keptOf(files);
    expect(files.filter((path) => !kept.has(path))).toEqual(['/unnamed.png']);
  };
  await vi.waitFor(look, { interval: 1000, timeout: 30_000 });
  stay.abort();
  vi.useRealTimers();
  expect(asked.toSorted()).toEqual([
    '/3s.png',
    '/3t.png',
    '/ann.png',
    '/lease.png',
    '/unnamed.png',
  ]);
});
