import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exclusively } from './lock.ts';

const MINUTE = 60_000;
let release: () => void;
let other: Promise<void>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  await new Promise<void>((locked) => {
    other = navigator.locks.request('send queued changes', () => {
      locked();
      return new Promise<void>((resolve) => {
        release = resolve;
      });
    });
  });
  other.catch(() => {});
});

afterEach(() => void vi.useRealTimers());

test('a window that sends for long and is alive is left in peace', async () => {
  const sent = exclusively('changes', async () => 'sent');
  const heard = new BroadcastChannel('sending');
  for (let minutes = 0; minutes < 10; minutes += 2) {
    vi.advanceTimersByTime(2 * MINUTE);
    const told = new Promise((resolve) => heard.addEventListener('message', resolve));
    new BroadcastChannel('sending').postMessage('changes');
    await told;
  }
  release();
  await expect(other).resolves.toBeUndefined();
  expect(await sent).toBe('sent');
});

test('a window that is silent while it sends holds up the others for minutes only', async () => {
  const sent = exclusively('changes', async () => 'sent');
  vi.advanceTimersByTime(3 * MINUTE);
  await expect(other).rejects.toThrow();
  expect(await sent).toBe('sent');
});

test('a window that the browser freezes while it sends holds up nobody', async () => {
  release();
  await other;
  const begun = Promise.withResolvers<void>();
  const sending = exclusively('changes', (signal) => {
    begun.resolve();
    return new Promise((resolve) => signal.addEventListener('abort', resolve));
  });
  await begun.promise;
  document.dispatchEvent(new Event('freeze'));
  await navigator.locks.request('send queued changes', () => {});
  document.dispatchEvent(new Event('resume'));
  await expect(sending).rejects.toMatchObject({ reason: 'timeout' });
});
