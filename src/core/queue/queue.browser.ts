import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { device, provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { fillDisk, useSmallDisk } from '../../testing/disk.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { CONST } from '../constants.ts';
import { setMode } from '../modes.ts';
import type { Parameters } from '../requests/builders.ts';
import { clearPMO, setPMO } from '../session/session.ts';
import { PICTURE, TABLES, transact } from '../store/database.ts';
import { getKV } from '../store/store.ts';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  hasCalls,
  hasCallsInstant,
  makeCall,
  onQueue,
  unsentRecords,
  countUnsentCalls,
  type QueueEvent,
} from './queue.ts';
import { allowSending, flushOldUser, getOldUsers, openQueue } from './user-switch.ts';
import { type QueuedWrite } from './write.ts';
import { changeReq } from '../../testing/change.ts';

let received: Asked[];
/** What the server answers to a write; undefined when there is no network. */
let answer: (asked: Asked, url: string) => unknown;
let sessionLives: boolean;
let news: QueueEvent[];

const YES = { success: true };
const offline = () => undefined;
const comments = () => received.map(({ comment }) => comment);

function serve(asked: Asked, url: string): unknown {
  if (asked['sr'] === '1') return { success: sessionLives };
  received.push(asked);
  return answer(asked, url);
}

const write = (parameters: Parameters, options: Partial<QueuedWrite> = {}) =>
  changeReq({ subTT: 'UpdateWO', ...parameters }, { module_name: 'workorders', ...options });

async function logIn(user: string, accepted: boolean | Promise<boolean> = true): Promise<void> {
  await setPMO({ userId: user, QTOK: `token of ${user}`, endpoint: 'server.example' });
  await openQueue({ login: `${user}@example.com`, logIn: async () => accepted });
}

beforeEach(async ({ onTestFinished }) => {
  received = [];
  answer = () => YES;
  sessionLives = true;
  await startClient({ server: serve });
  await logIn('ann');
  news = [];
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  onQueue((one) => news.push(one), ending.signal);
});

afterEach(() => {
  vi.useRealTimers();
  setMode('emulatedOffline', false);
  vi.restoreAllMocks();
});

test('a write is kept together with what it changes, or not at all', async () => {
  answer = offline;
  await makeCall(write({ comment: 'kept' }), [['order', 'changed']]);
  expect(await getKV('order')).toBe('changed');
  expect(await hasCallsInstant()).toBe(true);

  const failing = makeCall(write({ comment: 'lost' }), [
    ['order', 'changed again'],
    [
      'row',
      () => {
        throw new Error('no such row');
      },
    ],
  ]);
  await expect(failing).rejects.toThrow('no such row');
  expect(await getKV('order')).toBe('changed');
  expect(await getCalls()).toHaveLength(1);
});

test('writes go out in the order in which they were made, one at a time', async () => {
  let inFlight = 0;
  answer = async () => {
    expect(++inFlight).toBe(1);
    await new Promise((done) => setTimeout(done, 5));
    inFlight--;
    return YES;
  };
  // The larger the write, the longer it takes to seal.
  const texts = [1_000_000, 100_000, 10, 1].map((length, index) => `${index}`.repeat(length));
  await Promise.all(texts.map((comment) => makeCall(write({ comment }))));
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(texts);
  expect(news.filter(({ type }) => type === 'drained')).toHaveLength(1);
  expect(news.at(-1)).toEqual({ type: 'drained' });
});

test.each([
  ['no answer', undefined, 'offline'],
  ['a server in trouble', 500, 'refused'],
])('%s holds back the first write and all behind it', async (_, trouble, reason) => {
  answer = () => trouble;
  await makeCall([write({ comment: '1', tz: Date.now() }), write({ comment: '2' })]);
  expect(await hasCalls()).toBe(true);
  expect(new Set(comments())).toEqual(new Set(['1']));
  expect(news.at(-1)).toMatchObject({ type: 'stopped', reason });

  const before = received.splice(0)[0]!;
  answer = () => YES;
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1', '2']);
  expect(received[0]!['utoken']).toBe(before['utoken']);
});

test('a change that a weak network loses is sent again at once', async () => {
  const answers = [undefined, undefined, YES];
  answer = () => answers.shift();
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1', '1', '1']);
});

test('a phone whose time is set back tries no more often for that', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  answer = () => 500;
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(true);
  // Further than a timer can count.
  vi.setSystemTime(Date.now() - 30 * CONST.ONE_DAY);
  setMode('emulatedOffline', true);
  const timers = vi.spyOn(globalThis, 'setTimeout');
  expect(await hasCalls()).toBe(true);
  const waits = timers.mock.calls.map(([, wait = 0]) => wait);
  expect(Math.max(...waits)).toBe(CONST.HALF_MINUTE);
});

