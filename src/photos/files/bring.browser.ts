import { beforeEach, expect, test, vi } from 'vitest';
import { hasCalls, makeCall } from '../../core/queue/queue.ts';
import { openQueue } from '../../core/queue/user-switch.ts';
import { getLogoutReq } from '../../core/queue/write.ts';
import { setOnline } from '../../core/requests/online.ts';
import { setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { bring } from './bring.ts';
import { keptOf } from './server-files.ts';

const waits = vi.hoisted((): number[] => []);
vi.mock('../../sync/engine/pause.ts', async (original) => ({
  ...(await original<object>()),
  pause: async (milliseconds: number) => void waits.push(milliseconds),
}));
beforeEach(() => void waits.splice(0));

const photo = new Blob(['photo'], { type: 'image/jpeg' });
const { signal } = new AbortController();

test('what can’t be had is tried again after ever longer pauses, and nothing else', async () => {
  const asked: string[] = [];
  let troubles = 3;
  await startClient({
    server(_, url) {
      const [name] = /\w+\.jpg$/.exec(url) ?? [];
      if (!name) return {};
      asked.push(name);
      return name === 'late.jpg' && troubles-- > 0 ? 404 : photo;
    },
  });
  await bring(['/late.jpg', '/good.jpg', ''], signal);
  expect(asked.toSorted()).toEqual(['good.jpg', ...Array<string>(4).fill('late.jpg')]);
  expect(waits).toEqual([10_000, 20_000, 40_000]);
});

test('without a network nothing is tried until it is back', async () => {
  let asked = 0;
  await startClient({
    server(_, url) {
      if (url.endsWith('jpg')) asked += 1;
      return photo;
    },
  });
  setOnline(false);
  const done = bring(['/1.jpg', '/2.jpg'], signal);
  await keptOf(['/1.jpg']);
  await keptOf(['/1.jpg']);
  expect(asked).toBe(0);
  setOnline(true);
  await done;
  expect(asked).toBe(2);
});

test('nothing comes while changes of a former user wait; a log-out is none', async () => {
  let asked = 0;
  let isWorking = false;
  await startClient({
    server(_, url) {
      if (!url.endsWith('jpg')) return isWorking ? {} : undefined;
      asked += 1;
      return photo;
    },
  });
  const come = async (userId: number) => {
    await setPMO({ userId, endpoint: 'server.example' });
    beginStay();
    await openQueue({ login: `user ${userId}`, logIn: async () => true });
  };
  await makeCall(getLogoutReq());
  await come(8);
  setOnline(true);
  await bring(['/1.jpg'], signal);
  expect(asked).toBe(1);

  await makeCall(changeReq());
  await come(7);
  setOnline(true);
  const done = bring(['/2.jpg'], signal);
  await keptOf(['/2.jpg']);
  await keptOf(['/2.jpg']);
  expect(asked).toBe(1);
  isWorking = true;
  await come(8);
  await hasCalls();
  await done;
  expect(asked).toBe(2);
});

test('files are fetched until there is no more room for them', async () => {
  await startClient({ server: () => photo });
  let room = 2;
  await bring(['/1.jpg', '/2.jpg', '/3.jpg', '/4.jpg'], signal, async () => room-- > 0);
  const names = ['/1.jpg', '/2.jpg', '/3.jpg', '/4.jpg'];
  const kept = await keptOf(names);
  expect(names.filter((name) => kept.has(name))).toHaveLength(2);
});
