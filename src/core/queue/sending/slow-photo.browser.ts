import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { device, provide } from '../../../device/bridge.ts';
import { webServices } from '../../../device/web/services.ts';
import { changeReq } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { fillDisk, useSmallDisk } from '../../../testing/disk.ts';
import { setMode } from '../../modes.ts';
import { getPMO, ownerOf } from '../../session/session.ts';
import { TABLES } from '../../store/database.ts';
import { delTransact, getCalls, hasCalls, hasCallsInstant, makeCall } from '../queue.ts';
import { nextCall, putLast, dequeue, type QueueView } from '../table.ts';
import { flushOldUser, openQueue } from '../user-switch.ts';
import { getLogoutReq, type QueuedWrite } from '../write.ts';
import { watchPhoto } from './slow-photo.ts';

/** What the server has been told, in its order; a photo is never answered. */
let received: string[];

beforeEach(async () => {
  received = [];
  await startClient({
    server({ comment, logout }) {
      const told = comment ?? (logout && 'logout');
      if (told) received.push(told);
      return told === 'photo' ? new Promise(() => {}) : {};
    },
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  vi.useRealTimers();
  setMode('emulatedOffline', false);
});

/** Kept while nothing can be sent. */
async function keep(...comments: string[]): Promise<void> {
  setMode('emulatedOffline', true);
  for (const comment of comments) {
    const photo = comment === 'photo' && (await device.files.write(new File(['.'], 'photo')));
    await makeCall(changeReq({ comment }, photo ? { enclosed: { photo } } : {}));
  }
  setMode('emulatedOffline', false);
}

const line = (): QueueView => ({ owner: ownerOf(getPMO()), skipped: new Map(), photosLast: false });
const until = (told: string[]) => vi.waitFor(() => expect(received).toEqual(told));

test('a photo without an answer gives way once to all others, and from then on to each at once', async () => {
  await keep('photo', '1', '2');
  const sent = hasCalls(true);
  await until(['photo']);
  vi.advanceTimersByTime(20_000);
  expect(await sent).toBe(true);
  expect(received).toEqual(['photo', '1', '2']);
  void hasCalls(true);
  await until(['photo', '1', '2', 'photo']);
  vi.advanceTimersByTime(5000);
  await makeCall(changeReq({ comment: '3' }));
  await until(['photo', '1', '2', 'photo', '3']);
});

test('a photo that its user deletes on its way is broken off', async () => {
  await keep('photo', '1');
  const photo = (await nextCall(line()))!;
  const watch = watchPhoto(line(), photo);
  await delTransact(String(photo.number));
  expect(watch.signal.aborted).toBe(true);
  watch.end();
});

test('a photo that moves goes on, however long it takes', async () => {
  await keep('photo', '1');
  const watch = watchPhoto(line(), (await nextCall(line()))!);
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
