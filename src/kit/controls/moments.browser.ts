import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { duration } from './duration.ts';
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

test('Hours and minutes are one span of time, however it was entered', () => {
  const holder = document.body.appendChild(document.createElement('div'));
  const entered: (number | undefined)[] = [];
  const draw = (minutes: number | undefined): void => {
    entered.push(minutes);
    render(duration({ id: 'txtSpent', label: 'Time spent', minutes, change: draw }), holder);
  };
  draw(undefined);
  const [hours, minutes] = holder.querySelectorAll('input');
  const enter = (field: HTMLInputElement | undefined, value: string) => {
    field!.value = value;
    field!.dispatchEvent(new Event('change', { bubbles: true }));
  };
  enter(minutes, '90');
  expect([hours!.value, minutes!.value]).toEqual(['1', '30']);
  enter(hours, '');
  enter(minutes, '');
  expect(entered).toEqual([undefined, 90, 30, undefined]);
});
