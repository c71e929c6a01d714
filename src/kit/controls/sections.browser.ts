import { beforeEach, expect, test, vi } from 'vitest';
import { StorageFailure } from '../../device/services.ts';
import { startClient } from '../../testing/client.ts';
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

test('Where the answer can’t be carried out, the section stays as it is and the user is told why', async () => {
  const { said } = await startClient();
  createAccordian(list, { before: () => Promise.reject(new StorageFailure('full', 'no room')) });
  press(first);
  await vi.waitFor(() => expect(said.join()).toContain('no room left'));
  expect(first.open).toBe(false);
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
