import { expect, test } from 'vitest';
import { isPast, sayDeadline, sayMoment } from './deadlines.ts';

const now = new Date(2024, 4, 10, 12).getTime();

test.each([
  ['2024-05-10 12:00:30', 'in 1 min'],
  ['2024-05-10 12:59:00', 'in 59 min'],
  ['2024-05-12 11:59:00', 'in 47 h'],
  ['2024-05-13 12:00:00', 'in 3 days'],
  ['2024-05-10 11:59:30', 'overdue 1 min'],
  ['2024-05-10 07:00:00', 'overdue 5 h'],
  ['2024-05-01 07:00:00', 'overdue 9 days'],
  // A date without a time ends with its day.
  ['2024-05-10', 'in 12 h'],
  ['2024-05-09', 'overdue 12 h'],
  ['soon', ''],
])('at noon, what is due %s is so %s', (dueDate, words) => {
  expect(sayDeadline(dueDate, now)).toBe(words);
  expect(isPast(dueDate, now)).toBe(words.startsWith('overdue'));
});

test('the day is named where it is another one', () => {
  expect(sayMoment('2024-05-10 13:05:00.0', now)).toBe('01:05 PM');
  expect(sayMoment('2024-05-11 13:05:00.0', now)).toBe('05/11/2024 01:05 PM');
});
