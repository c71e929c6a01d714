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

  const menus: number[] = [];
  const starts: number[] = [];
  for (let round = 0; round < 5; round++) {
    menus.push(await startOffline(context, site.address, TO_MENU));
    starts.push(await startOffline(context, site.address, TO_LIST));
  }

  const page = await openSlowly(context, site.address);
  await tapThrough(page, TO_LIST);
  const lists: number[] = [];
  const orders: number[] = [];
  const taps: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await wait(page, '#btnBackToWorkOrders', '#btnMyWorkOrders');
    lists.push(await wait(page, '#btnMyWorkOrders', '#woli_0'));
    orders.push(await wait(page, '#woli_0', '#btnSubmitAcknowledge'));
    // Nobody taps before they have read.
    await page.waitForTimeout(REST);
    taps.push(await wait(page, '#btnSubmitAcknowledge', '#btnSubmitArrive, #btnWoStartWork'));
    await wait(page, '#btnBackToWorkOrderList', '#woli_0');
    // Waits until the acknowledged work order has moved down in the list.
    await page.waitForTimeout(REST);
  }
  const early = await heapAfter(page, 20);
  const late = await heapAfter(page, 180);
  await page.close();

  return [
    figure('Offline start to the menu', 'ms', median(menus), 600),
    figure('Offline start to the own list', 'ms', median(starts), 1500),
    figure('Opening the own list', 'ms', median(lists), 300),
    figure('Tap on a row to the work order', 'ms', median(orders), 300),
    figure('Tap on Acknowledge to the change', 'ms', median(taps), 100),
    figure('Heap after 200 work orders, and after 20', 'MB', late, early),
  ];
};

/** The ids of what is tapped on the way, and of what it leads to. */
const TO_MENU = ['liWorkOrders'];
const TO_LIST = ['liWorkOrders', 'btnMyWorkOrders', 'woli_0'];

async function startOffline(context: BrowserContext, address: string, way: string[]) {
  const page = await openSlowly(context, address);
  const milliseconds = await tapThrough(page, way);
  await page.close();
  return milliseconds;
}

/** Taps each element as soon as it is there. Answers the time from the navigation to the last one. */
async function tapThrough(page: Page, way: string[]): Promise<number> {
  const shown = await page.waitForFunction(
    (ids) => {
      const next = ids.findLast((id) => document.getElementById(id)?.checkVisibility());
      if (next === ids.at(-1)) return performance.now();
      if (next) document.getElementById(next)!.click();
      return false;
    },
    way,
    { polling: 'raf' },
  );
  return (await shown.jsonValue()) as number;
}

/** The memory in use, in MB, after so many work orders were opened and left. */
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
