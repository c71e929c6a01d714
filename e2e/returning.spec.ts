/** A client that nobody closes: the phone slept over a weekend, and the office did not. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { LoginScreen } from './screens/login.ts';
import { TimeCardScreen } from './screens/time-cards.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';
const ON_DEMAND = 'ondemand@example.com';
const FRIDAY = new Date('2027-03-05T16:00:00');
const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** On a Friday. */
async function logIn(page: Page, user: string): Promise<WorkOrderScreens> {
  await page.clock.install({ time: FRIDAY });
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(user);
  return new WorkOrderScreens(page);
}

/** Over a weekend. The timers of a phone that sleeps stand still. */
async function sleep(page: Page, time = 3 * DAY): Promise<void> {
  await page.clock.setSystemTime((await page.evaluate(() => Date.now())) + time);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
}

test('who comes back on Monday sees Monday’s work: in a list, in a record and at the menu', async ({
  page,
  site: { organization },
}) => {
  const screens = await logIn(page, TECH);
  const [done, order] = organization.workOrdersOf(TECH);
  const [first, second] = organization.workOrdersOf(MANAGER);
  await screens.openList('My Work Orders');
  organization.removeWorkOrder(done!.id);
  organization.assignWorkOrder(first!.id, TECH);
  await sleep(page);
  await expect(screens.row(first!)).toBeVisible();
  await expect(screens.row(done!)).toBeHidden();

  await screens.row(order!).click();
  await expect(screens.details).toBeVisible();
  organization.changeWorkOrder(order!.id, (one) => (one.details = 'It drips on the switch'));
  await sleep(page);
  await expect(screens.summary).toContainText('It drips on the switch');

  await page.getByRole('button', { name: 'Menu' }).click();
  organization.assignWorkOrder(second!.id, TECH);
  await sleep(page);
  const count = organization.workOrdersOf(TECH).length;
  await expect(page.locator('#liWorkOrders')).toContainText(`${count} assigned to you`);
  // Down in the basement.
  await page.context().setOffline(true);
  await screens.openList('My Work Orders');
  await screens.row(second!).click();
  await expect(screens.summary).toContainText(second!.details);
});

test('hours that are typed on Monday are Monday’s on a time card that was left open', async ({
  page,
  site: { organization },
}) => {
  await logIn(page, TECH);
  const screen = new TimeCardScreen(page);
  await screen.open();
  await expect(screen.day).toContainText('Mar 1');
  await sleep(page);
  await expect(screen.day).toContainText('Mon Mar 8');
  await screen.hours('Regular').fill('8');
  await screen.tap('Save');
  await expect
    .poll(() => organization.timeCardOf(TECH).get('2027-03-08')?.entries[0]?.hours)
    .toBe(8);

  // A flight to the west: there the day began later.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setTimezoneOverride', { timezoneId: 'America/Los_Angeles' });
  await sleep(page, 3 * HOUR);
  await screen.hours('Regular').fill('7');
  await screen.tap('Save');
  await expect
    .poll(() => organization.timeCardOf(TECH).get('2027-03-08')?.entries[0]?.hours)
    .toBe(7);
});

test('who synchronizes on demand is asked on Monday whether they want what has changed', async ({
  page,
  site: { organization },
}) => {
  const screens = await logIn(page, ON_DEMAND);
  const [order] = organization.workOrdersOf(MANAGER);
  organization.assignWorkOrder(order!.id, ON_DEMAND);
  await sleep(page);
  await expect(page.locator('#workorders_download')).toBeVisible();
  await page.locator('#liWorkOrders').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Refresh' }).click();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await expect(screens.row(order!)).toBeVisible();
});

test('a module that the office turns on is there at the next start, with all its data', async ({
  page,
  site: { organization },
}) => {
  organization.changeRights(TECH, {
    showPM: false,
    userCanSubmitTimeCards: 0,
    showIncidents: false,
  });
  await logIn(page, TECH);
  await expect(page.locator('#liWorkOrders')).toBeVisible();
  await expect(page.locator('#liPMs')).toBeHidden();

  organization.changeRights(TECH, {});
  await page.reload();
  const count = organization.pmTasksOf(TECH).length;
  await expect(page.locator('#liPMs')).toContainText(`${count} assigned to you`);
  const others = [organization.workOrdersOf(TECH), organization.inspectionsOf(TECH)].flat().length;
  await expect(page.locator('#mainTileMenuTasks')).toContainText(String(count + others));
  await expect
    .poll(() => organization.journal.map(({ name }) => name))
    .toEqual(expect.arrayContaining(['GetTimeCardDataByDate']));
  await page.context().setOffline(true);
  await page.locator('#liTimeCards').click();
  await expect(page.locator('#timeDetailsSection1')).toBeVisible();
});
