import { expect, test } from 'vitest';
import { flag, list, listOfTexts, named, text } from './decode.ts';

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

test.each([
  ['without the list', { id: 1, name: 'Lobby' }],
  ['as JSON text', '{"id":1,"name":"Lobby"}'],
  ['as JSON text within the list', ['{"id":1,"name":"Lobby"}']],
])('the only element of a list may come %s', (_, sent) => {
  expect(list(sent, named)).toEqual([{ id: '1', name: 'Lobby' }]);
});

test.each([
  [
    [7, '8'],
    ['7', '8'],
  ],
  ['["7"]', ['7']],
  [7, ['7']],
  ['7', ['7']],
  ['', []],
  [{}, []],
  [undefined, []],
])('%j lists the texts %j', (sent, expected) => {
  expect(listOfTexts(sent)).toEqual(expected);
});

test.each([undefined, null, ''])('the flag %j says nothing', (sent) => {
  expect([flag(sent), flag(sent, true)]).toEqual([false, true]);
});

test.each([
  [true, true],
  ['true', true],
  ['1', true],
  [false, false],
  ['false', false],
  [0, false],
])('the flag %j means %j, whatever is the default', (sent, meant) => {
  expect([flag(sent), flag(sent, true)]).toEqual([meant, meant]);
});
