/** What the buttons of the work clock take, with the clocks of a thousand other records remembered. */
import type { Page } from '@playwright/test';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization();
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address, (page) => remember(page, 1000));

  const page = await openSlowly(context, site.address);
  const order = organization
    .workOrdersOf('tech@example.com')
    .find(
      ({ arrivedAt, building, status }) => arrivedAt && building.id % 4 === 0 && status === 'Open',
    )!;
  await page.getByRole('button', { name: 'Work Orders' }).click();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await page
    .getByRole('button', { name: order.issueType.name })
    .filter({ hasText: order.building.name })
    .first()
    .click();
  await page.getByRole('button', { name: 'Start Work' }).click();
  await page.getByRole('button', { name: 'Pause Work' }).waitFor();
  const pauses: number[] = [];
  const starts: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    pauses.push(await wait(page, '#btnWoPauseTimer', '#btnWoStartTimer'));
    starts.push(await wait(page, '#btnWoStartTimer', '#btnWoPauseTimer'));
  }
  await page.close();
  site.close();
  return [
    figure('Tap on Pause Work to the change', 'ms', median(pauses), 100),
    figure('Tap on Resume Work to the change', 'ms', median(starts), 100),
  ];
};

/** Stores committed clocks, as a technician has them after some months. */
function remember(page: Page, count: number): Promise<void> {
  return page.evaluate(async (length) => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open('client');
      opening.addEventListener('success', () => resolve(opening.result));
    });
    const clocks = Array.from({ length }, (_, id) => ({
      id: String(id),
      module: 'workorders',
      status: 'commited',
      ticks: 3600,
      since: Date.now(),
    }));
    const transaction = database.transaction('values', 'readwrite');
    transaction.objectStore('values').put(JSON.stringify(clocks), 'clocks_501');
    await new Promise((resolve) => transaction.addEventListener('complete', resolve));
    database.close();
  }, count);
}
