import { expect, test } from 'vitest';
import { addable, faultIn, linesOf, toDay, type Typed } from './day.ts';
import { decodeTimeCard } from './time-card.ts';

const type = (id: string, name: string, more = {}) => ({
  id,
  name,
  code: name.slice(0, 3),
  isActive: true,
  requireComment: false,
  ...more,
});
const types = {
  defaultTimeTypes: [
    type('1', 'Regular'),
    type('2', 'Overtime', { requireComment: true }),
    type('3', 'Travel', { isActive: false }),
  ],
  otherTimeTypes: [
    type('7', 'Vacation'),
    type('8', 'Training', { requireComment: true }),
    type('9', 'Snow Day', { isActive: false }),
  ],
};

/** As the server sends it. */
const reported = (...list: object[]) =>
  decodeTimeCard({ listTimeCards: [{ date: '2024-03-04', list }] })![0];

const read = (lines: ReturnType<typeof linesOf>) =>
  lines.map(({ type: { name }, minutes, isUnsaved }) => [name, minutes, isUnsaved]);

test.each<[string, object[] | undefined, Typed, unknown[]]>([
  [
    'an empty day offers what is in use',
    undefined,
    {},
    [
      ['Regular', 0],
      ['Overtime', 0],
    ],
  ],
  [
    'what was reported is shown, in use or not, known or not, after the usual types',
    [
      { id: 44, name: 'Parade', hours: '1.5' },
      { id: '7', name: 'Holiday', hours: 2 },
      { id: 3, hours: 0.02 },
    ],
    {},
    [
      ['Regular', 0],
      ['Overtime', 0],
      ['Travel', 1],
      ['Parade', 90],
      ['Vacation', 120],
    ],
  ],
  [
    'each entry of one type has a line of its own',
    [
      { id: 1, hours: 3 },
      { id: '1', name: 'Regular, second shift', hours: 4 },
      { id: 7, hours: 1 },
      { id: 7, hours: 2 },
    ],
    { '1_2': { minutes: 270, note: '' } },
    [
      ['Regular', 180],
      ['Overtime', 0],
      ['Regular, second shift', 270, true],
      ['Vacation', 60],
      ['Vacation', 120],
    ],
  ],
  [
    'what was typed lies over it, and other time was added',
    [{ id: 1, hours: 8, note: 'Boiler ' }],
    { 1: { minutes: 450, note: 'Boiler' }, 7: { minutes: 0, note: '' } },
    [
      ['Regular', 450, true],
      ['Overtime', 0],
      ['Vacation', 0, true],
    ],
  ],
  [
    'what was typed back to what it was is no change',
    [{ id: 1, hours: 8, note: 'Boiler ' }],
    { 1: { minutes: 480, note: 'Boiler' }, 2: { minutes: 0, note: '' } },
    [
      ['Regular', 480],
      ['Overtime', 0],
    ],
  ],
])('%s', (_case, list, typed, expected) => {
  const lines = linesOf(list && reported(...list), types, typed);
  expect(read(lines)).toEqual(expected.map((line) => [...(line as unknown[]), false].slice(0, 3)));
});

test.each<[string, Typed, string | undefined]>([
  ['Exactly a day', { 1: { minutes: 1439, note: '' }, 3: { minutes: 1, note: '' } }, undefined],
  [
    'A minute more than a day',
    { 1: { minutes: 1441, note: '' } },
    'You can not report more than 24 hours per day',
  ],
  ['No time needs no comment', { 2: { minutes: 0, note: '' } }, undefined],
  [
    'Time without its comment',
    { 2: { minutes: 1, note: ' ' } },
    'Comment for Overtime is required',
  ],
  [
    'Other time without its comment',
    { 8: { minutes: 60, note: '' } },
    'Comment for Training is required',
  ],
])('%s', (_case, typed, fault) => {
  expect(faultIn(linesOf(undefined, types, typed))?.text).toBe(fault);
});

test('Other time is offered until the day has it', () => {
  const names = (typed: Typed) =>
    addable(linesOf(undefined, types, typed), types).map(({ name }) => name);
  expect(names({})).toEqual(['Vacation', 'Training']);
  expect(names({ 8: { minutes: 0, note: '' } })).toEqual(['Vacation']);
});

test('A saved day has every line, and nothing left of what the approver said', () => {
  const entry = { id: 1, code: 'R', name: 'Regular', hours: 8, status: 'rejected', costCentre: 9 };
  const lines = linesOf(reported({ ...entry, is_submitted: 'true', reason: 'Why?' }), types, {
    2: { minutes: 20, note: ' Leak ' },
  });
  const isOpen = { is_submitted: false, status: '', reason: '' };
  expect(toDay('2024-03-04', lines)).toEqual({
    date: '2024-03-04',
    list: [
      { ...entry, id: '1', note: '', ...isOpen },
      { id: '2', code: 'Ove', name: 'Overtime', hours: 0.33, note: 'Leak', ...isOpen },
    ],
  });
});
