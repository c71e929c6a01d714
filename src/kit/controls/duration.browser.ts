import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { duration } from './duration.ts';

/** Answers its two fields and what was entered there. */
function show(minutes: number | undefined, step?: number) {
  const holder = document.body.appendChild(document.createElement('div'));
  const entered: (number | undefined)[] = [];
  const id = `txtSpent${Math.random()}`;
  const draw = (now: number | undefined): void => {
    const change = (typed: number | undefined) => {
      entered.push(typed);
      draw(typed);
    };
    render(
      duration({ id, label: 'Time spent', minutes: now, change, ...(step && { step }) }),
      holder,
    );
  };
  draw(minutes);
  const [hours, rest] = holder.querySelectorAll<HTMLInputElement>('input, select');
  return { hours: hours!, rest: rest!, entered };
}

test('Hours and minutes are one span of time, however it was entered', async () => {
  const { hours, rest, entered } = show(undefined);
  await userEvent.fill(rest, '90');
  expect(rest.value).toBe('90');
  rest.blur();
  expect([hours.value, rest.value]).toEqual(['1', '30']);
  await userEvent.clear(hours);
  await userEvent.clear(rest);
  expect(entered).toEqual([90, 30, undefined]);
});

test('Every key counts, and the field is left alone meanwhile', async () => {
  const { rest, entered } = show(8 * 60);
  await userEvent.type(rest, '05');
  expect(entered).toEqual([480, 485]);
  expect(rest.value).toBe('05');
});

test('Comma and point both part decimals, and what is no number stays until it is mended', async () => {
  const { hours, rest, entered } = show(8 * 60);
  await userEvent.fill(hours, '1,5');
  hours.blur();
  expect([hours.value, rest.value]).toEqual(['1', '30']);
  await userEvent.fill(hours, '7-');
  hours.blur();
  expect([hours.value, rest.value, hours.ariaInvalid]).toEqual(['7-', '30', 'true']);
  await userEvent.fill(hours, '.5');
  expect(hours.ariaInvalid).toBeNull();
  expect(entered).toEqual([90, NaN, 30]);
});

test('Hours with a fraction are the whole time, those without keep the minutes', async () => {
  const { hours, rest, entered } = show(8 * 60 + 30);
  await userEvent.fill(hours, '7');
  expect([hours.value, rest.value]).toEqual(['7', '30']);
  await userEvent.fill(hours, '7.5');
  expect([hours.value, rest.value]).toEqual(['7.5', '']);
  hours.blur();
  expect([hours.value, rest.value]).toEqual(['7', '30']);
  expect(entered).toEqual([450, 450]);
});

test('Minutes keep to their step; a time from elsewhere is shown as it is until it is changed', async () => {
  const { hours, rest, entered } = show(67, 15);
  expect([hours.value, rest.value]).toEqual(['1', '7']);
  await userEvent.selectOptions(rest, '45');
  await userEvent.fill(hours, '2.6');
  expect(entered).toEqual([105, 150]);
  hours.blur();
  expect([hours.value, rest.value]).toEqual(['2', '30']);
});
