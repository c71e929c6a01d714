import { cp, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { builtClient } from '../standin/web.ts';
import { expect, test, type TestSite } from './journey.ts';

/** Opens the client and waits for its first page, and for the copy that it keeps of itself. */
async function open(page: Page): Promise<void> {
  await page.goto('/');
  await expect(page.locator('#pageLoadingIndicatorOnStart')).toBeHidden();
  await page.evaluate(() => navigator.serviceWorker.ready);
}

/** Puts another version on the server and waits until the browser has fetched it. */
async function publish(page: Page, site: TestSite, folder: string): Promise<void> {
  await cp('dist', folder, { recursive: true });
  for (const [file, from, to] of [
    ['index.html', '<title>Vantro', '<title>Newer Vantro'],
    ['sw.js', /"version":"\w+"/, '"version":"newer"'],
  ] as const) {
    const path = join(folder, file);
    await writeFile(path, (await readFile(path, 'utf8')).replace(from, to));
  }
  site.client = builtClient(folder);
  const isWaiting = () =>
    page.evaluate(async () => {
      const worker = await (await navigator.serviceWorker.ready).update();
      return worker.waiting !== null;
    });
  await expect.poll(isWaiting).toBe(true);
}

const settingsOf = (page: Page) => page.evaluate(async () => (await fetch('config.json')).json());

test('the client can be installed on a phone', async ({ page }) => {
  await open(page);
  const browser = await page.context().newCDPSession(page);
  const { installabilityErrors } = await browser.send('Page.getInstallabilityErrors');
  // Only that tests run in private windows speaks against it.
  expect(installabilityErrors.map(({ errorId }) => errorId)).toEqual(['in-incognito']);
});

test('it starts without its server, with the settings it saw last', async ({ page, site }) => {
  await open(page);
  const settings = await settingsOf(page);
  site.stop();
  const later = await page.context().newPage();
  await open(later);
  expect(await settingsOf(later)).toEqual(settings);
});

test('a new version waits until nothing is being typed', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await open(page);
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  const field = page.locator('textarea').last();
  await field.fill('Leak behind the boi');
  await publish(page, site, testInfo.outputPath('newer'));

  await page.clock.runFor('05:00');
  await expect(field).toHaveValue('Leak behind the boi');

  await field.fill('');
  await page.clock.runFor('00:30');
  await expect(page).toHaveTitle('Newer Vantro');
});

test('a new version waits while a second page is open', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await open(page);
  const second = await page.context().newPage();
  await open(second);
  await publish(page, site, testInfo.outputPath('newer'));

  await page.clock.runFor('05:00');
  await expect(page).toHaveTitle('Vantro');

  await second.close();
  await page.clock.runFor('00:30');
  await expect(page).toHaveTitle('Newer Vantro');
});
