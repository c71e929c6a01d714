import { expect, test } from 'vitest';
import { fromFloatHours, toFloatHours, toHHMM } from './hours.ts';

test.each([
  [0, '00:00'],
  [1.5, '01:30'],
  [0.02, '00:01'],
  [0.98, '00:59'],
  [6.18 + 0.35 + 0.47, '07:00'],
  [24, '24:00'],
  [100.5, '100:30'],
  [-1, '00:00'],
])('%d hours read as %s', (hours, text) => {
  expect(toHHMM(fromFloatHours(hours))).toBe(text);
});

test('Every minute of a day comes back from the wire as it was', () => {
  const minutes = Array.from({ length: 24 * 60 + 1 }, (_, minute) => minute);
  expect(minutes.map((minute) => fromFloatHours(toFloatHours(minute)))).toEqual(minutes);
});
