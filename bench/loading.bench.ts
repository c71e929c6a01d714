/**
 * The first load of a large organization with 50 ms of latency, beside a bare loop in the same page
 * that sends the same requests 18 at a time; then what a load costs when nothing has changed.
 */
import type { Page } from '@playwright/test';
import { createOrganization, LARGE } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { compare, figure } from './figure.ts';
import type { Bench } from './main.ts';

const LATENCY = 50;
const IN_FLIGHT = 18;
/**
 * The longest time for which the client may keep the page from answering: while the user only waits, and at
 * the menu.
 */
const LONGEST_BLOCK = 200;
const LONGEST_BLOCK_AT_MENU = 50;

/** What the page notes of itself from its start. */
interface Watch {
  calls: { url: string; headers: Record<string, string>; at: number }[];
  running: number;
  mostRunning: number;
  /** Characters that the load has written to the store. */
  written: number;
  longestBlock: number;
}

declare const watch: Watch;

export const bench: Bench = async ({ context }) => {
  const site = await openSite(createOrganization(LARGE), builtClient('dist'));
  const page = await context.newPage();
  const browser = await context.newCDPSession(page);
  await page.addInitScript(keepWatch, LATENCY);

  const heap = async () => {
    await browser.send('HeapProfiler.collectGarbage');
    return (await browser.send('Runtime.getHeapUsage')).usedSize / 1_000_000;
  };
  let loaded = { requests: 0, mostRunning: 0, longestBlock: 0, heap: 0 };
  const loadFirst = async () => {
    const origin = site.address;
    await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
    await page.goto(origin);
    const { took, ...rest } = await logIn(page);
    loaded = { ...rest, heap: await heap() };
    return took;
  };
  try {
    const time = await compare(
      'First load of a large organization',
      { value: loadFirst, baseline: () => page.evaluate(sendBare, IN_FLIGHT) },
      2,
    );
    const bareHeap = await heap();
    await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    await page.reload();
    const again = await loadUnchanged(page);
    return [
      time,
      figure('Most requests in flight', 'requests', loaded.mostRunning, IN_FLIGHT),
      figure('Longest block while it loads', 'ms', loaded.longestBlock, LONGEST_BLOCK),
      figure('Heap after it', 'MB', loaded.heap, bareHeap),
      // One for each building: its tenants have a change code of their own.
      figure('Unchanged load: requests', 'requests', again.requests, LARGE.buildings),
      figure('Unchanged load: written', 'bytes', again.written, 100),
      figure(
        'Unchanged load on a slow phone: longest block',
        'ms',
        again.longestBlock,
        LONGEST_BLOCK_AT_MENU,
      ),
    ];
  } finally {
    await page.close();
    site.close();
  }
};

async function logIn(page: Page) {
  await page.getByLabel('Username').fill('tech@example.com');
  await page.getByLabel('Password').fill('demo');
  await page.getByRole('button', { name: 'Login' }).click();
  await page.locator('#btnDoneLoading').waitFor({ timeout: 600_000 });
  return page.evaluate(() => {
    const loads = watch.calls.filter(({ url }) => !url.endsWith('/login'));
    return { ...watch, requests: loads.length, took: performance.now() - loads[0]!.at };
  });
}

/** Sends the requests of the load once more, in a bare loop. */
async function sendBare(inFlight: number): Promise<number> {
  const calls = watch.calls.filter(({ url }) => !url.endsWith('/login')).values();
  const started = performance.now();
  await Promise.all(
    Array.from({ length: inFlight }, async () => {
      for (const { url, headers } of calls) await (await fetch(url, { headers })).text();
    }),
  );
  return performance.now() - started;
}

/** The user gets in at once, so the load counts as done when no request was sent for a while. */
async function loadUnchanged(page: Page) {
  await page.locator('#menuTiles button').first().waitFor();
  await page.evaluate(() => (watch.longestBlock = 0));
  await page.waitForFunction(() => {
    // Photos are fetched after the load, and don't count.
    watch.calls = watch.calls.filter(({ url }) => !/\.\w+$/.test(url));
    return performance.now() - (watch.calls.at(-1)?.at ?? 0) > 5000;
  });
  const { calls, ...rest } = await page.evaluate(() => watch);
  return { ...rest, requests: calls.filter(({ url }) => !url.endsWith('/login')).length };
}

/** Delays the requests in the page, since the browser sends only six at a time to this kind of server. */
function keepWatch(latency: number): void {
  const noted: Watch = { calls: [], running: 0, mostRunning: 0, written: 0, longestBlock: 0 };
  Object.assign(globalThis, { watch: noted });
  const { fetch } = globalThis;
  globalThis.fetch = async (input, init) => {
    const { url } = new Request(input);
    if (!url.includes('/servlet/')) return fetch(input, init);
    const headers = Object.fromEntries(new Headers(init?.headers));
    noted.calls.push({ url, headers, at: performance.now() });
    noted.running += 1;
    noted.mostRunning = Math.max(noted.mostRunning, noted.running);
    try {
      await new Promise((arrived) => setTimeout(arrived, latency));
      return await fetch(input, init);
    } finally {
      noted.running -= 1;
    }
  };
  const put = Reflect.get(IDBObjectStore.prototype, 'put');
  IDBObjectStore.prototype.put = function (value: unknown, key) {
    // Each log-in stores the session, whatever is loaded.
    if (this.name === 'values' && key !== 'lastPMO') noted.written += String(value).length;
    return put.call(this, value, key);
  };
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) {
      noted.longestBlock = Math.max(noted.longestBlock, duration);
    }
  }).observe({ type: 'longtask' });
}
