/**
 * What a message to the tenants of all 300 buildings asks of a phone whose processor is slowed four times.
 * The baselines are the longest that we accept.
 */
import { createOrganization, LARGE } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 5;

/** In milliseconds. */
declare const watch: { longestBlock: number };

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ ...LARGE, own: 20, unassigned: 50 });
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  await page.locator('#liTenantCom').click();
  await wait(page, '#btnSendBroadcastMes', '#ddSendBrBuilding');
  await page.evaluate(() => {
    const noted = { longestBlock: 0 };
    Object.assign(globalThis, { watch: noted });
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) {
        noted.longestBlock = Math.max(noted.longestBlock, duration);
      }
    }).observe({ type: 'longtask' });
  });
  const [all, one] = [2, 3].map((place) => `dialog.search li:nth-child(${place}) button`);
  const times: number[] = [];
  const blocks: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    await wait(page, '#ddSendBrBuilding', all!);
    await page.evaluate(() => (watch.longestBlock = 0));
    // Three groups of a building fit into a list; hundreds are searched.
    times.push(await wait(page, all!, 'button#ddSendBrGroup'));
    // The browser reports long tasks a little later.
    await page.waitForTimeout(200);
    blocks.push(await page.evaluate(() => watch.longestBlock));
    await wait(page, '#ddSendBrBuilding', one!);
    await wait(page, one!, 'select#ddSendBrGroup');
  }
  await page.close();
  return [
    figure('Choosing all 300 buildings to their groups', 'ms', median(times), 2000),
    figure('Longest block meanwhile', 'ms', median(blocks), 50),
  ];
};
