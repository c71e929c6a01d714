import { expect } from '@playwright/test';
import type { Page } from '@playwright/test';

/** Reads what a dialog says and presses one of its buttons. */
export async function answer(page: Page, text: string | RegExp, button = 'OK'): Promise<void> {
  const dialog = page.getByRole('alertdialog');
  await expect(dialog).toContainText(text);
  await dialog.getByRole('button', { name: button }).click();
}
