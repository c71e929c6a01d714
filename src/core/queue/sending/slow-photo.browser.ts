import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { device, provide } from '../../../device/bridge.ts';
import { webServices } from '../../../device/web/services.ts';
import { changeReq, queuedParameters } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { fillDisk, useSmallDisk } from '../../../testing/disk.ts';
import { CONST } from '../../constants.ts';
import { setMode } from '../../modes.ts';
import { getPMO, ownerOf } from '../../session/session.ts';
import { TABLES } from '../../store/database.ts';
import {
  delTransact,
  getCalls,
  hasCalls,
  hasCallsInstant,
  makeCall,
  onQueue,
  sendQuickly,
  type QueueCallInfo,
} from '../queue.ts';
import { nextCall, putLast, dequeue, type QueueView } from '../table.ts';
import { flushOldUser, openQueue } from '../user-switch.ts';
import { addition, CLOSE } from '../touched-parts.ts';
import { getLogoutReq, type QueuedWrite } from '../write.ts';
import { watchPicture } from './slow-photo.ts';

/** What the server has been told, in its order. */
let received: string[];
/** Resolves once the server answers photos and signatures. */
let network: PromiseWithResolvers<object>;
let now = Date.now();
const tenMinutesLater = () => void (now += 10 * CONST.ONE_MINUTE);

