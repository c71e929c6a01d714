/**
 * What a technician waits for with 1,000 incidents on the phone and the processor slowed four times. The
 * baselines are the longest waits that we accept.
 */
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const site = await openSite(createOrganization({ incidents: 1000 }), builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  const [lists, incidents, saves]: [number[], number[], number[]] = [[], [], []];
  for (let round = 0; round < ROUNDS; round++) {
    await page.locator('#liIncidents').waitFor();
    lists.push(await wait(page, '#liIncidents', '#incli_0'));
    incidents.push(await wait(page, `#incli_${round}`, '#btnSaveInc'));
    await page.locator('#txtLocationInc').fill(`Room ${round}`);
    // The line that the history gets for it.
    saves.push(await wait(page, '#btnSaveInc', '#historyListInc > li:nth-child(2)'));
    await wait(page, '#btnBackToIncList', '#incli_0');
    await wait(page, '#btnBackToMenuFromInc', '#liIncidents');
  }
  await page.close();
  return [
    figure('Opening the incidents', 'ms', median(lists), 200),
    figure('Tap on a row to the incident', 'ms', median(incidents), 300),
    figure('Tap on Save Details to the change', 'ms', median(saves), 100),
  ];
};
