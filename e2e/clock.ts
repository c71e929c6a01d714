import { setTimeout } from 'node:timers/promises';
import { expect, type Page } from '@playwright/test';

/**
 * The phone's own clock, which has to be installed, runs on until that is so: in small steps, since what is
 * on its way arrives by another clock, and must not seem late.
 */
export async function runUntil(page: Page, isSo: () => Promise<unknown>): Promise<void> {
  await expect(async () => {
    for (let step = 0; step < 15; step += 1) {
      await page.clock.runFor('00:02');
      await setTimeout(100);
    }
    await isSo();
  }).toPass();
}
