import { setTimeout } from 'node:timers/promises';
import { expect, type Page } from '@playwright/test';

/**
 * Moves the phone's installed clock on until the check passes. It goes in small steps, since replies arrive
 * in real time and must not look like timeouts.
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