test('a write goes to the server of the session that sends it, under its own number', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  answer = offline;
  await makeCall([write({ n: [1, 2] }), write({ n: [1, 2] }, { useDoubleNames: true })]);
  await hasCalls();
  received = [];
  const urls: string[] = [];
  answer = (_, url) => urls.push(url) && YES;
  await hasCalls();
  await logIn('bob');
  await makeCall(write({}));
  await hasCalls();
  expect(new Set(urls)).toEqual(new Set(['https://server.example/zadader/servlet/OBMB']));
  expect(received.map(({ n }) => n)).toEqual(['1,2', '2', undefined]);
  const tokens = received.map(({ utoken }) => Number(utoken));
  expect(new Set(tokens).size).toBe(3);
  expect(tokens.every((token) => Number.isInteger(token) && token < 100_000_000)).toBe(true);
});

test('the server is told how old a change is, and how long the queue has been sending', async () => {
  let now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  setMode('emulatedOffline', true);
  await makeCall([write({ tz: now }), write({ tz: now }), write({})]);
  setMode('emulatedOffline', false);
  now += 55_000;
  answer = () => {
    now += 20_000;
    return YES;
  };
  await hasCalls();
  expect(received.map(({ ftime, QueueTime }) => [ftime, QueueTime])).toEqual([
    ['55', '0'],
    ['55', '20'],
    [undefined, '40'],
  ]);
});

test('no change is younger than now, also after the phone’s time was set back', async () => {
  let now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  answer = () => {
    now -= 86_400_000;
    return YES;
  };
  await makeCall([write({ tz: now }), write({ tz: now })]);
  await hasCalls();
  expect(received.map(({ ftime, QueueTime }) => [ftime, QueueTime])).toEqual([
    ['0', '0'],
    ['0', '0'],
  ]);
});

test('an answer from another host is none', async () => {
  const hotel = Object.defineProperty(new Response('<html>'), 'url', {
    value: 'https://hotel.example/login',
  });
  vi.stubGlobal('fetch', async () => hotel.clone());
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(true);
  expect(news.at(-1)).toMatchObject({ type: 'stopped', reason: 'offline' });
});

test.each<[string, () => void]>([
  ['the login is accepted', allowSending],
  ['the server answers to the session of the last run', () => (sessionLives = true)],
])('nothing goes out in a run before %s', async (_, letIn) => {
  sessionLives = false;
  await logIn('ann', false);
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(true);
  expect(received).toEqual([]);
  expect(news.at(-1)).toMatchObject({ type: 'stopped', reason: 'login' });
  letIn();
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1']);
});

test.each([
  ['a session that lives needs no log-in', true, new Promise<boolean>(() => {})],
  ['a log-in needs no session that lives', false, Promise.resolve(true)],
])('%s before anything is sent', async (_, lives, loggingIn) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  sessionLives = lives;
  await logIn('ann', loggingIn);
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1']);
});

test('the records whose changes wait are known, and whose have arrived', async () => {
  answer = offline;
  await makeCall([
    write({}, { recordKey: 'wo_1' }),
    write({}, { recordKey: 'wo_2', enclosed: { photo: 'photo' } }),
    write({}, { recordKey: 'wo_1' }),
    write({}),
  ]);
  await hasCalls();
  // The photo says of itself that it waits.
  expect(await unsentRecords()).toEqual(new Set(['wo_1']));
  await delTransact((await getCalls()).at(-1)!.reqId);
  news = [];
  answer = () => YES;
  await hasCalls(true);
  expect(news).toMatchObject([
    { type: 'sent', recordKey: 'wo_1' },
    { type: 'sent', recordKey: 'wo_1' },
    { type: 'sent', recordKey: undefined },
    { type: 'drained' },
  ]);
  expect(await unsentRecords()).toEqual(new Set());
});

test('each user’s writes go out with their own session only', async () => {
  answer = offline;
  await makeCall([write({ comment: 'by ann' }), write({ logout: 'T' }, { module_name: 'logout' })]);
  await hasCalls();
  received = [];
  answer = () => YES;
  expect(await getOldUsers('Ann@example.com')).toEqual([]);
  expect(await getOldUsers('bob@example.com')).toEqual(['ann@example.com']);

  await logIn('bob');
  await makeCall(write({ comment: 'by bob' }));
  expect(await hasCalls()).toBe(false);
  expect(received).toMatchObject([{ QTOK: 'token of bob', comment: 'by bob' }]);

  // Her own log-out, still waiting, would end the new session.
  await logIn('ann');
  expect(await hasCalls()).toBe(false);
  expect(received.slice(1)).toMatchObject([{ QTOK: 'token of ann', comment: 'by ann' }]);
});

test.each([
  ['lives', []],
  ['is dead', ['ann@example.com']],
])('what the previous user left goes out while their session %s', async (state, left) => {
  sessionLives = state === 'lives';
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: 'by ann' }));
  setMode('emulatedOffline', false);
  await flushOldUser();
  expect(await getOldUsers('bob@example.com')).toEqual(left);
  expect(received).toHaveLength(1 - left.length);
});

