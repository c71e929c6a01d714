import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeReq } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { setMode } from '../../modes.ts';
import { clearPMO, setPMO } from '../../session/session.ts';
import { clearQueueUser } from '../access.ts';
import { getCalls, hasCalls, makeCall, onQueue, type QueueEvent } from '../queue.ts';
import { flushOldUser, getOldUsers, openQueue } from '../user-switch.ts';

/** What the server has been asked, and whether it ever answers a write. */
let received: string[];
let isSilent: boolean;
let news: QueueEvent[];
/** Done once a write is on its way. */
let reached: Promise<void>;

beforeEach(async ({ onTestFinished }) => {
  received = [];
  isSilent = true;
  news = [];
  const arrived = Promise.withResolvers<void>();
  reached = arrived.promise;
  await startClient({
    session: { manualSyncEnabled: true },
    server({ comment }) {
      if (!comment) return {};
      received.push(comment);
      arrived.resolve();
      return isSilent ? new Promise(() => {}) : {};
    },
  });
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  onQueue((one) => news.push(one), ending.signal);
});

afterEach(() => {
  setMode('stopSync', false);
  setMode('emulatedOffline', false);
});

const comment = (text: string) => makeCall(changeReq({ comment: text }));

test.each<[string, () => unknown, string]>([
  ['closes the network', () => setMode('stopSync', true), 'held'],
  ['emulates being offline', () => setMode('emulatedOffline', true), 'offline'],
])('a write that is never answered is broken off when the user %s', async (_, close, reason) => {
  await comment('1');
  const drained = hasCalls();
  await reached;
  close();
  expect(await drained).toBe(true);
  expect(news.at(-1)).toMatchObject({ type: 'stopped', reason });
  expect(await getCalls()).toHaveLength(1);
});

test('a write that was on its way when the network was lost goes out again once it is back', async () => {
  await comment('1');
  const drained = hasCalls();
  await reached;
  dispatchEvent(new Event('online'));
  expect(received).toEqual(['1']);
  isSilent = false;
  dispatchEvent(new Event('offline'));
  dispatchEvent(new Event('online'));
  await drained;
  expect(await hasCalls()).toBe(false);
  expect(received).toEqual(['1', '1']);
});

test('the server has 85 seconds for an answer', async () => {
  const patience = vi.spyOn(AbortSignal, 'timeout');
  await comment('1');
  void hasCalls();
  await reached;
  expect(patience).toHaveBeenLastCalledWith(85_000);
  patience.mockRestore();
  clearQueueUser();
});

test('the next user waits ten seconds at most, also for another window that sends', async () => {
  setMode('stopSync', true);
  await comment('by ann');
  setMode('stopSync', false);
  const other = Promise.withResolvers<void>();
  const locked = Promise.withResolvers<void>();
  void navigator.locks.request('send queued changes', () => {
    locked.resolve();
    return other.promise;
  });
  await locked.promise;

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const flushed = flushOldUser();
  await vi.waitUntil(async () => (await navigator.locks.query()).pending!.length > 0);
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await flushed;
  expect(await getOldUsers('bob@example.com')).toEqual(['ann@example.com']);

  other.resolve();
  isSilent = false;
  clearPMO();
  await setPMO({ userId: 'bob', endpoint: 'server.example' });
  await openQueue({ login: 'bob@example.com', logIn: async () => true });
  await comment('by bob');
  expect(await hasCalls()).toBe(false);
  expect(received).toEqual(['by bob']);
});
