import { nothing, render } from 'lit-html';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { dateField, momentField, textField, timeField, type TextField } from './fields.ts';

const holder = document.body.appendChild(document.createElement('div'));

function show(more: Partial<TextField>, restored = '1') {
  const entered: string[] = [];
  const draw = (value: string): void => {
    const change = (typed: string) => {
      entered.push(typed);
      draw(typed);
    };
    render(textField({ id: 'txtHours', label: 'HOURS', value, change, ...more }), holder);
  };
  render(nothing, holder);
  draw(restored);
  return { entered, field: holder.querySelector('input')! };
}

test('Whoever taps a number and types means another one; a second tap sets the cursor', async () => {
  const { field, entered } = show({ keyboard: 'decimal' });
  await userEvent.click(field);
  await userEvent.keyboard('2');
  expect(entered).toEqual(['2']);
  await userEvent.click(field);
  await userEvent.keyboard('{End}5');
  expect(field.value).toBe('25');

  field.blur();
  await userEvent.click(holder.querySelector('span')!);
  await userEvent.keyboard('3');
  expect(field.value).toBe('3');
});

test.each([
  ['1,5', '1.5'],
  [' 2 ', '2'],
  ['12,345', '12,345'],
  ['5-3', '5-3'],
])('Of a number, %s is %s once the user has left it', async (typed, left) => {
  const { field, entered } = show({ keyboard: 'decimal' });
  await userEvent.fill(field, typed);
  field.blur();
  expect([field.value, entered.at(-1)]).toEqual([left, left]);
});

test('A number is tidy at every key, should the phone die, but not in the field yet', async () => {
  const { field, entered } = show({ id: 'txtTyped', keyboard: 'decimal' });
  await userEvent.click(field);
  await userEvent.keyboard('2,5');
  expect([field.value, ...entered]).toEqual(['2,5', '2', '2,', '2.5']);
});

test('A number that the server writes with a comma is not taken for typed', async () => {
  const { field, entered } = show({ id: 'txtSaved', keyboard: 'decimal' }, '2,5');
  await userEvent.click(field);
  field.blur();
  expect([field.value, ...entered]).toEqual(['2,5']);
});

test('A text is typed on', async () => {
  const { field } = show({});
  field.focus();
  await userEvent.keyboard('{End}2');
  expect(field.value).toBe('12');
});

test('A date that can’t be read stands beside its field until another is chosen', () => {
  const entered: string[] = [];
  const change = (value: string) => entered.push(value);
  const draw = (value: string) =>
    render(dateField({ id: 'txtBought', label: 'BOUGHT', value, change }), holder);
  draw('spring 2016');
  const field = holder.querySelector('input')!;
  expect([field.value, holder.textContent]).toEqual(['', expect.stringContaining('spring 2016')]);
  field.value = '2016-08-15';
  field.dispatchEvent(new Event('change'));
  expect(entered).toEqual(['08/15/2016']);
  // A removed date is gone from the field, too.
  draw('');
  expect(field.value).toBe('');
});

test('A date is typed on a keyboard, and none counts before its year is complete', async () => {
  const entered: string[] = [];
  const draw = (value: string): void => {
    const change = (date: string) => {
      entered.push(date);
      draw(date);
    };
    render(dateField({ id: 'txtBirth', label: 'BIRTH', value, change }), holder);
  };
  draw('');
  const field = holder.querySelector('input')!;
  field.focus();
  await userEvent.keyboard('08151980');
  expect([field.value, ...entered]).toEqual(['1980-08-15', '08/15/1980']);

  field.blur();
  field.focus();
  await userEvent.keyboard('070419');
  draw(entered.at(-1)!);
  expect(field.value).toBe('0019-07-04');
  field.blur();
  expect([field.value, entered.at(-1)]).toEqual(['1980-07-04', '07/04/1980']);

  field.focus();
  await userEvent.keyboard('{Backspace}{ArrowRight}{Backspace}{ArrowRight}{Backspace}');
  field.blur();
  expect([field.value, entered.at(-1)]).toEqual(['', '']);
});

test('A date and its time are typed in one go', async () => {
  const entered: string[] = [];
  const change = (text: string) => entered.push(text);
  render(momentField({ id: 'txtSeen', label: 'SEEN', value: '', change }), holder);
  holder.querySelector('input')!.focus();
  await userEvent.keyboard('010420270930PM');
  expect(entered).toEqual(['01/04/2027 09:30 PM']);
});

test.each([
  [timeField, '01:05 PM', '13:05', '23:30', '11:30 PM'],
  [
    momentField,
    '08/15/2016 01:05 PM',
    '2016-08-15T13:05',
    '2016-08-16T00:10',
    '08/16/2016 12:10 AM',
  ],
])('A time is written as people write it', (draw, value, held, entered, told) => {
  const heard: string[] = [];
  const change = (text: string) => heard.push(text);
  render(draw({ id: 'txtArrival', label: 'ARRIVAL', value, change }), holder);
  const field = holder.querySelector('input')!;
  expect(field.value).toBe(held);
  field.value = entered;
  field.dispatchEvent(new Event('change'));
  expect(heard).toEqual([told]);
});
