import { expect, test } from 'vitest';
import { formatDate } from '../../core/text/dates.ts';
import { parseDate } from './date-field.ts';

test.each([
  ['08/15/2016', '08/15/2016'],
  ['8/5/2016', '08/05/2016'],
  ['2016-08-15 13:05:00', '08/15/2016'],
  ['02/30/2016', undefined],
  ['spring 2016', undefined],
])('%s is read as %s', (text, date) => {
  const parsed = parseDate(text);
  expect(parsed && formatDate(parsed)).toBe(date);
});
