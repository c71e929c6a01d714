import { expect } from '@playwright/test';
import type { Page } from '@playwright/test';
import { runUntil } from '../clock.ts';

/** Reads what a dialog says and presses one of its buttons. */
export async function answer(page: Page, text: string | RegExp, button = 'OK'): Promise<void> {
  const dialog = page.getByRole('alertdialog');
  await expect(dialog).toContainText(text);
  const asked = await dialog.elementHandle();
  await dialog.getByRole('button', { name: button }).click();
  // The client reacts when it removes the dialog, some milliseconds after it was closed, and no user would tap
  // before that. The answer may also reload the page: then there is nothing left to look at.
  const isThere = () => asked!.evaluate((one) => one.isConnected).catch(() => false);
  await expect.poll(isThere, { intervals: [10] }).toBe(false);
}

/** Moves the phone's installed clock on until a dialog appears. */
export function untilDialog(page: Page): Promise<void> {
  return runUntil(page, () => expect(page.getByRole('alertdialog')).toBeVisible({ timeout: 1000 }));
}
