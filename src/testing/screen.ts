/** For tests in the browser: what stands on the screen, and what a user does there. */
import { expect, vi } from 'vitest';

/** What is there now. */
export const find = <Element extends HTMLElement = HTMLInputElement>(id: string) =>
  document.getElementById(id) as Element | null;

/** The same, as soon as it is there. */
export const field = <Element extends HTMLElement = HTMLInputElement>(id: string) =>
  vi.waitFor(() => {
    const found = find<Element>(id);
    expect(found, id).not.toBeNull();
    return found!;
  });

/** Resolves once the element is there and has this text. */
export const shows = (id: string, text = '') =>
  vi.waitFor(() => expect(find(id)?.innerText).toContain(text));

/** Enters a value; in a group of fields, such as hours and minutes, into the first one. */
export function enter(id: string, value: string): void {
  const group = find(id)!;
  const one = group.matches('fieldset') ? group.querySelector('input')! : group;
  one.value = value;
  for (const type of ['input', 'change']) one.dispatchEvent(new Event(type, { bubbles: true }));
}

/** The same, as soon as the field is there. */
export async function type(id: string, text: string): Promise<void> {
  await field(id);
  enter(id, text);
}

/** Chooses the row with this text, as soon as the list has it. */
export async function choose(id: string, text: string): Promise<void> {
  const list = await vi.waitFor(() => {
    const found = find<HTMLSelectElement>(id);
    const index = [...(found?.options ?? [])].findIndex((row) => row.text.trim() === text);
    expect(index, `${text} in ${id}`).not.toBe(-1);
    found!.selectedIndex = index;
    return found!;
  });
  list.dispatchEvent(new Event('change'));
}

/** Presses a button, and resolves once its work is done. */
export async function press(id: string): Promise<void> {
  (await field(id)).click();
  await vi.waitFor(() => expect(find(id)?.hasAttribute('aria-busy') ?? false).toBe(false));
}