beforeEach(async () => {
  received = [];
  network = Promise.withResolvers();
  await startClient({
    server({ comment, logout }) {
      const told = comment ?? (logout && 'logout');
      if (told) received.push(told);
      return /photo|signature/.test(told ?? '') ? network.promise : {};
    },
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // What one test has found slow is forgotten in the next.
  tenMinutesLater();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  setMode('emulatedOffline', false);
  setMode('stopSync', false);
});

/** Kept while nothing can be sent. */
async function keep(...comments: string[]): Promise<void> {
  setMode('emulatedOffline', true);
  for (const comment of comments) {
    await makeCall(changeReq({ comment }, await optionsOf(comment)));
  }
  setMode('emulatedOffline', false);
}

async function optionsOf(comment: string): Promise<Partial<QueuedWrite>> {
  const recordKey = 'wo_1';
  if (comment === 'closing') return { recordKey, touches: CLOSE, dependsOn: ['photo'] };
  if (comment === 'signature') return { enclosed: { signature: 'iVBORw0KGgo=' } };
  if (!comment.startsWith('photo')) return {};
  const photo = await device.files.write(new File(['.'], 'photo'));
  return { recordKey, touches: addition('photo'), enclosed: { photo } };
}

const line = (): QueueView => ({ owner: ownerOf(getPMO()), skipped: new Map(), photosLast: false });
const until = (told: string[]) => vi.waitFor(() => expect(received).toEqual(told));

test.each(['photo', 'signature'])(
  'a %s without an answer gives way once to all others, and from then on to each at once',
  async (picture) => {
    await keep(picture, '1', '2');
    const sent = hasCalls(true);
    await until([picture]);
    vi.advanceTimersByTime(20_000);
    expect(await sent).toBe(true);
    expect(received).toEqual([picture, '1', '2']);
    void hasCalls(true);
    await until([picture, '1', '2', picture]);
    vi.advanceTimersByTime(5000);
    await makeCall(changeReq({ comment: '3' }));
    await until([picture, '1', '2', picture, '3']);
  },
);

test.each(['photo', 'signature'])(
  'a %s that its user deletes on its way is broken off',
  async (picture) => {
    await keep(picture, '1');
    const [{ reqId }, other] = (await getCalls()) as [QueueCallInfo, QueueCallInfo];
    const watch = watchPicture(line(), (await nextCall(line()))!);
    await delTransact(other.reqId);
    expect(watch.signal.aborted).toBe(false);
    await delTransact(reqId);
    expect(watch.signal.aborted).toBe(true);
    watch.end();
  },
);

test('after a slow photo all others go last for ten minutes, and what depends on one waits for it', async () => {
  await keep('photo 1', 'photo 2', 'comment', 'closing');
  const firstRun = hasCalls(true);
  await until(['photo 1']);
  vi.advanceTimersByTime(20_000);
  await until(['photo 1', 'comment', 'photo 2']);
  const listed = (await queuedParameters()).map(({ comment }) => comment);
  expect(listed).toEqual(['photo 2', 'photo 1', 'closing']);
  network.resolve({});
  await firstRun;
  await hasCalls(true);
  expect(received.slice(3)).toEqual(['photo 1', 'closing']);

  tenMinutesLater();
  await keep('photo 3', 'comment');
  await hasCalls(true);
  expect(received.slice(5)).toEqual(['photo 3', 'comment']);
});

test('changes that the user waits for go before a photo under way, three times; it follows, and then the log-out', async () => {
  await keep('photo');
  void hasCalls(true);
  await until(['photo']);
  const expected = ['photo'];
  for (const comment of ['1', '2', '3']) {
    await makeCall(changeReq({ comment }));
    void sendQuickly();
    vi.advanceTimersByTime(5000);
    await until([...expected, comment, 'photo']);
    expected.push(comment, 'photo');
  }
  await makeCall([changeReq({ comment: '4' }), getLogoutReq()]);
  const sent = sendQuickly();
  vi.advanceTimersByTime(5000);
  // As long as it would take to give way once more.
  for (let reads = 0; reads < 3; reads += 1) await getCalls();
  network.resolve({});
  await sent;
  await until([...expected, '4', 'logout']);
});

test('a signature, too, gives way to changes that the user waits for', async () => {
  await keep('signature');
  void hasCalls(true);
  await until(['signature']);
  await makeCall(changeReq({ comment: '1' }));
  void sendQuickly();
  vi.advanceTimersByTime(5000);
  await until(['signature', '1', 'signature']);
});

test('a photo that stalls gives way to another one only after two minutes, since that would stall, too', async () => {
  await keep('photo 1', 'photo 2');
  void hasCalls(true);
  await until(['photo 1']);
  vi.advanceTimersByTime(119_000);
  // As long as it would take to give way.
  for (let reads = 0; reads < 3; reads += 1) await getCalls();
  expect(received).toEqual(['photo 1']);
  vi.advanceTimersByTime(1000);
  await until(['photo 1', 'photo 2']);
});

test('once a slow photo is deleted, the user waits for the next one, which may be quick', async () => {
  await keep('photo 1');
  const isSlow = new Promise<void>((resolve) => {
    onQueue(({ type }) => type === 'slow' && resolve());
  });
  void hasCalls(true);
  await until(['photo 1']);
  vi.advanceTimersByTime(20_000);
  await isSlow;
  const [photo] = await getCalls();
  await delTransact(photo!.reqId);
  network.resolve({});
  await keep('photo 2');
  await sendQuickly();
  expect(received).toEqual(['photo 1', 'photo 2']);
  expect(await hasCallsInstant(true)).toBe(false);
});

test('a photo that is sent after a refresh on demand gives way to no change made since', async () => {
  await keep('photo', '1');
  setMode('stopSync', true);
  const watch = watchPicture(line(), (await nextCall(line()))!);
  vi.advanceTimersByTime(240_000);
  // As long as it would take to give way.
  for (let reads = 0; reads < 3; reads += 1) await getCalls();
  expect(watch.signal.aborted).toBe(false);
  watch.end();
});

test('a photo that moves goes on, however long it takes', async () => {
  await keep('photo', '1');
  const watch = watchPicture(line(), (await nextCall(line()))!);
  for (let seconds = 0; seconds < 240; seconds += 15) {
    vi.advanceTimersByTime(15_000);
    watch.props.onProgress();
  }
  expect(watch.signal.aborted).toBe(false);
  vi.advanceTimersByTime(20_000);
  await vi.waitFor(() => expect(watch.signal.aborted).toBe(true));
  watch.end();
  expect((await getCalls()).at(-1)).toMatchObject({ write: { parameters: { comment: 'photo' } } });
});

test('who leaves work behind has all else sent before their photos, and is logged out last', async () => {
  await keep('photo', '1', '2');
  setMode('emulatedOffline', true);
  await makeCall(getLogoutReq());
  setMode('emulatedOffline', false);
  const flushed = flushOldUser();
  await until(['1', '2', 'photo']);
  vi.advanceTimersByTime(10_000);
  await flushed;
  expect(received).toEqual(['1', '2', 'photo']);
  expect(await hasCallsInstant(true)).toBe(true);
});

test('a closing that an older version has stored overtakes no photo, even while photos are sent last', async () => {
  await keep('photo');
  setMode('emulatedOffline', true);
  const { touches: _, ...end } = changeReq({ fsbmt: 'submitCommentandClose', comment: 'end' });
  await makeCall(end as QueuedWrite);
  setMode('emulatedOffline', false);
  const photosLast = { ...line(), photosLast: true };
  const photo = await nextCall(photosLast);
  expect(photo).toMatchObject({ write: { parameters: { comment: 'photo' } } });
  const { next } = await dequeue(photosLast, photo!.number);
  expect(next).toMatchObject({ write: { parameters: { comment: 'end' } } });
});

test('on a full disk a photo goes last for as long as the client runs', async () => {
  vi.useRealTimers();
  await useSmallDisk(300_000);
  provide(webServices({ database: 'a photo on a full disk', tables: TABLES }));
  await openQueue({ login: 'ann@example.com', logIn: async () => true });
  await keep('photo', '1');
  await fillDisk();
  await putLast((await nextCall(line()))!.number);
  expect(await nextCall(line())).toMatchObject({ write: { parameters: { comment: '1' } } });
});
