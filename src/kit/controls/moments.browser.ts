import { expect, test } from 'vitest';
import { getMoment, setMoment } from './moments.ts';

const moment = new Date(2026, 7, 5, 9, 5);

test.each([
  ['date', '2026-08-05', new Date(2026, 7, 5)],
  ['time', '09:05', moment],
  ['datetime-local', '2026-08-05T09:05', moment],
])('A %s field holds local time', (type, value, read) => {
  const field = document.createElement('input');
  field.type = type;
  expect(getMoment(field)).toBeUndefined();
  setMoment(field, moment);
  expect(field.value).toBe(value);
  expect(getMoment(field, moment)).toEqual(read);
});
