import { expect, test } from 'vitest';
import { localText, momentIn } from './moments.ts';

const moment = new Date(2026, 7, 5, 9, 5);

test.each([
  ['date', '2026-08-05', new Date(2026, 7, 5)],
  ['time', '09:05', moment],
  ['datetime-local', '2026-08-05T09:05', moment],
])('A %s field holds local time', (type, value, read) => {
  const field = document.createElement('input');
  field.type = type;
  expect(momentIn(field)).toBeUndefined();
  field.value = localText(moment, type);
  expect(field.value).toBe(value);
  expect(momentIn(field, moment)).toEqual(read);
});
