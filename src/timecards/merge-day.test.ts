import { expect, test } from 'vitest';
import { mergeDay } from './merge-day.ts';

/** Hours of two types, each with its notes. */
const day = (regular: readonly number[], overtime: readonly number[] = []) => ({
  ...(regular.length > 0 && { hours_1: regular, cmt_1: regular.map(() => '') }),
  ...(overtime.length > 0 && { hours_2: overtime, cmt_2: overtime.map(() => '') }),
});

test.each([
  ['what was put in elsewhere stays', day([8]), day([]), day([0], [2]), day([8], [2])],
  ['what was changed elsewhere stays', day([7], [1]), day([8], [1]), day([8], [2]), day([7], [2])],
  ['of two changes of one entry the newer one holds', day([7]), day([8]), day([6]), day([6])],
  ['both may have filled in a line', day([7]), day([]), day([6]), day([6])],
  ['each changes one of two entries', day([5, 3]), day([4, 3]), day([4, 2]), day([5, 2])],
  ['the first of two is gone', day([3]), day([4, 3]), day([4, 2]), day([2])],
  ['the only one is gone', day([]), day([8]), day([8], [2]), day([], [2])],
  ['one that is gone was changed here', day([]), day([8]), day([7]), day([7])],
  ['a day that nobody knew is told as it is', day([]), day([]), day([0], [2]), day([0], [2])],
])('%s', (_, now, before, told, merged) => {
  const others = { fsbmt: 'addTimeCardHours', submitted: 0 };
  expect(mergeDay(now, before, { ...others, ...told })).toEqual({ ...others, ...merged });
});

test('what another phone has put back is told again, beside what that has put in', () => {
  const [told, before, there] = [day([8]), day([]), day([0], [2])];
  expect(mergeDay(told, before, there)).toEqual(day([8], [2]));
});

test('a note goes by itself', () => {
  const before = { hours_1: [8], cmt_1: ['Boiler'] };
  const now = { hours_1: [7], cmt_1: ['Boiler'] };
  const told = { hours_1: [8], cmt_1: ['Boiler, north tower'] };
  expect(mergeDay(now, before, told)).toEqual({ hours_1: [7], cmt_1: ['Boiler, north tower'] });
});
