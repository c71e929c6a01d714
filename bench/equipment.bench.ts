/**
 * What a technician waits for in a building with 10,000 pieces of equipment, without a network and with
 * the processor slowed four times. The baselines are the longest waits that we accept.
 */
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const COUNT = 10_000;
const ROUNDS = 9;
/** In milliseconds: the longest wait for steps that are not measured. */
const PATIENCE = 300_000;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ buildings: 1, tenants: 8, equipment: COUNT });
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address, async (page) => {
    // The first scan in a building brings all of its equipment.
    await page.click('#mainQRScanner');
    await page.fill('.scanner input', 'EQ-1201-1');
    await page.click('.scanner .main');
    await page.waitForSelector('#txtNameEq2', { timeout: PATIENCE });
    await page.click('#mainTileMenuMain');
    await page.click('#mainQRScanner');
    await page.fill('.scanner input', 'UNKNOWN');
    await page.click('.scanner .main');
    await page.getByRole('button', { name: 'Add Code to Equipment Record' }).click();
    await page.waitForSelector('#ddCategoryEq', { timeout: PATIENCE });
  });
  site.close();

  const page = await openSlowly(context, site.address);
  await page.waitForSelector('#mainQRScanner');
  const [scans, searches]: [number[], number[]] = [[], []];
  for (let round = 0; round <= ROUNDS; round++) {
    await page.click('#mainQRScanner');
    // The first eight all have a label.
    await page.fill('.scanner input', `EQ-1201-${1 + (round % 8)}`);
    scans.push(await wait(page, '.scanner .main', '#txtNameEq2'));
    await wait(page, '#mainTileMenuMain', '#mainQRScanner');
  }
  await page.click('#mainQRScanner');
  await page.fill('.scanner input', 'UNKNOWN');
  await page.click('.scanner .main');
  await page.getByRole('button', { name: 'Add Code to Equipment Record' }).click();
  await page.selectOption('#ddCategoryEq', { index: 1 });
  await page.selectOption('#ddStatusEq', { index: 1 });
  for (let round = 0; round <= ROUNDS; round++) {
    searches.push(await wait(page, '#btnSearchEq', '#equipmentList .row'));
    await wait(page, '#btnBackToEqSearch', '#btnSearchEq');
  }
  await page.close();
  return [
    figure('A typed code to its machine among 10,000', 'ms', median(scans), 200),
    figure('Search among 10,000 machines to the list', 'ms', median(searches), 200),
  ];
};
