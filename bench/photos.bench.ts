/**
 * What photos cost a technician with 2,000 of them on the phone, the processor slowed four times: a
 * record with 200 of them, and the check that none is missing. The baselines are the longest waits
 * that we accept.
 */
import type { Page } from '@playwright/test';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;
const PHOTOS = 2000;
/** In milliseconds: by then the files have been looked through. */
const LOOKED_THROUGH = 15_000;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ own: 181 });
  const site = await openSite(organization, builtClient('dist'));
  const [first, ...others] = organization.workOrdersOf('tech@example.com');
  organization.addPhotos(first!.id, 200);
  for (const { id } of others) organization.addPhotos(id, (PHOTOS - 200) / others.length);
  const given = () => organization.givenFiles.length;
  await logIn(context, site.address, async (page) => {
    // Each comes in two sizes.
    for (let before = 0; before < 2 * PHOTOS || before < given();) {
      before = given();
      await page.waitForTimeout(5000);
    }
  });

  const page = await openSlowly(context, site.address);
  await page.locator('#liWorkOrders').waitFor();
  const before = given();
  const block = await longestBlock(page);
  if (given() > before) throw new Error('Files were fetched once more.');

  await page.locator('#liWorkOrders').click();
  await page.locator('#btnMyWorkOrders').click();
  await page.locator('#woli_0').waitFor();
  const { building, location } = first!;
  await page
    .locator('#woList > li', { hasText: building.name })
    .filter({ hasText: location })
    .first()
    .click();
  await page.locator('#liPhotosWO').waitFor();
  const opened: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    opened.push(await wait(page, '#liPhotosWO > summary', '#tblPhotosWO'));
    await page.locator('#liPhotosWO > summary').click();
  }
  await page.close();
  site.close();
  return [
    figure('Opening 200 files', 'ms', median(opened), 100),
    figure('Longest block while 2,000 photos are looked through', 'ms', block, 50),
  ];
};

function longestBlock(page: Page): Promise<number> {
  return page.evaluate(async (time) => {
    let longest = 0;
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ type: 'longtask' });
    await new Promise((resolve) => setTimeout(resolve, time));
    return longest;
  }, LOOKED_THROUGH);
}
