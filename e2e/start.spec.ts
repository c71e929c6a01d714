import { cp, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import type { Page } from '@playwright/test';
import { builtClient } from '../standin/web.ts';
import { expect, test, type TestSite } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { store } from './stored.ts';

/** Opens the client and waits for its first page, and for the copy that it keeps of itself. */
async function open(page: Page): Promise<void> {
  await page.goto('/');
  await expect(page.locator('#pageLoadingIndicatorOnStart')).toBeHidden();
  await page.evaluate(() => navigator.serviceWorker.ready);
}

/** Asks the server for a newer version, and whether one waits to take over. */
const isNewerWaiting = (page: Page) =>
  page.evaluate(async () => {
    const worker = await (await navigator.serviceWorker.ready).update();
    return worker.waiting !== null;
  });

const HASHED = /(-[\w-]{8})(\.(?:js|css|wasm))/g;

/** Puts another version on the server, all files under other names, and waits until the browser has fetched it. */
async function publish(page: Page, site: TestSite, folder: string): Promise<void> {
  const files = (await readdir('dist', { recursive: true, withFileTypes: true })).filter((entry) =>
    entry.isFile(),
  );
  await mkdir(join(folder, 'assets'), { recursive: true });
  for (const { parentPath, name } of files) {
    const text = await readFile(join(parentPath, name), 'latin1');
    const newer = text
      .replace(HASHED, '$1n$2')
      .replace('<title>Vantro', '<title>Newer Vantro')
      .replace(/"version":"\w+"/, '"version":"newer"');
    const path = join(folder, relative('dist', parentPath), name.replace(HASHED, '$1n$2'));
    await writeFile(path, newer, 'latin1');
  }
  site.client = builtClient(folder);
  await expect.poll(() => isNewerWaiting(page)).toBe(true);
}

const settingsOf = (page: Page) => page.evaluate(async () => (await fetch('config.json')).json());

test('the client can be installed on a phone', async ({ page }) => {
  await open(page);
  const browser = await page.context().newCDPSession(page);
  const { installabilityErrors } = await browser.send('Page.getInstallabilityErrors');
  // That tests run in private windows speaks against it; not every browser says so.
  const others = installabilityErrors.filter(({ errorId }) => errorId !== 'in-incognito');
  expect(others).toEqual([]);
});

for (const [where, goThere] of [
  ['without its server', (site: TestSite) => site.stop()],
  [
    'behind the log-in page of a public network',
    (site: TestSite) => (site.client = async (_, response) => void response.end('<h1>Hello</h1>')),
  ],
] as const) {
  test(`it starts ${where}, with the settings it saw last`, async ({ page, site }) => {
    await open(page);
    const settings = await settingsOf(page);
    goThere(site);
    const later = await page.context().newPage();
    await open(later);
    expect(await settingsOf(later)).toEqual(settings);
  });
}

test('a script host that an operator adds is allowed without a new version', async ({
  page,
  site,
}, testInfo) => {
  await open(page);
  const folder = testInfo.outputPath('settings');
  await cp('dist', folder, { recursive: true });
  const path = join(folder, 'config.json');
  const settings = JSON.parse(await readFile(path, 'utf8')) as object;
  const remoteConsole = { script: 'https://scripts.example/console.js', digest: 'sha384-x' };
  await writeFile(path, JSON.stringify({ ...settings, remoteConsole }));
  site.client = builtClient(folder);
  await expect(async () => {
    const start = await page.reload();
    expect(start!.fromServiceWorker()).toBe(true);
    expect(start!.headers()['content-security-policy']).toContain('https://scripts.example');
  }).toPass();
});

/** However long the page itself takes for what was tapped last. */
async function becomesNewer(page: Page): Promise<void> {
  await expect(async () => {
    await page.clock.runFor('00:05');
    await expect(page).toHaveTitle(/Newer Vantro$/, { timeout: 1000 });
  }).toPass();
}

test('a new version waits until nothing is typed or asked', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await open(page);
  const login = new LoginScreen(page);
  await login.user.fill('tech@exam');
  await publish(page, site, testInfo.outputPath('newer'));

  await page.clock.runFor('00:30');
  expect(await isNewerWaiting(page)).toBe(true);
  await expect(login.user).toHaveValue('tech@exam');

  await login.user.fill('');
  await login.button.click();
  await page.clock.runFor('00:30');
  expect(await isNewerWaiting(page)).toBe(true);

  await answer(page, 'Please enter a username and password');
  await becomesNewer(page);
});

