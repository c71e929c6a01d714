/*
 * Two reads that the test ends by hand, the older one first, pin down how an overtaken draw
 * behaves: it shows nothing, and resolves only after the newer value is on show.
 */
import { expect, test } from 'vitest';
import { watching } from './watch.ts';

test('Whoever awaits a reading that was overtaken waits for the one that shows', async () => {
  const readings: ((value: string) => void)[] = [];
  // Each read stays open until its resolver is called: index 0 ends the first draw's, index 1 the
  // second's.
  const read = () => new Promise<string>((resolve) => readings.push(resolve));
  const seen: string[] = [];
  const show = (value: string) => void seen.push(value);
  const draw = watching({ keys: [], read }, show, new AbortController().signal);
  const first = draw().then(() => seen.push('done'));
  const second = draw();
  readings[0]!('old');
  // Gives the first call time to resolve too early.
  await new Promise((resolve) => setTimeout(resolve));
  readings[1]!('new');
  await Promise.all([first, second]);
  expect(seen).toEqual(['new', 'done']);
});
