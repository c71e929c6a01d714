/** A phone that has the client, and a server that gets another version of it. */
import {
  appendFile,
  cp,
  mkdir,
  readdir,
  readFile,
  rm,
  truncate,
  writeFile,
} from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { Page } from '@playwright/test';
import { writeWorker } from '../scripts/service-worker.ts';
import { builtClient, type Client } from '../standin/web.ts';
import { expect, openClient, test, type TestSite } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { store } from './stored.ts';

/** Asks the server for a newer version, and whether one waits to take over. */
const isNewerWaiting = (page: Page) =>
  page.evaluate(async () => {
    const worker = await (await navigator.serviceWorker.ready).update();
    return worker.waiting !== null;
  });

const HASHED = /(-[\w-]{8})(\.(?:js|css|wasm))/g;

/** Writes another version, all files under other names. `change` may change what is in them. */
async function buildNewer(folder: string, change = (text: string) => text): Promise<void> {
  const files = (await readdir('dist', { recursive: true, withFileTypes: true })).filter((entry) =>
    entry.isFile(),
  );
  for (const { parentPath, name } of files) {
    const text = await readFile(join(parentPath, name), 'latin1');
    const renamed = text.replace(HASHED, '$1n$2').replace('<title>Vantro', '<title>Newer Vantro');
    const path = join(folder, relative('dist', parentPath), name.replace(HASHED, '$1n$2'));
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, change(renamed), 'latin1');
  }
  const worker = await readFile('dist/sw.js', 'utf8');
  await writeWorker(folder, change(worker.slice(worker.indexOf('\n') + 1)));
}

/** Puts another version on the server, and waits until the browser has fetched it. */
async function publish(page: Page, site: TestSite, folder: string): Promise<void> {
  await buildNewer(folder);
  site.client = builtClient(folder);
  await expect.poll(() => isNewerWaiting(page)).toBe(true);
}

/**
 * However long the page itself takes for what was tapped last. Once it rests, a version that comes takes
 * over at once: nobody sees it wait.
 */
async function becomesNewer(page: Page): Promise<void> {
  await expect(async () => {
    await isNewerWaiting(page);
    await page.clock.runFor('00:05');
    await expect(page).toHaveTitle(/Newer Vantro$/, { timeout: 1000 });
  }).toPass();
}

