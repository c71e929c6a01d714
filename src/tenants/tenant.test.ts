import { expect, test } from 'vitest';
import { decodeTenant, satisfactionOf } from './tenant.ts';

test.each([
  [-1, 'low'],
  ['-0.5', 'low'],
  [-0.49, 'middle'],
  [0, 'middle'],
  ['0.49', 'middle'],
  [0.5, 'high'],
  [1, 'high'],
  [1.2, 'unrated'],
  [-1.2, 'unrated'],
  ['', 'unrated'],
  [undefined, 'unrated'],
  ['good', 'unrated'],
])('a rating of %s is %s', (satRating, satisfaction) => {
  expect(satisfactionOf(decodeTenant({ satRating }))).toBe(satisfaction);
});