test('the next user waits ten seconds at most for what the previous one left', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: 'by ann' }));
  setMode('emulatedOffline', false);
  const reached = new Promise<void>((resolve) => {
    answer = () => {
      resolve();
      return new Promise(() => {});
    };
  });
  const flushed = flushOldUser();
  await reached;
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await flushed;
  expect(await getOldUsers('bob@example.com')).toEqual(['ann@example.com']);

  answer = () => YES;
  await logIn('bob');
  await makeCall(write({ comment: 'by bob' }));
  expect(await hasCalls()).toBe(false);
});

test.each([
  ['after a thousand others', [], ['new']],
  ['unless a call of that time still waits', [6], ['new', 'old']],
])('which value a call has changed is forgotten %s', async (_, waiting, known) => {
  const call = await device.vault.seal('{}');
  await transact(['calls', 'written'], 'readwrite', async (transaction) => {
    const written = transaction.objectStore('written');
    await Promise.all([written.put({ call: 5 }, 'old'), written.put({ call: 1005 }, 'new')]);
    const known = { owner: '', login: '', pmoId: '', bucket: '', subject: '' };
    const row = { ...known, picture: PICTURE.none, keepsOrder: false, call };
    for (const number of waiting) await transaction.objectStore('calls').put(row, number);
  });
  await logIn('ann');
  const keys = transact(['written'], 'readonly', (transaction) =>
    transaction.objectStore('written').getAllKeys(),
  );
  expect(await keys).toEqual(known);
});

test('no write is kept while nobody is logged in', async () => {
  clearPMO();
  await expect(makeCall(write({}))).rejects.toThrow();
});

test('a photo, a signature and a template go along', async () => {
  const photo = await device.files.write(new File(['...'], 'photo'));
  await makeCall([
    write({ comment: 'a+b' }),
    write({ subTT: 'NewIns' }, { enclosed: { template: 'a b+é€' } }),
    write({ dfiletype: 'b64' }, { enclosed: { signature: 'iVBORw0KGgo=' } }),
    write({ dfiletype: 'upload' }, { enclosed: { photo } }),
  ]);
  expect(await hasCalls(true)).toBe(false);
  expect(received).toMatchObject([
    { comment: 'a+b' },
    { subTT: 'NewIns', templateJSON: expect.stringMatching(/^a b\+/) },
    { dfiletype: 'b64', b64data: 'iVBORw0KGgo=' },
    { dfiletype: 'upload' },
  ]);
  const file = received[3]!['dfileupload'] as unknown as File;
  expect([file.name.endsWith('_photo.jpg'), file.type, file.size]).toEqual([true, 'image/jpeg', 3]);
});

test('an upload whose photo is gone is not sent empty, and holds up nothing', async () => {
  const upload = write({ dfiletype: 'upload' }, { enclosed: { photo: 'gone' } });
  await makeCall([upload, write({ comment: 'next' })]);
  expect(await hasCalls(true)).toBe(false);
  expect(comments()).toEqual(['next']);
  expect(await getRefusedCalls()).toHaveLength(1);
});

test('writes are counted off the queue; a photo holds back no read', async () => {
  setMode('emulatedOffline', true);
  const enclosed = { photo: 'photo' };
  await makeCall([write({}, { enclosed }), write({}, { enclosed, module_name: 'pms' })]);
  expect(await countUnsentCalls()).toMatchObject({ workorders: 1, pms: 1, incidents: 0 });
  expect([await hasCallsInstant(), await hasCallsInstant(true)]).toEqual([false, true]);
});

test('a call that the user gives up is deleted, and the next one goes out', async () => {
  answer = () => 413;
  await makeCall([write({ comment: '1' }), write({ comment: '2' })]);
  await hasCalls();
  const [first, second] = await getCalls();
  expect(first).toMatchObject({ subTT: 'UpdateWO', reqStatus: 'Status 413' });
  expect(second).toMatchObject({ reqStatus: 'Pending' });
  answer = () => YES;
  received = [];
  await delTransact(first!.reqId);
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['2']);
});

test('on a full disk no write is kept, but those kept before go out', async () => {
  await useSmallDisk(300_000);
  provide(webServices({ database: 'full', tables: TABLES }));
  await logIn('ann');
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: '1' }));
  await fillDisk();
  await expect(makeCall(write({ comment: '2' }))).rejects.toMatchObject({
    reason: 'full',
  });
  setMode('emulatedOffline', false);
  // As after a restart: the log-in is accepted anew.
  await logIn('ann');
  expect(await hasCalls()).toBe(false);
  expect(received).toHaveLength(1);
  expect(await getCalls()).toEqual([]);
});
