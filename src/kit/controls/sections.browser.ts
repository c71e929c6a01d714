import { beforeEach, expect, test, vi } from 'vitest';
import { createAccordian, setLi } from './sections.ts';

let list: HTMLElement;
let first: HTMLDetailsElement;

beforeEach(() => {
  list = document.createElement('div');
  list.innerHTML = `
    <details><summary><h2>Details</h2></summary><div></div></details>
    <details open><summary><h2>History</h2></summary><div></div></details>`;
  document.body.replaceChildren(list);
  first = list.querySelector('details')!;
});

const press = (section: HTMLDetailsElement) => section.querySelector('h2')!.click();

test('A section opens only once the question before it is answered with yes', async () => {
  let answer = Promise.withResolvers<boolean>();
  const before = vi.fn(() => answer.promise);
  createAccordian(list, { before });

  press(first);
  press(first);
  expect(before).toHaveBeenCalledExactlyOnceWith(first);
  answer.resolve(false);
  await vi.waitFor(() => expect(first.querySelector('[aria-busy]')).toBeNull());
  expect(first.open).toBe(false);

  answer = Promise.withResolvers();
  press(first);
  answer.resolve(true);
  await vi.waitFor(() => expect(first.open).toBe(true));
});

test('The body is told of every change, the program’s too', async () => {
  const states: boolean[] = [];
  createAccordian(list, { toggled: () => states.push(false) });
  createAccordian(list, { toggled: (section) => states.push(section.open) });
  await vi.waitFor(() => expect(states).toEqual([true]));
  press(first);
  await vi.waitFor(() => expect(states).toEqual([true, true]));
  setLi(first, false);
  await vi.waitFor(() => expect(states).toEqual([true, true, false]));
});
