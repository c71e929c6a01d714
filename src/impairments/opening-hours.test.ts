import { expect, test } from 'vitest';
import { isInHours } from './opening-hours.ts';

const at = (time: string) => new Date(`2016-08-${time}`).getTime();

test.each([
  ['08:00', '18:00', '05T09:00', '05T17:00', true],
  ['08:00', '18:00', '05T07:30', '05T17:00', false],
  ['8:00 AM', '6:00 PM', '05T09:00', '05T19:00', false],
  ['08:00', '18:00', '05T09:00', '06T09:00', false],
  // A working day that ends after midnight.
  ['22:00:00', '06:00:00', '05T23:00', '06T05:00', true],
  ['22:00', '06:00', '05T01:00', '05T02:00', false],
  ['from 8', 'to 6', '05T01:00', '05T02:00', true],
])('A building open from %s to %s, an impairment from %s to %s: %s', (...one) => {
  const [startTime, endTime, start, end, isOpen] = one;
  const hours = { buildingHoursEnabled: true, startTime, endTime };
  expect(isInHours(hours, at(start), at(end))).toBe(isOpen);
  expect(isInHours({ ...hours, buildingHoursEnabled: false }, at(start), at(end))).toBe(true);
});
