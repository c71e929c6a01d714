import { expect, test } from 'vitest';
import { decodeRow } from '../pm-task.ts';
import { sortTasks } from './sorting.ts';

const rows = [
  ['none', '', ''],
  ['later', '2016-08-15 13:40:00', '2016-08-02'],
  ['sooner', '2016-08-15 13:05:00', '2016-08-09'],
].map(([taskName, dueDate, startDate]) => decodeRow({ taskName, dueDate, startDate }));

test.each([
  ['dueDate', false, ['sooner', 'later', 'none']],
  ['dueDate', true, ['later', 'sooner', 'none']],
  ['startDate', false, ['later', 'sooner', 'none']],
] as const)('By %s, turned round %s', (sortingPmType, isDesc, expected) => {
  const sorted = sortTasks(rows, { sortingPmType, isDesc });
  expect(sorted.map(({ taskName }) => taskName)).toEqual(expected);
});
