/** Opens the client from the phone's own storage, until the first page is painted. */
import type { BrowserContext } from '@playwright/test';
import { compare } from './figure.ts';
import type { Bench } from './main.ts';

const FIRST_PAGE = '.page:not([hidden])';

export const bench: Bench = async ({ context, address }) => {
  const page = await context.newPage();
  await page.goto(address);
  await page.waitForSelector(FIRST_PAGE);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.evaluate(() => {
    for (const code of document.querySelectorAll('script, [rel=modulepreload]')) code.remove();
  });
  const markup = await page.content();
  const bare = `${address}/bare.html`;
  await context.route(bare, (route) => route.fulfill({ body: markup, contentType: 'text/html' }));

  return [
    await compare('Start to the first page', {
      value: () => painted(context, address),
      baseline: () => painted(context, bare),
    }),
  ];
};

/** From the navigation to the frame that shows the first page, on a processor slowed four times. */
async function painted(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage();
  const browser = await context.newCDPSession(page);
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.goto(url, { waitUntil: 'commit' });
  const shown = await page.waitForFunction(
    (selector) => document.querySelector(selector) && performance.now(),
    FIRST_PAGE,
    { polling: 'raf' },
  );
  const milliseconds = (await shown.jsonValue()) as number;
  await page.close();
  return milliseconds;
}
