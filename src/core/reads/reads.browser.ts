import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { TABLES } from '../store/database.ts';
import { hasCalls, makeCall } from '../queue/queue.ts';
import { letIn } from '../queue/users.ts';
import { setPMO } from '../session/session.ts';
import { getKVs, type Steps } from '../store/store.ts';
import { getPropsReq } from '../queue/write.ts';
import { getMyWorkOrders } from '../requests/builders.ts';
import { beginRead, makeUpdateRequest, storeUnlessWritten, type Group } from './reads.ts';

let online: boolean;

beforeEach(async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  online = true;
  vi.stubGlobal('fetch', async (url: string) => {
    if (!online) throw new TypeError('no network');
    return Object.defineProperty(new Response('{}'), 'url', { value: url });
  });
  await setPMO({ userId: 'ann', endpoint: 'server.example' });
  await letIn({ login: 'ann@example.com', logIn: async () => true });
});

afterEach(() => {
  vi.unstubAllGlobals();
});

async function change(
  key: string,
  options: { enclosed?: { photo: string } } = {},
  more: Steps = [],
): Promise<void> {
  online = false;
  const write = getPropsReq({}, { module_name: 'workorders', ...options });
  await makeCall(write, [[key, 'mine'], ...more]);
  await hasCalls(true);
}

async function send(): Promise<void> {
  online = true;
  await hasCalls(true);
}

const nothing = async () => {};

test.each([
  ['was made long ago', () => change('order').then(send), nothing, true],
  ['still waits', () => change('order'), nothing, false],
  ['was sent meanwhile', () => change('order'), send, false],
  ['was made meanwhile', nothing, () => change('order'), false],
  ['was made and sent meanwhile', nothing, () => change('order').then(send), false],
  ['concerns something else', () => change('other'), () => change('another'), true],
  ['left it as it was', nothing, () => change('other', {}, [['order', (stored) => stored]]), true],
  ['is a photo', nothing, () => change('order', { enclosed: { photo: 'photo' } }), true],
])('a reply is stored unless a change may be missing in it: one that %s', async (...row) => {
  const [, before, meanwhile, stored] = row;
  await before();
  const since = await beginRead();
  await meanwhile();
  const order: Steps = [
    ['order', 'theirs'],
    ['order_documents', 'theirs'],
  ];
  let newer: boolean | undefined;
  const careful: Group = (isNewer) => {
    newer = isNewer('order');
    return [];
  };
  await storeUnlessWritten(since, order, [['list', 'theirs']], careful);
  expect(newer).toBe(!stored);
  const [kept, companion, list] = await getKVs(['order', 'order_documents', 'list']);
  expect(kept === 'theirs').toBe(stored);
  expect(companion === 'theirs').toBe(stored);
  expect(list).toBe('theirs');
});

const YES = '{"success":true}';
const NO = '{"success":false}';

test.each([
  ['is made again after a new login when the session has died', false, true, 3, YES],
  ['stays denied while nobody can log in', false, false, 2, NO],
  ['stays denied while the session lives', true, true, 2, NO],
])('a read that the server denies %s', async (_, isAlive, mayLogIn, requests, reply) => {
  const logIn = async () => {
    if (mayLogIn) await setPMO({ userId: 'ann', endpoint: 'server.example', QTOK: 'new' });
    return mayLogIn;
  };
  await letIn({ login: 'ann@example.com', logIn });
  const fetch = vi.fn(async (url: string, { headers }: RequestInit) => {
    const isProbe = url.includes('sr=1');
    const isDone = new Headers(headers).get('QTOK') === 'new' || (isProbe && isAlive);
    return Object.defineProperty(new Response(isDone ? YES : NO), 'url', { value: url });
  });
  vi.stubGlobal('fetch', fetch);
  expect(await makeUpdateRequest(getMyWorkOrders(true))).toBe(reply);
  expect(fetch).toHaveBeenCalledTimes(requests);
});
