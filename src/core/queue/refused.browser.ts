import { beforeEach, describe, expect, onTestFinished, test, vi, type MockInstance } from 'vitest';
import { device, provide } from '../../device/bridge.ts';
import { StorageFailure } from '../../device/services.ts';
import { webServices } from '../../device/web/services.ts';
import { changeReq } from '../../testing/change.ts';
import { isProbe, startClient } from '../../testing/client.ts';
import { fillDisk, makeRoom, useSmallDisk } from '../../testing/disk.ts';
import { setMode } from '../modes.ts';
import { getReadReq, type Parameters } from '../requests/builders.ts';
import { setOnline } from '../requests/online.ts';
import { setPMO } from '../session/session.ts';
import { TABLES, transact } from '../store/database.ts';
import {
  delTransact,
  getCalls,
  getDependents,
  getRefusedDependencies,
  getRefusedCalls,
  getUnseenRefusals,
  hasCalls,
  isServerDeclining,
  makeCall,
  markRefusalsSeen,
  onQueue,
  sendAgain,
  countUnsentCalls,
  unsentRecords,
  type QueueEvent,
} from './queue.ts';
import { registerRebaser } from './sending/rebase.ts';
import { addition, CLOSE } from './touched-parts.ts';
import { allowSending, openQueue } from './user-switch.ts';
import type { QueuedWrite, TouchedParts } from './write.ts';

const YES = { success: true };
const NO = { success: false, message: ['Work order is closed'] };
const PAGE = '<html>Back at 8 pm</html>';

/** What the server says to a write and to a plain read, and whether it lets the user in. */
let toWrite: (comment: string) => unknown;
let toRead: unknown;
let letsIn: boolean;
let received: string[];
let now: number;
let news: QueueEvent[];

