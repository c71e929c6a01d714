/**
 * What a technician waits for, with 5,000 work orders on the phone, 2,000 of them their own, and the
 * processor slowed four times. The baselines are the longest waits that we accept.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;
/** In milliseconds. */
const REST = 1000;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ own: 2000, unassigned: 3000 });
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const starts: number[] = [];
  for (let round = 0; round < 5; round++) starts.push(await startOffline(context, site.address));

  const page = await openSlowly(context, site.address);
  await reachList(page);
  const lists: number[] = [];
  const orders: number[] = [];
  const taps: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await wait(page, '#btnBackToWorkOrders', '#btnMyWorkOrders');
    lists.push(await wait(page, '#btnMyWorkOrders', '#woli_0'));
    orders.push(await wait(page, '#woli_0', '#btnSubmitAcknowledge'));
    taps.push(await wait(page, '#btnSubmitAcknowledge', '#btnSubmitArrive, #btnWoStartWork'));
    await wait(page, '#btnBackToWorkOrderList', '#woli_0');
    // Until the acknowledged one has left its place on top.
    await page.waitForTimeout(REST);
  }
  const early = await heapAfter(page, 20);
  const late = await heapAfter(page, 180);
  await page.close();

  return [
    figure('Offline start to the own list', 'ms', median(starts), 1500),
    figure('Opening the own list', 'ms', median(lists), 300),
    figure('Tap on a row to the work order', 'ms', median(orders), 300),
    figure('Tap on Acknowledge to the change', 'ms', median(taps), 100),
    figure('Heap after 200 work orders, and after 20', 'MB', late, early),
  ];
};

async function startOffline(context: BrowserContext, address: string): Promise<number> {
  const page = await openSlowly(context, address);
  const milliseconds = await reachList(page);
  await page.close();
  return milliseconds;
}

/** Taps its way to the list as soon as each button is there; answers when it was, from the navigation on. */
async function reachList(page: Page): Promise<number> {
  const shown = await page.waitForFunction(
    () => {
      const next = ['woli_0', 'btnMyWorkOrders', 'liWorkOrders']
        .map((id) => document.getElementById(id))
        .find((element) => element?.checkVisibility());
      if (next?.id === 'woli_0') return performance.now();
      next?.click();
      return false;
    },
    undefined,
    { polling: 'raf' },
  );
  return (await shown.jsonValue()) as number;
}

/** Opens and leaves so many work orders first. */
async function heapAfter(page: Page, count: number): Promise<number> {
  for (let opened = 0; opened < count; opened++) {
    await wait(page, `#woli_${opened % 50}`, '#MainInfoTopIssueType');
    await wait(page, '#btnBackToWorkOrderList', '#woli_0');
  }
  const browser = await page.context().newCDPSession(page);
  await browser.send('HeapProfiler.collectGarbage');
  const { usedSize } = await browser.send('Runtime.getHeapUsage');
  return usedSize / 1_000_000;
}
