/**
 * What a property manager waits for in a building with 2,000 tenants, without a network and with the
 * processor slowed four times. The baselines are the longest waits that we accept.
 */
import type { Page } from '@playwright/test';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const site = await openSite(
    createOrganization({ buildings: 1, tenants: 2000 }),
    builtClient('dist'),
  );
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  await page.locator('#liTenantCenter').click();
  await page.locator('#tenant_0').waitFor();
  const [rosters, letters, tenants]: number[][] = [[], [], []];
  for (let round = 0; round <= ROUNDS; round++) {
    await wait(page, '#btnBackToMenuFromTenants', '#liTenantCenter');
    rosters!.push(await wait(page, '#liTenantCenter', '#tenant_0'));
    letters!.push(await typeLetter(page, round % 2 === 0 ? 'm' : 's'));
    tenants!.push(await wait(page, '#tenant_0', '#satBlock'));
    await wait(page, '#btnBackFromTenantDetails', '#tenant_0');
  }
  await page.close();
  return [
    figure('Opening the roster of 2,000 tenants', 'ms', median(rosters!), 200),
    figure('A letter typed into its lookup to the list', 'ms', median(letters!), 100),
    figure('Tap on a row to the tenant', 'ms', median(tenants!), 200),
  ];
};

/** The time until the first tenant on screen begins with this letter. */
function typeLetter(page: Page, letter: string): Promise<number> {
  return page.evaluate(async (typed) => {
    const started = performance.now();
    const field = document.querySelector<HTMLInputElement>('#tenantRosterLookup')!;
    field.value = typed;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    const selector = '#tenant_0 .row-title';
    while (!document.querySelector(selector)?.textContent.toLowerCase().startsWith(typed)) {
      await new Promise(requestAnimationFrame);
    }
    await new Promise((painted) => setTimeout(painted));
    return performance.now() - started;
  }, letter);
}
