/** A user whose phone is four times as slow as this machine. */
import type { BrowserContext, Page } from '@playwright/test';

/** The first log-in on this phone, which loads all data. `also` is what the user does after that. */
export async function logIn(
  context: BrowserContext,
  address: string,
  also?: (page: Page) => Promise<unknown>,
): Promise<void> {
  const page = await context.newPage();
  await page.goto(address);
  await page.getByLabel('Username').fill('tech@example.com');
  await page.getByLabel('Password').fill('demo');
  await page.getByRole('button', { name: 'Login' }).click();
  await page.getByRole('button', { name: 'Continue' }).click({ timeout: 600_000 });
  await page.getByRole('button', { name: 'OK' }).click();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await also?.(page);
  await page.close();
}

export async function openSlowly(context: BrowserContext, address: string): Promise<Page> {
  const page = await context.newPage();
  const browser = await context.newCDPSession(page);
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.goto(address, { waitUntil: 'commit' });
  return page;
}

/** From a tap to the frame that shows what it leads to. */
export function wait(page: Page, tapped: string, shown: string): Promise<number> {
  return page.evaluate(
    async ([from, to]) => {
      const started = performance.now();
      document.querySelector<HTMLElement>(from!)!.click();
      while (!document.querySelector(to!)?.checkVisibility())
        await new Promise(requestAnimationFrame);
      // By then that frame is painted.
      await new Promise((painted) => setTimeout(painted));
      return performance.now() - started;
    },
    [tapped, shown],
  );
}
