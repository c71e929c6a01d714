import { expect, test } from 'vitest';
import {
  dateToQor,
  formatDate,
  formatDt,
  formatDtOnly,
  formatTime,
  getDisplayDate,
  parseDate,
  parseDt,
  parseQorDate,
  parseQorDateOnly,
  sayDay,
  sayDayAndTime,
} from './dates.ts';

test.each([
  ['2016-08-15 13:05:00.0', new Date(2016, 7, 15, 13, 5)],
  ['2016-08-15 13:05:42', new Date(2016, 7, 15, 13, 5, 42)],
  ['2016-08-15 9:07', new Date(2016, 7, 15, 9, 7)],
  ['2016-08-15', new Date(2016, 7, 15)],
  ['2016-02-30 10:00:00', undefined],
  ['0001-01-01 00:00:00', undefined],
  ['15.08.2016', undefined],
  ['null', undefined],
  ['', undefined],
])('reads %j', (text, date) => {
  expect(parseQorDate(text)).toEqual(date);
});

test('the day alone leaves the time out', () => {
  expect(parseQorDateOnly('2016-08-15 13:05:00.0')).toEqual(new Date(2016, 7, 15));
});

test('the server gets no seconds', () => {
  expect(dateToQor(new Date(2016, 7, 5, 9, 7, 42))).toBe('2016-08-05 09:07:00.0');
});

test.each([
  [0, 5, '12:05 AM'],
  [9, 7, '09:07 AM'],
  [12, 0, '12:00 PM'],
  [13, 5, '01:05 PM'],
])('%i:%i is %s', (hours, minutes, text) => {
  expect(formatTime(new Date(2016, 7, 15, hours, minutes))).toBe(text);
});

test('people read dates in their form, and nothing where there is none', () => {
  const text = '2016-08-05 13:05:00.0';
  expect([formatDt(text), formatDtOnly(text)]).toEqual(['08/05/2016 01:05 PM', '08/05/2016']);
  expect([formatDt(''), formatDtOnly('never')]).toEqual(['', '']);
});

test.each([
  [-1, '03/31/2026'],
  [0, 'TODAY'],
  [1, 'YESTERDAY'],
  [2, '2 DAYS AGO'],
  [6, '6 DAYS AGO'],
  [7, '1 WEEK AGO'],
  [13, '1 WEEK AGO'],
  [14, '2 WEEKS AGO'],
  [20, '2 WEEKS AGO'],
  [21, '03/09/2026'],
])('%i days ago is %s, whatever the clocks do between', (days, words) => {
  // In many countries the clocks change on one of these days.
  const now = new Date(2026, 2, 30, 0, 10);
  expect(getDisplayDate(now, new Date(2026, 2, 30 - days))).toBe(words);
});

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

test.each([
  ['08/15/2016 01:05 PM', '01:05 PM'],
  ['8/15/2016 12:30 am', '12:30 AM'],
  ['2016-08-15 13:05:00.0', '01:05 PM'],
  ['08/15/2016', undefined],
  ['08/15/2016 25:00', undefined],
  ['about 01:05 PM', undefined],
])('The moment %s is at %s', (text, time) => {
  const parsed = parseDt(text);
  expect(parsed && formatTime(parsed)).toBe(time);
});

test.each([
  ['2016-08-15 13:05:42', '08/15/2016', '08/15/2016 01:05 PM'],
  ['8/5/2016', '08/05/2016', '8/5/2016'],
  ['next spring', 'next spring', 'next spring'],
  ['', '', ''],
])('%j is shown as every date, or as it came', (text, day, both) => {
  expect([sayDay(text), sayDayAndTime(text)]).toEqual([day, both]);
});