test('a new version waits until nothing is typed or asked', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await openClient(page);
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

test('a new version waits while a second page is in use', async ({ page, site }, testInfo) => {
  await page.clock.install();
  await openClient(page);
  const second = await page.context().newPage();
  await openClient(second);
  const { user } = new LoginScreen(second);
  await user.fill('tech@exam');
  await publish(page, site, testInfo.outputPath('newer'));
  const asked = second.evaluate(
    () =>
      new Promise<void>((resolve) => {
        navigator.serviceWorker.addEventListener('message', () => resolve(), { once: true });
      }),
  );
  await page.clock.runFor('00:30');
  await asked;
  expect(await isNewerWaiting(page)).toBe(true);

  await user.fill('');
  await becomesNewer(page);
  await becomesNewer(second);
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
  await openClient(page);
  // While photos come, the browser lets no other version take over.
  await store(page, 'ddPhotoDownload', 'none');
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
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

test('a phone whose browser is too old for a new version keeps the one that it has', async ({
  page,
  site,
}, testInfo) => {
  await openClient(page);
  const folder = testInfo.outputPath('newer');
  await buildNewer(folder, (text) => text.replaceAll('Map.groupBy', 'Map.notYetThere'));
  site.client = builtClient(folder);
  const update = page.evaluate(async () => (await navigator.serviceWorker.ready).update());
  await expect(update).rejects.toThrow('evaluation failed');
  await openClient(page);
  await expect(page).toHaveTitle(/– Vantro$/);
});

test('a new version that takes over late leaves the user to the work that they have begun', async ({
  page,
  site,
}, testInfo) => {
  const [order] = site.organization.workOrdersOf('tech@example.com');
  const screens = new WorkOrderScreens(page);
  await page.clock.install();
  await openClient(page);
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
  await screens.openList('My Work Orders');
  await publish(page, site, testInfo.outputPath('newer'));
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
  await expect.poll(versions).toEqual(['settings', expect.stringMatching(/^\/ version-/)]);
});

test('clients in two folders of a host leave each other’s files alone', async ({
  page,
  context,
  site,
}, testInfo) => {
  const folder = testInfo.outputPath('newer');
  await buildNewer(folder);
  const { client } = site;
  const trial = builtClient(folder);
  site.client = async (request, response) => {
    if (!request.url!.startsWith('/trial/')) return client(request, response);
    request.url = request.url!.replace('/trial', '');
    return trial(request, response);
  };
  const second = await context.newPage();
  for (const start of ['first', 'next', 'without a server']) {
    if (start === 'without a server') site.stop();
    await openClient(page);
    await openClient(second, '/trial/');
    // What each start clears away is gone by now.
    await expect.poll(() => page.evaluate(() => caches.keys())).toHaveLength(3);
  }
  await expect(second).toHaveTitle(/Newer Vantro$/);
});

test('a new version whose files are cleared away while they come is fetched again', async ({
  page,
  site,
}, testInfo) => {
  await page.clock.install();
  await openClient(page);
  const folder = testInfo.outputPath('newer');
  await buildNewer(folder);
  const client = builtClient(folder);
  let isCleared = false;
  site.client = async (request, response) => {
    if (request.url === '/' && !isCleared) {
      isCleared = true;
      await page.evaluate(async () => {
        const names = await caches.keys();
        await caches.delete(names.findLast((name) => name.includes('version-'))!);
      });
    }
    await client(request, response);
  };
  await becomesNewer(page);
  // It has files of its own accord, too, but not for long.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.clearBrowserCache');
  site.stop();
  await openClient(page);
  await expect(page).toHaveTitle(/Newer Vantro$/);
});

test.describe('from a server that lacks something', () => {
  test.use({ expectedErrors: /has no whole|Failed to fetch|Unexpected token/ });

  const complaint = (page: Page, file: string) =>
    page.waitForEvent('console', (message) => message.text().includes(file));

  test('a version waits until it is whole', async ({ page, site }, testInfo) => {
    await page.clock.install();
    await openClient(page);
    const folder = testInfo.outputPath('newer');
    await buildNewer(folder);
    const assets = join(folder, 'assets');
    const names = await readdir(assets);
    const wasm = names.find((name) => name.endsWith('.wasm'))!;
    const script = names.find((name) => name.endsWith('.js'))!;
    const contents = await Promise.all(
      [wasm, script].map(async (name) => [name, await readFile(join(assets, name))] as const),
    );
    await truncate(join(assets, wasm), 1000);
    await writeFile(join(assets, script), '<!doctype html>');

    site.client = builtClient(folder);
    const heard = [complaint(page, wasm), complaint(page, script)];
    expect(await isNewerWaiting(page)).toBe(false);
    await Promise.all(heard);
    await page.reload();
    await expect(new LoginScreen(page).button).toBeVisible();
    await expect(page).not.toHaveTitle(/Newer/);

    for (const [name, content] of contents) await writeFile(join(assets, name), content);
    await becomesNewer(page);
    site.stop();
    await openClient(page);
    await expect(page).toHaveTitle(/Newer Vantro$/);
  });

  test('a first visit says so, and goes on once all is there', async ({ page, site }) => {
    const { client } = site;
    const html: Client = async (_, response) => {
      response.setHeader('Cache-Control', 'max-age=31536000, immutable');
      response.setHeader('Content-Type', 'text/html').end(await readFile('dist/index.html'));
    };
    site.client = (request, response) =>
      (request.url!.startsWith('/assets/') ? html : client)(request, response);
    await page.goto('/');
    await expect(page.getByText('has not loaded completely')).toBeVisible();
    site.client = client;
    await page.getByRole('button', { name: 'Try Again' }).click();
    await expect(new LoginScreen(page).button).toBeVisible();
  });

  test('a start needs neither manifest nor settings, nor the page as it was built', async ({
    page,
    site,
  }, testInfo) => {
    const folder = testInfo.outputPath('client');
    await cp('dist', folder, { recursive: true });
    await rm(join(folder, 'manifest.webmanifest'));
    await appendFile(join(folder, 'index.html'), '<p hidden>Served by a host</p>');
    const client = builtClient(folder);
    site.client = async (request, response) => {
      if (request.url === '/icon-512.png') response.destroy();
      else await client(request, response);
    };
    const heard = [complaint(page, 'manifest.webmanifest'), complaint(page, 'icon-512.png')];
    await openClient(page);
    await Promise.all(heard);
    expect(await page.evaluate(async () => (await fetch('config.json')).status)).toBe(404);
    site.stop();
    await openClient(page);
    await expect(new LoginScreen(page).button).toBeVisible();
  });
});