beforeEach(async ({ onTestFinished }) => {
  received = [];
  news = [];
  toRead = YES;
  letsIn = true;
  await startClient({
    server(asked) {
      if (isProbe(asked)) return toRead;
      const { comment = '' } = asked;
      received.push(comment);
      return toWrite(comment);
    },
  });
  await openQueue({ login: 'ann@example.com', logIn: async () => letsIn });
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
  changeReq(parameters, { module_name: 'workorders', ...options });

/** The queue tries several times at once, and once more every so many seconds; then whether calls wait. */
async function tryFor(seconds: number, every = 30): Promise<boolean> {
  for (let tries = 0; tries < 4; tries += 1) await hasCalls(true);
  for (const end = now + seconds * 1000; now < end;) {
    now += every * 1000;
    await hasCalls(true);
  }
  return hasCalls(true);
}

test.each<[string, unknown[]]>([
  ['an empty answer means yes', ['']],
  ['so does JSON that says nothing of a success', ['[]']],
  ['so do plain words', ['OK']],
  ['so does XML', ['<?xml version="1.0"?><response>1</response>']],
  ['a session that was dead', [NO, YES]],
  ['a server that was busy for a moment', [NO, PAGE, '{"succ', NO, YES]],
])('no answer loses a write too soon: %s', async (_, answers) => {
  const times = answers.length;
  toWrite = () => answers.shift();
  await makeCall(write({ comment: '1' }));
  expect(await tryFor(0)).toBe(false);
  expect(received).toHaveLength(times);
  expect(await getRefusedCalls()).toEqual([]);
});

test.each<[string, unknown, boolean, unknown?]>([
  ['answers everything with a page', PAGE, false],
  ['answers everything with nothing', '', true, ''],
  ['answers everything with plain words', 'Busy', true, 'Busy'],
  ['lets nobody in', NO, false],
])('a server that %s is not believed, however long', async (_, read, mayLogIn, answer = PAGE) => {
  allowSending();
  toWrite = () => answer;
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

test('what a working server rejects for half a minute is refused, and the rest goes on', async () => {
  toWrite = (comment) => (comment === 'bad' ? NO : YES);
  await makeCall([write({ comment: 'bad' }, { recordKey: 'wo_1' }), write({ comment: 'good' })]);
  await tryFor(0);
  expect(new Set(received)).toEqual(new Set(['bad']));
  expect(await getCalls()).toHaveLength(2);

  expect(await tryFor(30)).toBe(false);
  expect(received.at(-1)).toBe('good');
  expect(await countUnsentCalls()).toMatchObject({ workorders: 0 });
  expect(news).toContainEqual(expect.objectContaining({ type: 'refused', recordKey: 'wo_1' }));
  expect(news.at(-1)).toEqual({ type: 'drained' });

  const [refused] = await getRefusedCalls();
  expect(refused!.serverResponse).toContain('Work order is closed');
  const untold = await getUnseenRefusals();
  expect(untold).toHaveLength(1);
  // A client that ends before the user has read it tells them again.
  expect(await getUnseenRefusals()).toEqual(untold);
  await markRefusalsSeen(untold);
  expect(await getUnseenRefusals()).toEqual([]);
});

test('all changes of a deleted record share the half minute, so that others go on after that', async () => {
  toWrite = (comment) => (comment === 'good' ? YES : NO);
  const ofDeleted = ['1', '2', '3'].map((comment) => write({ comment }, { recordKey: 'wo_1' }));
  await makeCall([...ofDeleted, write({ comment: 'good' }, { recordKey: 'wo_2' })]);
  expect(await tryFor(30)).toBe(false);
  expect(received.at(-1)).toBe('good');
  expect(await getRefusedCalls()).toHaveLength(3);

  // A later no begins a half minute of its own.
  now += 60_000;
  await makeCall(write({ comment: '4' }, { recordKey: 'wo_1' }));
  expect(await tryFor(0)).toBe(true);
});

test('a refused call can be sent once more, under its number, or deleted with its photo', async () => {
  toWrite = () => NO;
  const photo = await device.files.write(new File(['.'], 'photo'));
  await makeCall(write({ comment: 'photo' }, { enclosed: { photo } }));
  const { reqId } = (await getCalls())[0]!;
  expect(await tryFor(30)).toBe(false);
  expect(await device.files.read(photo)).toBeDefined();

  await sendAgain(reqId);
  expect(await getRefusedCalls()).toEqual([]);
  expect((await getCalls()).map((call) => call.reqId)).toEqual([reqId]);
  // It gets as much patience as the first time.
  expect(await tryFor(0)).toBe(true);
  expect(await tryFor(30)).toBe(false);

  await delTransact(reqId);
  expect(await getRefusedCalls()).toEqual([]);
  expect(await device.files.read(photo)).toBeUndefined();
});

test.each([PAGE, NO, 401, 500])('a log-out is done with any answer: %j', async (answer) => {
  toWrite = () => answer;
  await makeCall(write({ logout: 'T' }, { module_name: 'logout' }));
  expect(await hasCalls(true)).toBe(false);
  expect(received).toHaveLength(1);
});

test('the last try comes when the half minute is over, whoever asks', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  toWrite = () => NO;
  await makeCall(write({ comment: '1' }));
  await hasCalls();
  now += 30_000;
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await getRefusedCalls()).toHaveLength(1));
});

test('rejections of an hour ago don’t count', async () => {
  toWrite = () => NO;
  await makeCall(write({ comment: '1' }));
  await tryFor(0);
  now += 61 * 60_000;
  expect(await hasCalls()).toBe(true);
  expect(await getRefusedCalls()).toEqual([]);
});

test('a phone whose clock is set back gives a refused call no more than its half minute', async () => {
  toWrite = () => NO;
  await makeCall(write({ comment: '1' }));
  await tryFor(0);
  now -= 60 * 60_000;
  expect(await tryFor(30)).toBe(false);
});

test.each([500, 404, 403, undefined, PAGE])(
  'a call that is always answered with %j is refused once another is accepted, and the rest goes on',
  async (trouble) => {
    toWrite = (comment) => (comment === 'bad' ? trouble : YES);
    await makeCall([
      write({ comment: 'bad' }, { recordKey: 'wo_1' }),
      write({ comment: 'same order' }, { recordKey: 'wo_1' }),
      write({ comment: 'other order' }, { recordKey: 'wo_2' }),
    ]);
    await tryFor(0);
    expect(new Set(received)).toEqual(new Set(['bad']));

    expect(await tryFor(30)).toBe(false);
    expect(received.slice(-4)).toEqual(['bad', 'other order', 'bad', 'same order']);
    expect(await getRefusedCalls()).toMatchObject([{ write: { recordKey: 'wo_1' } }]);
  },
);

test('several calls that always fail don’t pass for a server that takes none', async () => {
  toWrite = (comment) => (comment === 'bad' ? 500 : YES);
  const about = (record: string, comment: string) => write({ comment }, { recordKey: record });
  await makeCall([
    about('wo_1', 'bad'),
    about('wo_2', 'bad'),
    about('wo_3', 'bad'),
    about('wo_4', 'good'),
  ]);
  await tryFor(90);
  expect(received).toContain('good');
  expect(await getRefusedCalls()).toHaveLength(1);
});

test('a call that always fails doesn’t wait for ever behind one whose record the server lacks', async () => {
  registerRebaser('gone', async () => ({
    request: () => getReadReq({ subTT: 'Gone' }),
    isMissing: () => true,
    parametersFrom: () => ({}),
  }));
  toWrite = (comment) => (comment === 'bad' ? 500 : YES);
  await makeCall([
    write({ comment: 'bad' }, { recordKey: 'wo_1' }),
    write({ comment: 'good' }, { recordKey: 'gone_1_2', base: {} }),
  ]);
  expect(await tryFor(120)).toBe(false);
  expect(received).toContain('good');
  expect(await getRefusedCalls()).toMatchObject([{ write: { recordKey: 'wo_1' } }]);
});

test('while the server takes no changes at all, none is refused and all keep their order', async () => {
  toWrite = () => 500;
  const comments = ['1', '2', '3'];
  await makeCall(comments.map((comment) => write({ comment })));
  expect(await tryFor(0)).toBe(true);
  expect(isServerDeclining()).toBe(false);
  expect(await tryFor(3 * 60 * 60, 5 * 60)).toBe(true);
  expect(isServerDeclining()).toBe(true);
  expect(await getRefusedCalls()).toEqual([]);

  toWrite = () => YES;
  received = [];
  expect(await tryFor(0)).toBe(false);
  expect(isServerDeclining()).toBe(false);
  expect(received).toEqual(comments);
});

test('a closing that the server fails at after its photo is no secret, and is refused once others are taken', async () => {
  const photo = await device.files.write(new File(['.'], 'photo'));
  toWrite = (comment) => (comment === 'closing' ? 500 : YES);
  const record = { recordKey: 'wo_1' };
  await makeCall([
    write({ comment: 'photo' }, { ...record, touches: addition('photo'), enclosed: { photo } }),
    write({ comment: 'closing' }, { ...record, touches: CLOSE, dependsOn: ['photo'] }),
  ]);
  expect(await tryFor(60)).toBe(true);
  expect(isServerDeclining()).toBe(true);
  expect(await getRefusedCalls()).toEqual([]);

  await makeCall(write({ comment: '1' }));
  expect(await tryFor(30)).toBe(false);
  expect(await getRefusedCalls()).toHaveLength(1);
});

test.each(['photo', 'signature'])(
  'a %s that a weak network never carries stays, and the others go past it',
  async (kind) => {
    const photo = await device.files.write(new File(['.'], 'photo'));
    const enclosed = kind === 'photo' ? { photo } : { signature: 'iVBORw0KGgo=' };
    toWrite = (comment) => (comment === 'photo' ? undefined : YES);
    await makeCall([
      write({ comment: 'photo' }, { enclosed }),
      write({ comment: '1' }),
      write({ comment: '2' }),
    ]);
    expect(await hasCalls()).toBe(false);
    expect(await hasCalls(true)).toBe(true);
    expect(received.slice(0, 3)).toEqual(['1', '2', 'photo']);
    received = [];
    expect(await tryFor(3600)).toBe(true);
    expect(isServerDeclining()).toBe(false);
    expect(await getCalls()).toHaveLength(1);
    // Each time costs its user as much data as if it arrived.
    expect(received.length).toBeLessThan(20);
    toWrite = () => YES;
    // The network comes back.
    for (const online of [false, true]) setOnline(online);
    expect(await tryFor(0)).toBe(false);
  },
);

test.each(['before', 'after'])(
  'a photo %s a call that always fails doesn’t keep others from being taken',
  async (order) => {
    const photo = await device.files.write(new File(['.'], 'photo'));
    const upload = write({ comment: 'photo' }, { enclosed: { photo }, recordKey: 'wo_2' });
    toWrite = (comment) => (comment === 'photo' ? undefined : comment === 'bad' ? 500 : YES);
    const bad = write({ comment: 'bad' }, { recordKey: 'wo_1' });
    await makeCall([
      ...(order === 'before' ? [upload, bad] : [bad, upload]),
      write({ comment: '' }),
    ]);
    await tryFor(90);
    expect(await getCalls()).toMatchObject([{ write: { enclosed: { photo } } }]);
    expect(await getRefusedCalls()).toMatchObject([{ write: { recordKey: 'wo_1' } }]);
  },
);

test.each([500, 404, NO])(
  'a photo that is always answered with %j holds up nothing, and is refused alone',
  async (trouble) => {
    const photo = await device.files.write(new File(['.'], 'photo'));
    toWrite = (comment) => (comment === 'photo' ? trouble : YES);
    await makeCall([write({ comment: 'photo' }, { enclosed: { photo } }), write({ comment: '1' })]);
    expect(await hasCalls()).toBe(false);
    expect(received).toContain('1');
    // Nothing else tells whether the server takes changes now.
    expect(await tryFor(30)).toBe(trouble !== NO);
    expect(isServerDeclining()).toBe(false);
    await makeCall(write({ comment: '2' }));
    expect(await tryFor(30)).toBe(false);
    expect(await getRefusedCalls()).toMatchObject([{ write: { enclosed: { photo } } }]);
  },
);

/** As a new work order is kept, and what is done with it. */
const creation = write(
  { subTT: 'NewWO', comment: 'new order' },
  { recordKey: 'wo_VANTRO1', creates: 'VANTRO1', displayName: 'Valve leaks' },
);
const onNewOrder = (comment: string, options: Partial<QueuedWrite> = {}) =>
  write(
    { comment, extMappingJSON: JSON.stringify([{ name: 'sr', externalMapping: 'VANTRO1' }]) },
    { recordKey: 'wo_VANTRO1', ...options },
  );

describe('what the phone fails to prepare', () => {
  let faults: MockInstance;
  beforeEach(() => {
    faults = vi.spyOn(console, 'error').mockReturnValue();
    toWrite = () => YES;
  });

  test('is sent as the phone knows it, where only the merging with newer values fails', async () => {
    registerRebaser('odd', () => Promise.reject(new TypeError('no such field')));
    const change = { recordKey: 'odd_7_1', base: { comment: '' } };
    await makeCall([write({ comment: '1' }, change), write({ comment: '2' })]);
    expect(await tryFor(0)).toBe(true);
    expect(received).toEqual([]);
    expect(faults).toHaveBeenCalled();
    expect(await tryFor(30)).toBe(false);
    expect(received).toEqual(['1', '2']);
  });

  test('is refused alone', async () => {
    const photo = await device.files.write(new File(['.'], 'photo'));
    const { files } = webServices({ database: 'odd', tables: TABLES });
    provide({ files: { ...files, read: () => Promise.reject(new Error('odd')) } });
    await makeCall([write({ comment: '1' }, { enclosed: { photo } }), write({ comment: '2' })]);
    expect(await tryFor(0)).toBe(true);
    expect(received).toEqual(['2']);
    await makeCall(write({ comment: '3' }));
    expect(await tryFor(90)).toBe(false);
    expect(await getRefusedCalls()).toMatchObject([{ status: 0, write: { enclosed: { photo } } }]);
  });

  test('waits with all others on a full disk, however long', async () => {
    const full = new StorageFailure('full', 'No room');
    registerRebaser('odd', () => Promise.reject(full));
    await makeCall(write({ comment: '1' }, { recordKey: 'odd_7_1', base: { comment: '' } }));
    expect(await tryFor(600)).toBe(true);
    expect(news.at(-1)).toMatchObject({ type: 'stopped', reason: 'failed' });
    expect(faults).not.toHaveBeenCalled();
    expect(await getRefusedCalls()).toEqual([]);
  });
});

test('what depends on a refused record is refused, sent again and deleted with it', async () => {
  toWrite = (comment) => (comment === 'new order' ? NO : YES);
  const photo = await device.files.write(new File(['.'], 'photo'));
  await makeCall([
    creation,
    onNewOrder('photo', { touches: addition('photo'), enclosed: { photo } }),
    onNewOrder('hours'),
    write({ comment: 'elsewhere' }),
  ]);
  expect(await tryFor(30)).toBe(false);
  expect(new Set(received)).toEqual(new Set(['new order', 'elsewhere']));
  const [leader, ...followers] = await getUnseenRefusals();
  expect(leader).toMatchObject({ subject: 'work order “Valve leaks”' });
  expect(followers.map(({ dependsOnReqId }) => dependsOnReqId)).toEqual([
    leader!.reqId,
    leader!.reqId,
  ]);
  await markRefusalsSeen([leader!, ...followers]);

  // What the user adds later joins them without a word.
  await makeCall(onNewOrder('later', { touches: addition('labor') }));
  expect(await hasCalls()).toBe(false);
  expect(await getRefusedCalls()).toHaveLength(4);
  expect(await getUnseenRefusals()).toEqual([]);
  // An end joins them, too: it misses nothing, but the order isn't over.
  const over = onNewOrder('over', { touches: CLOSE, dependsOn: ['photo', 'labor'] });
  expect(await getRefusedDependencies([over])).toEqual([]);
  await makeCall(over);
  expect(await hasCalls()).toBe(false);
  expect(await getUnseenRefusals()).toMatchObject([{ serverResponse: JSON.stringify(NO) }]);

  // The order still shows them all while they wait, also once the server has it.
  toWrite = (comment) => (comment === 'new order' ? YES : undefined);
  toRead = undefined;
  received = [];
  await sendAgain(leader!.reqId);
  expect(await hasCalls(true)).toBe(true);
  expect(received[0]).toBe('new order');
  expect(await getCalls()).toHaveLength(4);
  expect(await getRefusedCalls(true)).toEqual([]);

  toWrite = () => YES;
  toRead = YES;
  received = [];
  expect(await hasCalls(true)).toBe(false);
  expect(received).toEqual(['hours', 'later', 'photo', 'over']);
  expect(await getRefusedCalls()).toEqual([]);

  toWrite = (comment) => (comment === 'new order' ? NO : YES);
  await makeCall([creation, onNewOrder('hours')]);
  expect(await tryFor(30)).toBe(false);
  const [again] = await getRefusedCalls();
  setMode('emulatedOffline', true);
  await makeCall([onNewOrder('not sent yet'), write({ comment: 'elsewhere' })]);
  await delTransact(again!.reqId);
  setMode('emulatedOffline', false);
  expect(await getRefusedCalls()).toEqual([]);
  expect((await getCalls()).map(({ write }) => write!.parameters['comment'])).toEqual([
    'elsewhere',
  ]);
});

test('a refused part of a record takes along what was done with that part, and no other', async () => {
  toWrite = (comment) => (comment === 'added' ? NO : YES);
  const person = { extMappingJSON: JSON.stringify([{ externalMapping: 'VANTRO2' }]) };
  const change = (parameters: Parameters, options: Partial<QueuedWrite> = {}) =>
    write({ fsbmt: 'updatePersons', ...parameters }, { recordKey: 'inc_1', ...options });
  await makeCall([
    change({ comment: 'added', ...person }, { adds: 'VANTRO2' }),
    change({ comment: 'changed', ...person }),
    change({ comment: 'another', person_id: '17' }),
  ]);
  expect(await tryFor(30)).toBe(false);
  expect(new Set(received)).toEqual(new Set(['added', 'another']));
  const refused = await getRefusedCalls();
  expect(refused.map(({ isSuperseded }) => isSuperseded)).toEqual([false, false]);
});

test.each<[string, TouchedParts, TouchedParts, string]>([
  ['touches the same', 'steps', 'steps', 'outdated'],
  [
    'touches some of the same',
    ['answer 1', 'answer 2'],
    ['answer 2', 'answer 3'],
    'partly outdated',
  ],
  ['touches another part', 'answer 1', 'answer 2', ''],
  ['only adds', addition('comment'), addition('comment'), ''],
  [
    'touches the same, and has also added something',
    ['details', addition('narrative')],
    'details',
    'partly outdated',
  ],
  ['is a closing, too', [CLOSE, 'answer 1'], CLOSE, 'outdated'],
  ['is a decision from before a closing', ['hold', 'critical'], CLOSE, 'outdated'],
  ['is work from before a closing', 'steps', CLOSE, ''],
  ['is a comment from before a closing', addition('comment'), CLOSE, ''],
  ['is a closing from before a decision', CLOSE, 'hold', ''],
])(
  'a refused change says how far a newer one has outdated it: one that %s',
  async (_, old, fresh, is) => {
    toWrite = (comment) => (comment === 'old' ? NO : YES);
    await makeCall([
      write({ comment: 'old' }, { recordKey: 'wo_VANTRO1', touches: old }),
      write({ comment: 'old' }, { recordKey: 'wo_2', touches: old }),
      write(
        { comment: 'new' },
        { recordKey: 'wo_1', previousRecordKey: 'wo_VANTRO1', touches: fresh },
      ),
    ]);
    for (let each = 0; each < 2; each += 1) await tryFor(30);
    const refused = await getRefusedCalls();
    const said = refused.map(({ isSuperseded, isPartlySuperseded }) =>
      isSuperseded ? 'outdated' : isPartlySuperseded ? 'partly outdated' : '',
    );
    expect(said).toEqual([is, '']);
  },
);

const end = (comment: string) =>
  write({ comment }, { recordKey: 'wo_1', touches: CLOSE, dependsOn: ['answer', 'photo'] });

test('a closing is refused with what it depends on, and is sent again with it', async () => {
  toWrite = (comment) => (comment === 'bad answer' ? NO : YES);
  const answer = write({ comment: 'bad answer' }, { recordKey: 'wo_1', touches: 'answer 1' });
  await makeCall([
    answer,
    write({ comment: 'bad answer' }, { recordKey: 'wo_2', touches: 'answer 1' }),
  ]);
  await makeCall([write({ comment: 'good' }, { recordKey: 'wo_1' }), end('end')]);
  for (let each = 0; each < 2; each += 1) await tryFor(30);
  expect(received).not.toContain('end');
  expect(received.at(-1)).toBe('good');
  const [first, , follower] = await getRefusedCalls();
  expect(follower).toMatchObject({
    dependsOnReqId: first!.reqId,
    write: { parameters: { comment: 'end' } },
  });
  expect(await getUnseenRefusals()).toHaveLength(3);

  // Made anew it counts on nothing that was refused before.
  await makeCall(end('new end'));
  expect(await tryFor(0)).toBe(false);
  expect(received.at(-1)).toBe('new end');
  toWrite = () => YES;
  await sendAgain(first!.reqId);
  expect(await tryFor(0)).toBe(false);
  expect(received.at(-1)).toBe('bad answer');
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: false }, { isSuperseded: true }]);
});

