import { expect } from '@playwright/test';
import type { Page } from '@playwright/test';
import { runUntil } from '../clock.ts';

/** Reads what a dialog says and presses one of its buttons. */
export async function answer(page: Page, text: string | RegExp, button = 'OK'): Promise<void> {
  const dialog = page.getByRole('alertdialog');
  await expect(dialog).toContainText(text);
  const asked = await dialog.elementHandle();
  await dialog.getByRole('button', { name: button }).click();
  // The client hears of it some milliseconds later, and no thumb is as quick as a journey. The answer
  // may start the page anew, too, which takes the dialog along.
  await expect.poll(() => asked!.isHidden(), { intervals: [10] }).toBe(true);
}

/** The phone's own clock, which has to be installed, runs on until the user is told something. */
export function untilTold(page: Page): Promise<void> {
  return runUntil(page, () => expect(page.getByRole('alertdialog')).toBeVisible({ timeout: 1000 }));
}
