import { expect, test } from 'vitest';
import { pMap } from './p-map.ts';

const soon = () => new Promise((resolve) => setTimeout(resolve));

test('keeps the order of the list and never has more than the limit under way', async () => {
  let underWay = 0;
  let most = 0;
  const list = Array.from({ length: 40 }, (_, index) => index);
  const results = await pMap(
    list,
    async (element) => {
      most = Math.max(most, ++underWay);
      for (let turns = element % 3; turns >= 0; turns--) await soon();
      underWay--;
      return element * 2;
    },
    18,
  );
  expect(results).toEqual(list.map((element) => element * 2));
  expect(most).toBe(18);
});

test('an empty list gives an empty list', async () => {
  expect(await pMap([], soon, 18)).toEqual([]);
});

test('starts nothing after the first failure', async () => {
  const started: number[] = [];
  const run = pMap(
    [0, 1, 2, 3, 4],
    async (element) => {
      started.push(element);
      await soon();
      if (element === 1) throw new Error('no answer');
      await soon();
    },
    2,
  );
  await expect(run).rejects.toThrow('no answer');
  await soon();
  await soon();
  expect(started).toEqual([0, 1]);
});

test('starts nothing once its signal has ended', async () => {
  const stop = new AbortController();
  const started: number[] = [];
  const run = pMap(
    [0, 1, 2],
    async (element) => {
      started.push(element);
      stop.abort();
    },
    1,
    stop.signal,
  );
  await expect(run).rejects.toThrow();
  expect(started).toEqual([0]);
});
