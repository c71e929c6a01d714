import { expect, test } from 'vitest';
import { isDate, isNumber, isTime, validateEmail, validateHours } from './validators.ts';

test.each([
  {
    accepts: isTime,
    good: ['01:05 PM', '01:05 pm', '12:59 AM'],
    bad: ['1:05 PM', '13:05 PM', '00:05 AM', '01:60 PM', '01:05PM', ''],
  },
  {
    accepts: isDate,
    good: ['02/29/2016', '12/31/3000'],
    bad: ['02/30/2016', '02/29/2015', '01/01/0999', '01/01/3001', '1/1/2016', '2016/01/01', ''],
  },
  {
    accepts: isNumber,
    good: ['0', '-1.50', ' 7 ', '.5', '1e3'],
    bad: ['', ' ', '70-72', '71,5', '12abc', '0x10', 'Infinity'],
  },
  {
    accepts: validateHours,
    good: ['', '-1', '1.5', '123456'],
    bad: ['1234567', '1,5', '1.2.3', '5-3', '-', 'one'],
  },
  {
    accepts: validateEmail,
    good: [
      'ann@example.com',
      'ann.lee@mail.example.com',
      '"ann lee"@example.com',
      'ann@[10.0.0.1]',
    ],
    bad: [
      '',
      'ann',
      'ann@example',
      'ann@example.c',
      'ann.@example.com',
      'ann lee@example.com',
      'ann@@example.com',
    ],
  },
])('$accepts.name', ({ accepts, good, bad }) => {
  expect(good.filter((text) => !accepts(text))).toEqual([]);
  expect(bad.filter((text) => accepts(text))).toEqual([]);
});
