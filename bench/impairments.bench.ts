/** What a technician waits for with 2,000 impairments on the phone and the processor slowed four times. */
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const site = await openSite(createOrganization({ impairments: 2000 }), builtClient('dist'));
  await logIn(context, site.address);
  // Closed before anything is measured, so the rounds can only use what the log-in left on the
  // phone.
  site.close();

  const page = await openSlowly(context, site.address);
  const lists: number[] = [];
  // Nine rounds leave eight values that count, since median drops the first. It then takes index
  // 4, the fifth smallest.
  for (let round = 0; round < ROUNDS; round++) {
    await page.locator('#liImpairments').waitFor();
    lists.push(await wait(page, '#liImpairments', '#impli_0'));
    // Back to the menu outside the measured time, where the next round begins.
    await wait(page, '#btnBackToMenuFromImpairments', '#liImpairments');
  }
  await page.close();
  return [figure('Opening the impairments', 'ms', median(lists), 200)];
};
