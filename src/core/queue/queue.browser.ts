import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exec, provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { useSmallDisk } from '../../device/web/small-disk.ts';
import { TABLES, transact } from '../store/database.ts';
import { setMode } from '../modes.ts';
import { getPropsReq, type Parameters, type WriteProps } from '../requests/builders.ts';
import { clearPMO, setPMO } from '../session/session.ts';
import { getKV, getKVs, setKV } from '../store/store.ts';
import {
  delTransact,
  getCalls,
  hasCalls,
  hasCallsInstant,
  makeCall,
  onQueue,
  uploads,
  type QueueNews,
} from './queue.ts';
import { allowSending, flushOldUser, getOldUsers, letIn } from './users.ts';

interface Received {
  readonly token: string | null;
  readonly url: string;
  readonly form: FormData | URLSearchParams;
}

let received: Received[];
/** What the server answers: a reply, a status, or nothing. */
let answer: (request: Received) => string | number | Error | Promise<string>;
let news: QueueNews[];
let ending: AbortController;

const comments = () => received.map(({ form }) => form.get('comment'));

async function serve(url: string, init: RequestInit): Promise<Response> {
  const { body } = init;
  const request = {
    token: new Headers(init.headers).get('QTOK'),
    url,
    form: body instanceof FormData ? body : new URLSearchParams(body as string),
  };
  if (url.includes('sr=1')) return respond(url, 200, '{"success":true}');
  received.push(request);
  const answered = await answer(request);
  if (answered instanceof Error) throw answered;
  return typeof answered === 'number' ? respond(url, answered, '') : respond(url, 200, answered);
}

function respond(url: string, status: number, text: string): Response {
  return Object.defineProperty(new Response(text, { status }), 'url', { value: url });
}

const write = (parameters: Parameters, options: Partial<WriteProps> = {}) =>
  getPropsReq({ subTT: 'UpdateWO', ...parameters }, { module_name: 'workorders', ...options });

async function logIn(user: string, accepted = true): Promise<void> {
  await setPMO({ userId: user, name: user, QTOK: `token of ${user}`, endpoint: 'server.example' });
  await letIn({ login: `${user}@example.com`, logIn: async () => accepted });
}

beforeEach(async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  received = [];
  answer = () => '{"success":true}';
  vi.stubGlobal('fetch', serve);
  await logIn('ann');
  news = [];
  ending = new AbortController();
  onQueue((one) => news.push(one), ending.signal);
});

afterEach(() => {
  setMode('emulatedOffline', false);
  ending.abort();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a write is kept together with what it changes, or not at all', async () => {
  answer = () => new Error('no network');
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
    return '{}';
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
  ['no answer', new Error('no network'), 'offline'],
  ['a server in trouble', 500, 'refused'],
  ['a page that is no answer', '<html>Blocked</html>', 'unreadable'],
])('%s holds back the first write and all behind it', async (_, trouble, reason) => {
  answer = () => trouble;
  await makeCall([write({ comment: '1', tz: Date.now() }), write({ comment: '2' })]);
  expect(await hasCalls()).toBe(true);
  expect(new Set(comments())).toEqual(new Set(['1']));
  expect(news.at(-1)).toEqual({ type: 'stopped', reason });

  const before = received.splice(0)[0]!;
  answer = () => '{}';
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1', '2']);
  expect(received[0]!.form.get('utoken')).toBe(before.form.get('utoken'));
});

test('no two writes of a device go by the same number, whatever chance says', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  await makeCall([write({}), write({})]);
  await hasCalls();
  await logIn('bob');
  await makeCall(write({}));
  await hasCalls();
  const tokens = received.map(({ form }) => Number(form.get('utoken')));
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
    return '{}';
  };
  await hasCalls();
  expect(received.map(({ form }) => [form.get('ftime'), form.get('QueueTime')])).toEqual([
    ['55', '0'],
    ['55', '20'],
    [null, '40'],
  ]);
});

test('an answer from another host is none', async () => {
  vi.stubGlobal('fetch', async () => respond('https://hotel.example/login', 200, '<html>'));
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(true);
  expect(news.at(-1)).toEqual({ type: 'stopped', reason: 'offline' });
});

test('nothing goes out before the login is accepted in this run', async () => {
  await logIn('ann', false);
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(true);
  expect(received).toEqual([]);
  expect(news.at(-1)).toEqual({ type: 'stopped', reason: 'login' });
  allowSending();
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1']);
});

test('a write that the server denies is sent once more after a new login', async () => {
  let logins = 0;
  await letIn({ login: 'ann@example.com', logIn: async () => ++logins > 0 });
  answer = ({ form }) => `{"success":${form.get('comment') !== 'bad'}}`;
  await makeCall([write({ comment: 'bad' }), write({ comment: 'good' })]);
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['bad', 'bad', 'good']);
  expect(logins).toBe(2);
});

test('no dead session swallows a write, however often it dies', async () => {
  const answers = ['{"success":false}', new Error('no network'), '{"success":false}', '{}'];
  answer = () => answers.shift()!;
  await makeCall(write({ comment: '1' }));
  await hasCalls();
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1', '1', '1', '1']);
});

test('each user’s writes go out with their own session only', async () => {
  answer = () => new Error('no network');
  await makeCall([write({ comment: 'by ann' }), write({ logout: 'T' }, { module_name: 'logout' })]);
  await hasCalls();
  received = [];
  answer = () => '{}';
  expect(await getOldUsers('Ann@example.com')).toEqual([]);
  expect(await getOldUsers('bob@example.com')).toEqual(['ann@example.com']);

  await logIn('bob');
  await makeCall(write({ comment: 'by bob' }));
  expect(await hasCalls()).toBe(false);
  expect(received.map(({ token, form }) => [token, form.get('comment')])).toEqual([
    ['token of bob', 'by bob'],
  ]);

  // Her own log-out, still waiting, would end the new session.
  await logIn('ann');
  expect(await hasCalls()).toBe(false);
  expect(received.slice(1).map(({ token, form }) => [token, form.get('comment')])).toEqual([
    ['token of ann', 'by ann'],
  ]);
});

