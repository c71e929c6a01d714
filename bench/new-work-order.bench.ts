/**
 * What a user waits for who looks after 300 buildings with 9,000 tenants, with the processor slowed
 * four times. The baselines are the longest waits that we accept.
 */
import type { Page } from '@playwright/test';
import { createOrganization, LARGE } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 7;
/**
 * The fifth entry in the open search dialog, for buildings as well as tenants.
 */
const ROW = 'dialog.search li:nth-child(5) button';

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ ...LARGE, own: 20, unassigned: 50 });
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);

  const page = await openSlowly(context, site.address);
  await page.waitForSelector('#liWorkOrders');
  // Not measured: it only opens the page on which each round starts and ends.
  await wait(page, '#liWorkOrders', '#btnNewWO');
  const [forms, buildings, lists, filters]: [number[], number[], number[], number[]] = [
    [],
    [],
    [],
    [],
  ];
  // Rounds 0 to 7 are eight. Median drops round 0 and takes the fourth smallest of the other
  // seven.
  for (let round = 0; round <= ROUNDS; round++) {
    forms.push(await wait(page, '#btnNewWO', '#ddNewWOBuilding'));
    // ROW needs the open dialog, so opening it stays out of the time for the choice.
    await wait(page, '#ddNewWOBuilding', ROW);
    buildings.push(await wait(page, ROW, '#ddNewWOTenant'));
    // Gives up the form with its chosen building, as the next step starts from the page behind it.
    await giveUp(page);
    lists.push(await wait(page, '#btnWorkOrdersByTenant', '#ddFilterTenant'));
    filters.push(await wait(page, '#ddFilterTenant', ROW));
    // Leaves the filter without choosing a tenant, so that no round narrows the list for the next.
    await page.keyboard.press('Escape');
    await wait(page, '#btnBackToWorkOrders', '#btnNewWO');
  }
  await page.close();
  site.close();
  return [
    figure('Opening the form of a new work order', 'ms', median(forms), 100),
    figure('Choosing its building', 'ms', median(buildings), 100),
    figure('Opening the list by tenant', 'ms', median(lists), 300),
    figure('Opening its filter of 9,000 tenants', 'ms', median(filters), 300),
  ];
};

/**
 * Leaving the form brings up a question, and the form is left only after its Yes.
 */
async function giveUp(page: Page): Promise<void> {
  await page.click('#btnBackFromWOCreate');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Yes' }).click();
  await page.waitForSelector('#btnNewWO');
}