test('a closing that depends on several refused changes is sent again with the last that was not made anew', async () => {
  toWrite = (comment) => (comment.startsWith('bad') ? NO : YES);
  const answer = (comment: string, touches: TouchedParts) =>
    write({ comment }, { recordKey: 'wo_1', touches });
  await makeCall([
    answer('bad 1', 'answer 1'),
    answer('bad 2', 'answer 2'),
    answer('bad 3', 'answer 3'),
    end('end'),
  ]);
  for (let each = 0; each < 3; each += 1) await tryFor(30);
  const [first, second, third] = await getRefusedCalls();
  toWrite = () => YES;
  await sendAgain(first!.reqId);
  await makeCall(answer('anew', 'answer 3'));
  expect(await tryFor(0)).toBe(false);
  expect(received.slice(-2)).toEqual(['bad 1', 'anew']);
  await sendAgain(second!.reqId);
  expect(await tryFor(0)).toBe(false);
  expect(received.slice(-2)).toEqual(['bad 2', 'end']);
  expect(await getRefusedCalls()).toMatchObject([{ reqId: third!.reqId, isSuperseded: true }]);
});

test('a closing is not refused with a change that was made anew before it', async () => {
  toWrite = (comment) => (comment === 'wrong' ? NO : YES);
  const answer = (comment: string) =>
    write({ comment }, { recordKey: 'wo_1', touches: 'answer 1' });
  await makeCall([answer('wrong'), answer('right'), end('end')]);
  expect(await tryFor(30)).toBe(false);
  expect(received.slice(-2)).toEqual(['right', 'end']);
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: true }]);
});

