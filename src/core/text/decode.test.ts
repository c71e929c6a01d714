import { expect, test } from 'vitest';
import { list, named, text } from './decode.ts';

test.each([
  [
    [1, '2'],
    ['1', '2'],
  ],
  ['[1,"2"]', ['1', '2']],
  [[null, 1, null], ['1']],
  [{}, []],
  ['[1,', []],
  ['', []],
  [null, []],
  [undefined, []],
])('the list %j has the elements %j', (sent, elements) => {
  expect(list(sent, (one) => text(one))).toEqual(elements);
});

test('the only element of a list may come without the list', () => {
  expect(list({ id: 1, name: 'Lobby' }, named)).toEqual([{ id: '1', name: 'Lobby' }]);
});
