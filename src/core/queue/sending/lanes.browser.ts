/** Changes overtake photos and signatures, but nothing overtakes what it must follow. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { device } from '../../../device/bridge.ts';
import { changeReq } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { setMode } from '../../modes.ts';
import {
  delTransact,
  getCalls,
  hasCalls,
  hasCallsInstant,
  hasStuckCalls,
  makeCall,
  sendQuickly,
} from '../queue.ts';
import { addition, CLOSE } from '../touched-parts.ts';
import { flushOldUser } from '../user-switch.ts';
import { getLogoutReq, type QueuedWrite } from '../write.ts';

/** What the server has been told, in its order. */
let received: string[];
/** Resolves once the server answers photos and signatures; with undefined, if they don't get through. */
let network: PromiseWithResolvers<object | undefined>;
/** What the server takes. */
let isTaken: (told: string) => boolean;

beforeEach(async () => {
  received = [];
  network = Promise.withResolvers();
  isTaken = () => true;
  await startClient({
    server({ comment, logout }) {
      const told = comment ?? (logout && 'logout');
      if (!told) return {};
      received.push(told);
      if (/photo|signature/.test(told)) return network.promise;
      return isTaken(told) ? {} : 500;
    },
  });
});

afterEach(() => {
  vi.useRealTimers();
  setMode('emulatedOffline', false);
});

const RECORD: Partial<QueuedWrite> = { recordKey: 'wo_1' };
const OPTIONS: Record<string, Partial<QueuedWrite>> = {
  signature: { ...RECORD, touches: addition('signature'), enclosed: { signature: 'iVBORw0KGgo=' } },
  closing: { ...RECORD, touches: CLOSE, dependsOn: ['photo', 'signature'] },
  assignment: { ...RECORD, touches: 'assignment' },
  comment: RECORD,
};

async function change(comment: string): Promise<QueuedWrite> {
  if (comment === 'logout') return getLogoutReq();
  if (!comment.startsWith('photo')) return changeReq({ comment }, OPTIONS[comment]);
  const photo = await device.files.write(new File(['.'], 'photo'));
  return changeReq({ comment }, { ...RECORD, touches: addition('photo'), enclosed: { photo } });
}

const save = async (...comments: string[]) => {
  for (const comment of comments) await makeCall(await change(comment));
};

/** Kept while nothing can be sent. */
async function keep(...comments: string[]): Promise<void> {
  setMode('emulatedOffline', true);
  await save(...comments);
  setMode('emulatedOffline', false);
}

const until = (...told: string[]) => vi.waitFor(() => expect(received).toEqual(told));

test.each(['photo', 'signature'])(
  'a %s on its way holds up no change, neither one from before nor a new one',
  async (picture) => {
    await keep(picture, '1', '2');
    expect(await hasCalls()).toBe(false);
    await until('1', '2', picture);
    await save('3');
    await until('1', '2', picture, '3');
    expect(await hasCalls()).toBe(false);
    expect(await getCalls()).toMatchObject([{ write: { parameters: { comment: picture } } }]);
  },
);

test('a photo waits for what was changed before it, which may have created its record', async () => {
  isTaken = () => false;
  await keep('new order', 'photo');
  expect(await hasCalls(true)).toBe(true);
  expect(new Set(received)).toEqual(new Set(['new order']));
  received = [];
  isTaken = () => true;
  void hasCalls(true);
  await until('new order', 'photo');
});

test('a closing follows its photo and signature, and decisions after it follow the closing', async () => {
  await keep('photo', 'signature', 'closing', 'assignment', 'comment', 'elsewhere');
  const sent = hasCalls(true);
  await until('comment', 'elsewhere', 'photo');
  expect(await hasCallsInstant()).toBe(false);
  await save('assignment');
  network.resolve({});
  expect(await sent).toBe(false);
  const left = ['photo', 'signature', 'closing', 'assignment', 'assignment'];
  expect(received).toEqual(['comment', 'elsewhere', ...left]);
});

test('a photo that its user deletes on its way is broken off, and the next one goes', async () => {
  await keep('photo 1', 'photo 2');
  void hasCalls(true);
  await until('photo 1');
  const [first] = await getCalls();
  await delTransact(first!.reqId);
  await until('photo 1', 'photo 2');
});

test('a photo that doesn’t get through counts as stuck until its author deletes it', async () => {
  network.resolve(undefined);
  await keep('photo');
  expect(await hasStuckCalls()).toBe(false);
  expect(await hasCalls(true)).toBe(true);
  expect(await hasStuckCalls()).toBe(true);
  await delTransact((await getCalls())[0]!.reqId);
  expect(await hasStuckCalls()).toBe(false);
});

test('a picture in another window holds up no change', async () => {
  const other = Promise.withResolvers<void>();
  const locked = Promise.withResolvers<void>();
  void navigator.locks.request('send queued pictures', () => {
    locked.resolve();
    return other.promise;
  });
  await locked.promise;
  await keep('photo', '1');
  expect(await hasCalls()).toBe(false);
  expect(received).toEqual(['1']);
  other.resolve();
  await until('1', 'photo');
});

test('who looks on waits for their changes, but for a photo five seconds at most', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await keep('photo', '1');
  const sent = sendQuickly();
  await until('1', 'photo');
  await vi.waitUntil(() => vi.getTimerCount() > 0);
  vi.advanceTimersByTime(5000);
  await sent;
  expect(await hasCallsInstant(true)).toBe(true);
});

test('who leaves work behind has their changes sent before their photos, and is logged out last', async () => {
  await keep('photo', '1', '2', 'logout');
  const flushed = flushOldUser();
  await until('1', '2', 'photo');
  network.resolve({});
  await flushed;
  expect(received).toEqual(['1', '2', 'photo', 'logout']);
  expect(await hasCallsInstant(true)).toBe(false);
});