test('what a closing has outdated stays together, and what still counts stands for itself', async () => {
  toWrite = (comment) => (comment === 'taken' ? NO : YES);
  const after = { recordKey: 'wo_1', dependsOn: ['assignment'] };
  await makeCall([
    write({ comment: 'taken' }, { recordKey: 'wo_1', touches: 'assignment' }),
    write({ comment: 'held' }, { ...after, touches: 'hold' }),
    write({ comment: 'hours' }, { ...after, touches: addition('labor') }),
    end('end'),
  ]);
  expect(await tryFor(30)).toBe(false);
  expect(received.at(-1)).toBe('end');
  const [taken, held, hours] = await getRefusedCalls();
  expect(held).toMatchObject({ isSuperseded: true, dependsOnReqId: taken!.reqId });
  expect(hours).toMatchObject({ isSuperseded: false });
  expect(hours).not.toHaveProperty('dependsOnReqId');
});

test('a closing is deleted with any change that it depends on, and counted among what goes with that', async () => {
  setMode('emulatedOffline', true);
  onTestFinished(() => setMode('emulatedOffline', false));
  const photo = write({}, { recordKey: 'wo_1', touches: addition('photo') });
  await makeCall([photo, photo, end('end')]);
  const calls = await getCalls();
  const dependents = await Promise.all(calls.map(({ reqId }) => getDependents(reqId)));
  expect(dependents.map(({ length }) => length)).toEqual([1, 1, 0]);
  await delTransact(calls[0]!.reqId);
  expect(await getCalls()).toMatchObject([{ reqId: calls[1]!.reqId }]);
});

