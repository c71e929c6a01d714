/** For tests of whole pages: each waits until the field is there. */
import { expect, vi } from 'vitest';

export const field = <Field extends HTMLElement = HTMLInputElement>(id: string) =>
  vi.waitFor(() => {
    const found = document.getElementById(id);
    expect(found, id).not.toBeNull();
    return found as Field;
  });

export async function type(id: string, text: string): Promise<void> {
  const found = await field(id);
  found.value = text;
  found.dispatchEvent(new Event('input'));
}

/** Chooses the row with this text. */
export async function choose(id: string, text: string): Promise<void> {
  const list = await field<HTMLSelectElement>(id);
  list.selectedIndex = [...list.options].findIndex((row) => row.text.trim() === text);
  list.dispatchEvent(new Event('change'));
}

export async function press(id: string): Promise<void> {
  (await field(id)).click();
}
