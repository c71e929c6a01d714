import { expect, test } from 'vitest';
import { dialled } from './phone.ts';

test.each([
  ['(503) 555-0147', '5035550147'],
  ['+1 503.555.0147 ext. 12', '+15035550147'],
  ['Front desk: 503/555-0147', '5035550147'],
  ['ask Renee', ''],
])('Out of %s only the number is dialled', (text, number) => {
  expect(dialled(text)).toBe(number);
});