test('a closing overtakes no photo that it depends on, and holds up nothing else', async () => {
  const photo = await device.files.write(new File(['.'], 'photo'));
  const upload = { recordKey: 'wo_1', touches: addition('photo'), enclosed: { photo } };
  toWrite = (comment) => (comment === 'photo' ? undefined : YES);
  const hours = { recordKey: 'wo_1', touches: addition('labor'), dependsOn: [CLOSE] };
  await makeCall([write({ comment: 'photo' }, upload), end('end')]);
  await makeCall([write({ comment: 'hours' }, hours), write({ comment: 'other' })]);
  await tryFor(30);
  expect(new Set(received)).toEqual(new Set(['photo', 'other']));
  expect(await hasCalls()).toBe(false);
  toWrite = () => YES;
  expect(await tryFor(0)).toBe(false);
  expect(received.slice(-3)).toEqual(['photo', 'end', 'hours']);
});

test.each([
  ['that is saved together with an answer', 'wo_1'],
  ['of a record that got its number since', 'wo_VANTRO1'],
])('a closing %s is refused with the answer', async (_, recordKey) => {
  toWrite = (comment) => (comment === 'answer' ? NO : YES);
  const numbered = { ...end('end'), previousRecordKey: 'wo_VANTRO1' };
  await makeCall([write({ comment: 'answer' }, { recordKey, touches: 'answer 1' }), numbered]);
  expect(await tryFor(30)).toBe(false);
  expect(new Set(received)).toEqual(new Set(['answer']));
  expect(await getRefusedCalls()).toHaveLength(2);
});