test.each([
  ['lives', '{"success":true}', []],
  ['is dead', '{"success":false}', ['ann@example.com']],
])('what the previous user left goes out while their session %s', async (_, reply, left) => {
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: 'by ann' }));
  setMode('emulatedOffline', false);
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    url.includes('sr=1') ? respond(url, 200, reply) : serve(url, init),
  );
  await flushOldUser();
  expect(await getOldUsers('bob@example.com')).toEqual(left);
  expect(received).toHaveLength(1 - left.length);
});

test.each([
  ['after a thousand others', [], ['new']],
  ['unless a call of that time still waits', [6], ['new', 'old']],
])('which value a call has changed is forgotten %s', async (_, waiting, known) => {
  const call = await exec('Vault', 'seal', ['{}']);
  await transact(['calls', 'written'], 'readwrite', async (transaction) => {
    const written = transaction.objectStore('written');
    await Promise.all([written.put({ call: 5 }, 'old'), written.put({ call: 1005 }, 'new')]);
    const row = { owner: '', login: '', bucket: '', photo: 0, call } as const;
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

test('texts and files go along, and the texts are gone once the server has them', async () => {
  const bytes = new Uint8Array([1, 2, 3]);
  provide({
    Files: {
      write: async () => '',
      read: async (address) => (address ? new File([bytes], 'x') : undefined),
      remove: async () => {},
    },
  });
  await makeCall(
    [
      write({ comment: 'a+b' }),
      write({ subTT: 'NewIns' }, { templateJSONKey: 'template' }),
      write({ dfiletype: 'b64' }, { b64dataKey: 'signature' }),
      write({ dfiletype: 'upload' }, { fileToUpload: 'qordata/1_photo' }),
    ],
    [
      ['template', 'a b+é€'],
      ['signature', 'iVBORw0KGgo='],
    ],
  );
  expect(await hasCalls(true)).toBe(false);
  const [plain, template, signature, photo] = received;
  expect(plain!.url).toMatch(/OBMB$/);
  expect(plain!.form.get('comment')).toBe('a+b');
  expect(template!.url).toContain('subTT=NewIns');
  expect(template!.form.get('templateJSON')).toMatch(/^a b\+/);
  expect(signature!.form.get('b64data')).toBe('iVBORw0KGgo=');
  const file = photo!.form.get('dfileupload') as unknown as File;
  expect([file.name, file.type, file.size]).toEqual(['1_photo.jpg', 'image/jpeg', 3]);
  expect(await getKVs(['template', 'signature'])).toEqual([undefined, undefined]);
});

test('a signature whose picture is gone is not sent blank', async () => {
  await makeCall(write({ dfiletype: 'b64' }, { b64dataKey: 'signature' }));
  expect(await hasCalls()).toBe(true);
  expect(received).toEqual([]);
  expect(news.at(-1)).toEqual({ type: 'stopped', reason: 'missing' });
});

test('writes are counted off the queue; a photo holds back no read', async () => {
  setMode('emulatedOffline', true);
  await makeCall([
    write({}, { fileToUpload: 'photo' }),
    write({}, { fileToUpload: 'photo', module_name: 'pms' }),
  ]);
  expect(await uploads()).toMatchObject({ workorders: 1, pms: 1, incidents: 0 });
  expect([await hasCallsInstant(), await hasCallsInstant(true)]).toEqual([false, true]);
  setMode('emulatedOffline', false);
});

test('a call that the user gives up is deleted with what was kept for it', async () => {
  answer = () => 413;
  await makeCall(
    [write({ j_password: 'secret' }, { templateJSONKey: 'template' }), write({ comment: '2' })],
    [['template', 'text']],
  );
  await hasCalls();
  const [first, second] = await getCalls();
  expect(first).toMatchObject({ subTT: 'UpdateWO', reqStatus: 'Status 413' });
  expect(second).toMatchObject({ reqStatus: 'Pending' });
  expect(JSON.stringify(first)).not.toContain('secret');
  answer = () => '{}';
  received = [];
  await delTransact(first!.reqId);
  expect(await getKVs(['template'])).toEqual([undefined]);
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['2']);
});

test('on a full disk no write is kept, but those kept before go out', async () => {
  await useSmallDisk(300_000);
  provide(webServices({ database: 'full', tables: TABLES }));
  await logIn('ann');
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: '1' }, { templateJSONKey: 'template' }), [['template', 'text']]);
  for (let size = 100_000; size >= 100;) {
    await setKV(crypto.randomUUID(), 'x'.repeat(size)).catch(() => (size /= 10));
  }
  await expect(makeCall(write({ comment: '2' }))).rejects.toMatchObject({
    reason: 'full',
  });
  setMode('emulatedOffline', false);
  // As after a restart: the login is accepted anew.
  await logIn('ann');
  expect(await hasCalls()).toBe(false);
  expect(received).toHaveLength(1);
  expect(await getCalls()).toEqual([]);
});

test('a window that was frozen while it sent does not hold up the others for ever', async () => {
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((time) => timeout(time / 1000));
  const frozen = navigator.locks.request('send a queued call', () => new Promise(() => {}));
  frozen.catch(() => {});
  await makeCall(write({ comment: '1' }));
  expect(await hasCalls()).toBe(false);
  expect(comments()).toEqual(['1']);
  await expect(frozen).rejects.toThrow();
});