test('a new version waits while a second page is open', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await open(page);
  const second = await page.context().newPage();
  await open(second);
  await publish(page, site, testInfo.outputPath('newer'));

  await page.clock.runFor('00:30');
  expect(await isNewerWaiting(page)).toBe(true);

  await second.close();
  await becomesNewer(page);
});

test('a new version waits while a work clock runs', async ({ page, site }, testInfo) => {
  const order = site.organization
    .workOrdersOf('tech@example.com')
    .find(({ arrivedAt, building, status }) => {
      return arrivedAt && building.id % 4 === 0 && status === 'Open';
    });
  const menu = page.getByRole('button', { name: 'Menu' });
  const screens = new WorkOrderScreens(page);
  await page.clock.install();
  await open(page);
  // While photos come, the browser lets no other version take over.
  await store(page, 'ddPhotoDownload', 'none');
  await new LoginScreen(page).logInFirst('tech@example.com');
  await answer(page, 'This version');
  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await screens.tap('Start Work');
  await menu.click();
  await publish(page, site, testInfo.outputPath('newer'));
  await page.clock.runFor('00:30');
  expect(await isNewerWaiting(page)).toBe(true);

  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await screens.tap('Pause Work');
  await expect(page.getByText('Paused', { exact: true })).toBeVisible();
  await menu.click();
  await becomesNewer(page);
});

test('a new version that takes over late leaves the user to the work that they have begun', async ({
  page,
  site,
}, testInfo) => {
  const [order] = site.organization.workOrdersOf('tech@example.com');
  const screens = new WorkOrderScreens(page);
  await page.clock.install();
  await open(page);
  await new LoginScreen(page).logInFirst('tech@example.com');
  await answer(page, 'This version');
  await publish(page, site, testInfo.outputPath('newer'));
  await screens.openList('My Work Orders');
  // While photos come, the browser ends the old worker only minutes after the new one was asked to take over.
  const browser = await page.context().newCDPSession(page);
  await browser.send('ServiceWorker.enable');
  await expect(async () => {
    await browser.send('ServiceWorker.skipWaiting', { scopeURL: `${site.address}/` });
    await browser.send('ServiceWorker.stopAllWorkers');
    expect(await isNewerWaiting(page)).toBe(false);
  }).toPass();
  await page.clock.runFor('00:30');

  // The server has the files of this page no more.
  await screens.row(order!).click();
  await expect(screens.summary).toContainText(order!.issueType.name);
  await expect(page).toHaveTitle(/– Vantro$/);
  await page.getByRole('button', { name: 'Menu' }).click();
  await becomesNewer(page);
  const versions = () => page.evaluate(() => caches.keys());
  await expect.poll(versions).toEqual(['settings', 'version-newer']);
});

test.describe('on a phone that clears the data', () => {
  // What was being read at that moment fails.
  test.use({ expectedErrors: /StorageFailure/ });

  test('the user hears of it, and fetches the data again', async ({ page, site }) => {
    const browser = await page.context().newCDPSession(page);
    const clear = () =>
      browser.send('Storage.clearDataForOrigin', {
        origin: site.address,
        storageTypes: 'indexeddb',
      });
    await page.goto('/');
    await new LoginScreen(page).logInFirst('tech@example.com');
    await answer(page, 'This version');
    await clear();
    await page.getByRole('button', { name: 'Settings' }).click();
    await answer(page, 'This device has cleared the data of Vantro');

    await page.goto('about:blank');
    await clear();
    await page.goto('/');
    await answer(page, 'This device has cleared the data of Vantro');
    await new LoginScreen(page).logInFirst('tech@example.com');
    await expect(page.locator('#pageMenu')).toBeVisible();
  });
});

test.describe('on a phone that keeps nothing', () => {
  test.use({ expectedErrors: /denied/ });

  test('the user hears why the client does not start, and can try again', async ({ page }) => {
    await page.addInitScript(() => {
      const isSecondTry = performance
        .getEntriesByType('navigation')
        .some((entry) => (entry as PerformanceNavigationTiming).type === 'reload');
      if (isSecondTry) return;
      IDBFactory.prototype.open = () => {
        throw new DOMException('denied', 'SecurityError');
      };
    });
    await page.goto('/');
    await answer(page, 'Vantro could not start.');
    await expect(new LoginScreen(page).button).toBeVisible();
  });
});