test.each<[string, TouchedParts, TouchedParts, boolean]>([
  ['an answer', 'answer 1', 'answer 2', true],
  ['an answer that is given anew', 'answer 1', ['answer 1', 'answer 2'], false],
  ['answers of which one is given anew', ['answer 1', 'answer 2'], 'answer 1', true],
  ['a photo, whatever others there are', addition('photo'), addition('photo'), true],
  ['a comment', addition('comment'), [], false],
  ['a closing that carried an answer', [CLOSE, 'answer 1'], [], false],
])('who closes a record misses what was refused: %s', async (_, old, fresh, isMissed) => {
  toWrite = () => NO;
  await makeCall(write({ comment: 'old' }, { recordKey: 'wo_1', touches: old }));
  await tryFor(30);
  setMode('emulatedOffline', true);
  onTestFinished(() => setMode('emulatedOffline', false));
  const missed = async (...writes: QueuedWrite[]) =>
    (await getRefusedDependencies(writes)).length > 0;
  const now = write({}, { recordKey: 'wo_1', touches: fresh });
  expect(await missed(now, end('end'))).toBe(isMissed);
  await makeCall(now);
  expect(await missed(end('end'))).toBe(isMissed);
});

test.each([
  ['as the server has it enters nothing anew', '', '', false],
  ['as it was refused enters it anew', 'done', 'done', true],
  ['without what was refused takes that back', 'done', '', true],
])('a form that is saved %s', async (_, shown, saved, isAnew) => {
  toWrite = (comment) => (comment === 'refused' ? NO : YES);
  const steps = (comment: string, before: string, after: string) =>
    write(
      { comment, steps_1: after },
      {
        recordKey: 'wo_1',
        touches: 'steps',
        base: { steps_1: before },
        target: { steps_1: after },
      },
    );
  await makeCall(steps('refused', '', 'done'));
  await tryFor(30);
  const newer = steps('newer', shown, saved);
  const closing = write({}, { recordKey: 'wo_1', touches: CLOSE, dependsOn: ['steps'] });
  expect(await getRefusedDependencies([newer, closing])).toHaveLength(isAnew ? 0 : 1);
  await makeCall(newer);
  expect(await tryFor(0)).toBe(false);
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: isAnew }]);
});

