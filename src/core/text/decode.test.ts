import { expect, test } from 'vitest';
import { list, text } from './decode.ts';

test.each([
  [
    [1, '2'],
    ['1', '2'],
  ],
  ['[1,"2"]', ['1', '2']],
  [[null, 1, null], ['1']],
  [{ 0: 1 }, []],
  ['[1,', []],
  ['', []],
  [null, []],
  [undefined, []],
])('the list %j has the elements %j', (sent, elements) => {
  expect(list(sent, (one) => text(one))).toEqual(elements);
});
