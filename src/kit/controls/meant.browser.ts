import { html, render } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { isMeant } from './meant.ts';

const opened: string[] = [];
const choose = async ({ target }: Event) => {
  const { value } = target as HTMLInputElement;
  if (await isMeant()) opened.push(value);
};
const holder = document.body.appendChild(document.createElement('div'));
const NAMES = ['None', 'New', 'Pipe', 'Lamp'];

beforeEach(() => {
  opened.length = 0;
  render(nothingChosen, holder);
});

const nothingChosen = html`<select @change=${choose}>
    ${NAMES.map((name) => html`<option>${name}</option>`)}
  </select>
  <fieldset class="choices" @change=${choose}>
    ${NAMES.map((name) => html`<input type="radio" name="one" value=${name} />`)}
  </fieldset>
  <button>Next</button>`;

test.each([
  ['a list', 'select'],
  ['radio buttons', 'input'],
])('What the arrow keys pass in %s opens nothing, and what is meant does', async (_, field) => {
  const first = holder.querySelector<HTMLElement>(field)!;
  first.focus();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(opened).toEqual([]);
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(opened).toEqual(['Pipe']));
  await userEvent.keyboard('{ArrowDown}{Tab}');
  await vi.waitFor(() => expect(opened).toEqual(['Pipe', 'Lamp']));
});

test('What is tapped opens at once', async () => {
  await userEvent.click(holder.querySelector('input[value=New]')!);
  expect(opened).toEqual(['New']);
  await userEvent.selectOptions(holder.querySelector('select')!, 'Pipe');
  expect(opened).toEqual(['New', 'Pipe']);
});