test('what was refused of a person is outdated once that person is removed', async () => {
  toWrite = (comment) => (comment === 'refused' ? NO : YES);
  const person = { recordKey: 'inc_1', touches: 'person 3', base: {}, target: {} } as const;
  await makeCall(write({ comment: 'refused' }, { ...person, target: { phone: '555' } }));
  await tryFor(30);
  await makeCall(write({}, { ...person, deletes: '3' }));
  expect(await hasCalls()).toBe(false);
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: true }]);
});

test('a no to a change is a no however long it is', async () => {
  toWrite = () => ({ ...NO, trace: 'at x '.repeat(5000) });
  await makeCall(write({}));
  await tryFor(30);
  expect(await getRefusedCalls()).toHaveLength(1);
});

test('on a full disk a refused call is passed over until there is room, and the user told', async () => {
  await useSmallDisk(300_000);
  provide(webServices({ database: 'refused on a full disk', tables: TABLES }));
  await openQueue({ login: 'ann@example.com', logIn: async () => true });
  toWrite = (comment) => (comment === 'bad' ? NO : YES);
  setMode('emulatedOffline', true);
  // Too long for the room that the other one leaves.
  const long = { comment: 'bad', details: 'x'.repeat(20_000) };
  await makeCall([write(long, { recordKey: 'wo_17' }), write({ comment: 'good' })]);
  await fillDisk();
  setMode('emulatedOffline', false);
  expect(await tryFor(30)).toBe(false);
  expect(received.at(-1)).toBe('good');
  const untold = await getUnseenRefusals();
  expect(untold).toMatchObject([{ serverResponse: expect.stringContaining('closed') }]);
  await markRefusalsSeen(untold);
  expect(await getUnseenRefusals()).toEqual([]);
  expect(await getCalls()).toEqual([]);
  expect(await countUnsentCalls()).toMatchObject({ workorders: 0 });
  expect([...(await unsentRecords())]).toEqual([]);

  await makeRoom();
  received = [];
  expect(await hasCalls(true)).toBe(false);
  expect(received).toEqual([]);
  expect(await getRefusedCalls()).toHaveLength(1);
  expect(await getUnseenRefusals()).toEqual([]);
});

test('who gets a new account has what they left under the old one, refused or unsent', async () => {
  toWrite = () => NO;
  await makeCall(write({ comment: 'refused' }));
  await tryFor(30);
  setMode('emulatedOffline', true);
  await makeCall(write({ comment: 'unsent' }));
  await setPMO({ userId: 8, endpoint: 'server.example' });
  await openQueue({ login: 'Ann@example.com', logIn: async () => true });
  setMode('emulatedOffline', false);
  toWrite = () => YES;
  const [refused] = await getRefusedCalls();
  await sendAgain(refused!.reqId);
  expect(await hasCalls()).toBe(false);
  expect(received.slice(-2)).toEqual(['refused', 'unsent']);
});

test('a call that the device can’t read any more is passed over, shown and can be deleted', async () => {
  toWrite = () => undefined;
  const unreadable = write({ subTT: 'UpdateWO', sr: 17, comment: 'unreadable' });
  await makeCall([unreadable, write({ comment: 'good' })]);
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
  expect(await getRefusedCalls()).toMatchObject([
    { reqId, write: undefined, subject: 'work order 17', isLost: true },
  ]);
  await delTransact(reqId);
  expect(await getRefusedCalls()).toEqual([]);
});
