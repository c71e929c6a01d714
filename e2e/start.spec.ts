import { cp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { builtClient, configured } from '../standin/web.ts';
import { expect, openClient, test, type TestSite } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';

const settingsOf = (page: Page) => page.evaluate(async () => (await fetch('config.json')).json());

test('the client can be installed on a phone', async ({ page }) => {
  await openClient(page);
  const browser = await page.context().newCDPSession(page);
  const { installabilityErrors } = await browser.send('Page.getInstallabilityErrors');
  // That tests run in private windows speaks against it; not every browser says so.
  const others = installabilityErrors.filter(({ errorId }) => errorId !== 'in-incognito');
  expect(others).toEqual([]);
});

test('its settings come beside its scripts, and once', async ({ page, site }) => {
  const { client } = site;
  let ask = () => {};
  const asked = new Promise<void>((resolve) => (ask = resolve));
  site.client = async (request, response) => {
    if (request.url === '/config.json') ask();
    if (request.url!.startsWith('/assets/index')) await asked;
    return client(request, response);
  };
  await openClient(page);
  const requests = await page.evaluate(
    () => performance.getEntriesByName(new URL('config.json', document.baseURI).href).length,
  );
  expect(requests).toBe(1);
});

/** The phone loses its first script, and has a network for one more start. */
async function loseScript(page: Page): Promise<void> {
  const script = await page.evaluate(async () => {
    const { src } = document.querySelector<HTMLScriptElement>('script[src*="assets/index"]')!;
    for (const name of await caches.keys()) await (await caches.open(name)).delete(src);
    return src;
  });
  const isKept = () => page.evaluate(async (one) => !!(await caches.match(one)), script);
  expect(await isKept()).toBe(false);
  await page.reload();
  await expect.poll(isKept).toBe(true);
}

for (const [where, goThere] of [
  ['without its server', (site: TestSite) => site.stop()],
  [
    'without its server, after it has lost a file',
    async (site: TestSite, page: Page) => {
      await loseScript(page);
      site.stop();
    },
  ],
  [
    'behind the log-in page of a public network',
    (site: TestSite) => (site.client = async (_, response) => void response.end('<h1>Hello</h1>')),
  ],
] as const) {
  test(`it starts ${where}, with the settings it saw last`, async ({ page, site }) => {
    site.client = configured(site.client, { supportPhone: '+1 555 0123' });
    await openClient(page);
    const settings = await settingsOf(page);
    await goThere(site, page);
    const later = await page.context().newPage();
    await openClient(later);
    expect(await settingsOf(later)).toEqual(settings);
  });
}

test('a script host that an operator adds is allowed without a new version', async ({
  page,
  site,
}, testInfo) => {
  await openClient(page);
  const folder = testInfo.outputPath('settings');
  await cp('dist', folder, { recursive: true });
  const remoteConsole = { script: 'https://scripts.example/console.js', digest: 'sha384-x' };
  await writeFile(join(folder, 'config.json'), JSON.stringify({ remoteConsole }));
  site.client = builtClient(folder);
  await expect(async () => {
    const start = await page.reload();
    expect(start!.fromServiceWorker()).toBe(true);
    expect(start!.headers()['content-security-policy']).toContain('https://scripts.example');
  }).toPass();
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
    await new LoginScreen(page).logInOnNewPhone('tech@example.com');
    await clear();
    // The client may have noticed by itself, and ask already.
    await page.getByRole('button', { name: 'Settings' }).dispatchEvent('click');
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

test.describe('where it can’t start', () => {
  test.use({ expectedErrors: /is not defined/ });

  for (const [what, take, words, mayTryAgain] of [
    ['a built-in', () => Reflect.deleteProperty(Map, 'groupBy'), 'This browser is too old', false],
    [
      'https',
      () => Object.defineProperty(window, 'isSecureContext', { value: false }),
      'an address that begins with https',
      false,
    ],
    [
      'something else',
      () => Reflect.deleteProperty(window, 'queueMicrotask'),
      'Vantro has not loaded completely',
      true,
    ],
  ] as const) {
    test(`for want of ${what} it says so`, async ({ page }) => {
      await page.addInitScript(take);
      await page.goto('/');
      await expect(page.getByText(words)).toBeVisible();
      const button = page.getByRole('button');
      if (mayTryAgain) await button.click({ trial: true });
      else await expect(button).toHaveCount(0);
    });
  }
});
