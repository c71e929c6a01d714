import { beforeEach, expect, test, vi } from 'vitest';
import { setOnline } from '../../core/requests/online.ts';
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

test('it ends when it may not go on', async () => {
  await startClient({ server: () => photo });
  let room = 2;
  await bring(['/1.jpg', '/2.jpg', '/3.jpg', '/4.jpg'], signal, async () => room-- > 0);
  const names = ['/1.jpg', '/2.jpg', '/3.jpg', '/4.jpg'];
  const kept = await keptOf(names);
  expect(names.filter((name) => kept.has(name))).toHaveLength(2);
});
