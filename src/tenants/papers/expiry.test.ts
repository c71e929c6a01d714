import { expect, test } from 'vitest';
import { formatDate } from '../../core/text/dates.ts';
import { decodeCertificate } from '../tenant.ts';
import { endOf, formatMoney, getExpireDate } from './expiry.ts';

/** In the evening of the last day of summer time, or of winter time. */
const EVENINGS = ['2016-03-12T23:30', '2016-11-05T23:30'].map((text) => new Date(text));

test.each([
  [0, 'TODAY', false],
  [1, '+1 DAYS', false],
  [30, '+30 DAYS', false],
  [31, '+1 MONTHS', false],
  [62, '+2 MONTHS', false],
  [364, '+11 MONTHS', false],
  [365, '+1 YEAR', false],
  [800, '+2 YEAR', false],
  [-1, '-1 DAYS', true],
  [-45, '-1 MONTHS', true],
])('what ends in %i days says %s', (days, label, isPast) => {
  for (const now of EVENINGS) {
    const end = new Date(now);
    end.setDate(end.getDate() + days);
    expect(getExpireDate(formatDate(end), now.getTime())).toEqual({ label, isPast });
  }
});

test.each(['', '02/30/2016', 'soon'])('%j is no day', (day) => {
  expect(getExpireDate(day, 0)).toBeUndefined();
});

test('a certificate ends with the last of its coverages', () => {
  const ending = (...days: (string | undefined)[]) =>
    endOf(decodeCertificate({ coverages: days.map((expires) => ({ expires })) }));
  expect(ending('12/31/2015', undefined, '06/30/2016', 'never', '01/31/2016')).toBe('06/30/2016');
  expect(ending(undefined)).toBe('');
});

test.each([
  ['0', '0'],
  ['999.5', '999.5'],
  ['1000', '1K'],
  ['1050', '1K'],
  ['1250', '1.2K'],
  ['999999', '999.9K'],
  ['1000000', '1M'],
  ['1099999', '1M'],
  ['12350000', '12.3M'],
  ['on request', 'on request'],
  ['', ''],
])('$%s is written as $%s', (amount, short) => {
  expect(formatMoney(amount)).toBe(short);
});
