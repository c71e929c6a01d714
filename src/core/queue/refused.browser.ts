import { beforeEach, expect, test, vi } from 'vitest';
import { exec } from '../../device/bridge.ts';
import { startClient } from '../../testing/client.ts';
import type { Parameters } from '../requests/builders.ts';
import { transact } from '../store/database.ts';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  hasCalls,
  makeCall,
  onQueue,
  sendAgain,
  takeRefusedCalls,
  uploads,
  type QueueNews,
} from './queue.ts';
import { allowSending, letIn } from './users.ts';
import { getPropsReq, type QueuedWrite } from './write.ts';

const YES = { success: true };
const NO = { success: false, message: ['Work order is closed'] };
const PAGE = '<html>Back at 8 pm</html>';

/** What the server says to a write and to a plain read, and whether it lets the user in. */
let toWrite: (comment: string) => unknown;
let toRead: unknown;
let letsIn: boolean;
let received: string[];
let now: number;
let news: QueueNews[];

beforeEach(async ({ onTestFinished }) => {
  received = [];
  news = [];
  toRead = YES;
  letsIn = true;
  await startClient({
    server({ sr, comment = '' }) {
      if (sr === '1') return toRead;
      received.push(comment);
      return toWrite(comment);
    },
  });
  await letIn({ login: 'ann@example.com', logIn: async () => letsIn });
  now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  const ending = new AbortController();
  onTestFinished(() => {
    ending.abort();
    vi.restoreAllMocks();
  });
  onQueue((one) => news.push(one), ending.signal);
});

const write = (parameters: Parameters, options: Partial<QueuedWrite> = {}) =>
  getPropsReq(parameters, { module_name: 'workorders', ...options });

/** The queue tries several times at once, and once more every half minute; then whether calls wait. */
async function tryFor(seconds: number): Promise<boolean> {
  for (let tries = 0; tries < 4; tries += 1) await hasCalls(true);
  for (const end = now + seconds * 1000; now < end;) {
    now += 30_000;
    await hasCalls(true);
  }
  return hasCalls(true);
}

test.each<[string, unknown[]]>([
  ['an empty answer means yes', ['']],
  ['so does JSON that says nothing of a success', ['[]']],
  ['a session that was dead', [NO, YES]],
  ['a server that was busy for a moment', [NO, PAGE, 'Busy', NO, YES]],
])('no answer loses a write too soon: %s', async (_, answers) => {
  const times = answers.length;
  toWrite = () => answers.shift();
  await makeCall(write({ comment: '1' }));
  expect(await tryFor(0)).toBe(false);
  expect(received).toHaveLength(times);
  expect(await getRefusedCalls()).toEqual([]);
});

test.each<[string, unknown, boolean]>([
  ['answers everything with a page', PAGE, false],
  ['lets nobody in', NO, false],
])('a server that %s is not believed, however long', async (_, read, mayLogIn) => {
  allowSending();
  toWrite = () => PAGE;
  toRead = read;
  letsIn = mayLogIn;
  await makeCall([write({ comment: '1' }), write({ comment: '2' })]);
  expect(await tryFor(600)).toBe(true);
  expect(new Set(received)).toEqual(new Set(['1']));
  expect(await getCalls()).toHaveLength(2);

  toWrite = () => YES;
  toRead = YES;
  letsIn = true;
  expect(await tryFor(0)).toBe(false);
  expect(received.slice(-2)).toEqual(['1', '2']);
});

test('what a server in order refuses for half a minute is set aside, and the rest goes on', async () => {
  toWrite = (comment) => (comment === 'bad' ? NO : YES);
  await makeCall([write({ comment: 'bad' }, { about: 'wo_1' }), write({ comment: 'good' })]);
  await tryFor(0);
  expect(new Set(received)).toEqual(new Set(['bad']));
  expect(await getCalls()).toHaveLength(2);

  expect(await tryFor(30)).toBe(false);
  expect(received.at(-1)).toBe('good');
  expect(await uploads()).toMatchObject({ workorders: 0 });
  expect(news).toContainEqual({ type: 'refused', about: 'wo_1' });
  expect(news.at(-1)).toEqual({ type: 'drained' });

  const [refused] = await getRefusedCalls();
  expect(refused!.serverResponse).toContain('Work order is closed');
  expect(await takeRefusedCalls()).toHaveLength(1);
  expect(await takeRefusedCalls()).toEqual([]);
});

test('a refused call can be sent once more, under its number, or deleted with its photo', async () => {
  toWrite = () => NO;
  const photo = await exec('Files', 'write', [new File(['.'], 'photo')]);
  await makeCall(write({ comment: 'photo' }, { enclosed: { photo } }));
  const { reqId } = (await getCalls())[0]!;
  expect(await tryFor(30)).toBe(false);
  expect(await exec('Files', 'read', [photo])).toBeDefined();

  await sendAgain(reqId);
  expect(await getRefusedCalls()).toEqual([]);
  expect((await getCalls()).map((call) => call.reqId)).toEqual([reqId]);
  // It gets as much patience as the first time.
  expect(await tryFor(0)).toBe(true);
  expect(await tryFor(30)).toBe(false);

  await delTransact(reqId);
  expect(await getRefusedCalls()).toEqual([]);
  expect(await exec('Files', 'read', [photo])).toBeUndefined();
});

test('a log-out is done with any answer', async () => {
  toWrite = () => PAGE;
  await makeCall(write({ logout: 'T' }, { module_name: 'logout' }));
  expect(await hasCalls(true)).toBe(false);
  expect(received).toHaveLength(1);
});

test('a call that the device can’t read any more is passed over, shown and can be deleted', async () => {
  toWrite = () => undefined;
  await makeCall([write({ comment: 'unreadable' }), write({ comment: 'good' })]);
  await hasCalls();
  const { reqId } = (await getCalls())[0]!;
  await transact(['calls'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const call = (await calls.get(Number(reqId)))!;
    await calls.put({ ...call, call: { ...call.call, iv: new Uint8Array(12) } }, Number(reqId));
  });
  toWrite = () => YES;
  received = [];
  expect(await hasCalls()).toBe(false);
  expect(received).toEqual(['good']);
  expect(await getRefusedCalls()).toMatchObject([{ reqId, call: undefined }]);
  await delTransact(reqId);
  expect(await getRefusedCalls()).toEqual([]);
});
