/** A day's work on work orders: with a network, without one, and with others who change the same ones. */
import type { Locator, Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { stored } from './stored.ts';
import { accepted } from './accepted.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page, user: string): Promise<WorkOrderScreens> {
  await new LoginScreen(page).logInOnNewPhone(user);
  return new WorkOrderScreens(page);
}

/** A critical one of the technician's that nobody has acknowledged. */
function newest(organization: Organization) {
  // Look it up before anything is acknowledged, since it must still be "New". Tests keep the
  // result and read it again later, counting on the server's changes to show up in the same
  // object.
  return organization
    .workOrdersOf(TECH)
    .find(({ critical, status }) => critical && status === 'New')!;
}

test('work done in a basement, over a dead phone, reaches the server step by step', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page, TECH);
  // Without an active service worker the phone could not load the client again below, when the
  // server is stopped.
  await page.evaluate(() => navigator.serviceWorker.ready);
  const order = newest(organization);

  await screens.openList('My Work Orders');
  await expect(screens.rows.first()).toContainText('Critical');
  await screens.row(order).click();
  await expect(screens.summary).toContainText(order.details);
  site.stop();
  await screens.tap('Acknowledge');
  await screens.tap('Arrive');
  await screens.comment('Valve is shut');
  await screens.putOnHold('Waiting for a part');
  await expect(screens.summary).toContainText('On Hold');
  await expect(screens.summary).toContainText('Waiting to be sent');
  await phone.kill();

  page = await phone.open(site.address);
  // The old screens belong to the page that died with the phone. There is no second log-in: the
  // user must still be known after the kill.
  screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toContainText('Waiting to be sent');
  await screens.row(order).click();
  await expect(screens.history).toContainText('Put task on hold pending');
  await screens.resolveHold();
  await expect(screens.summary).not.toContainText('On Hold');
  // The server has been down since before the first step, so all five changes exist on the phone
  // only.
  expect(accepted(organization, order)).toEqual([]);

  await site.start();
  await screens.back();
  // Sending goes on in the background, hence the poll. The list is compared in order and in full:
  // a step that is missing, doubled or overtaken by another fails it. `submitEndHold`, made after
  // the restart, has to queue up behind the four from before.
  await expect
    .poll(() => accepted(organization, order))
    .toEqual([
      'acknowledgeTask',
      'submitArrival',
      'submitComment',
      'submitStartHold',
      'submitEndHold',
    ]);
  await expect(screens.row(order)).not.toContainText('Waiting to be sent');
  expect(order.status).toBe('Open');
  await screens.row(order).click();
  await expect(screens.history).toContainText('Valve is shut');
  await expect(screens.history).not.toContainText('pending');
  await phone.close();
});

test('what the office changes and what is done on site both last', async ({ page, site }) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page, TECH);
  const order = newest(organization);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await expect(screens.summary).toBeVisible();

  site.stop();
  await screens.tap('Acknowledge');
  // The phone holds an acknowledgement that the server doesn't know, and the server holds details
  // that the phone doesn't know. Neither may overwrite the other when they meet.
  organization.changeWorkOrder(order.id, (one) => (one.details = 'It has reached the lobby'));
  await site.start();
  await screens.back();
  await screens.row(order).click();
  await expect(screens.summary).toContainText('It has reached the lobby');
  // Arriving is offered after the acknowledgement, so this button shows that the server's newer
  // copy has not undone it on the page.
  await expect(page.getByRole('button', { name: 'Arrive', exact: true })).toBeVisible();
  expect(order.acknowledgedAt).toBeDefined();
});

test('a list is renewed although the session has died overnight', async ({ page, site }) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page, TECH);
  const order = newest(organization);
  // The client has to get itself a new session here, as the test never logs in again. The
  // reassignment tells a renewed list from a stored one, which would still have the row.
  organization.endSessions(TECH);
  organization.assignWorkOrder(order.id, 'manager@example.com');
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toHaveCount(0);
});

test('a work order given to somebody else stays readable, and leaves the own list', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page, TECH);
  const order = organization.workOrdersOf(TECH).find(({ arrivedAt }) => arrivedAt)!;
  // A function rather than a value, because the journal grows while the test runs.
  const reads = () =>
    organization.journal.filter(({ parameters }) => parameters.get('sr') === String(order.id));
  const before = reads().length;
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  // Waits until opening the work order has asked the server for it. Otherwise that first read
  // could come after the reassignment and show the new owner before the comment is written.
  await expect.poll(() => reads().length).toBeGreaterThan(before);

  organization.assignWorkOrder(order.id, 'manager@example.com');
  await screens.comment('On my way out');
  await expect(screens.details).toContainText('Diane Whitaker');
  await expect(screens.summary).toContainText(order.details);
  await expect(page.getByText('Add Comment')).toHaveCount(0);
  // The comment counts although the work order already belonged to somebody else when it was sent.
  // The latest entry of the history comes first.
  expect(order.history[0]!.details).toContain('On my way out');
  await screens.back();
  await expect(screens.row(order)).toHaveCount(0);
});

test('what the user looks at is new again as soon as there is a network', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page, TECH);
  const order = organization.workOrdersOf(TECH).find(({ critical }) => !critical)!;
  await screens.openList('My Work Orders');
  const loseNetwork = async () => {
    const offline = page.getByText('Offline. You can go on working');
    // It may still stand there from the last time.
    await expect(offline).toBeHidden();
    await context.setOffline(true);
    await expect(offline).toBeVisible();
  };
  await loseNetwork();
  organization.changeWorkOrder(order.id, (one) => (one.critical = true));
  // Shows that the change has not got through yet. The row turns critical below with no step by
  // the user, so the return of the network alone must have renewed it.
  await expect(screens.row(order)).not.toContainText('Critical');
  await context.setOffline(false);
  await expect(screens.row(order)).toContainText('Critical');

  await screens.row(order).click();
  await expect(screens.summary).toBeVisible();
  await loseNetwork();
  organization.changeWorkOrder(order.id, (one) => (one.details = 'On the roof, too'));
  await context.setOffline(false);
  await expect(screens.summary).toContainText('On the roof, too');
});

test('a load that runs while changes wait takes none of them back', async ({ page, site }) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page, TECH);
  const order = newest(organization);
  // Every work order differs on the server from now on, so the load that is held back below brings
  // a new version of `order` too, one without the acknowledgement.
  for (const { id } of organization.workOrdersOf(TECH)) {
    organization.changeWorkOrder(id, (one) => (one.flag = 1));
  }
  // Both failures have to be in place before the list is opened, since that starts the load.
  // `goOn` lets the late answer through, and `refused` ends the refusals.
  const goOn = organization.fail('WOList', 'late');
  const refused = organization.fail('acknowledgeTask', { status: 500 });
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.tap('Acknowledge');
  await expect(screens.summary).toContainText('Waiting to be sent');
  goOn();
  await screens.back();
  // Only after the load is over do the next two checks mean anything; before that, the row would
  // still show what was stored.
  await expect(page.locator('#loading_0')).toBeHidden();
  await expect(screens.row(order)).toContainText('Waiting to be sent');
  await expect(screens.row(order)).not.toContainText('Acknowledge');

  refused();
  await screens.row(order).click();
  await screens.back();
  await expect(screens.row(order)).not.toContainText('Waiting to be sent');
  // One entry, however often the client had to try while the server answered with 500.
  expect(accepted(organization, order)).toEqual(['acknowledgeTask']);
});

test('a day on demand: nothing moves until the user says so', async ({ page, site }) => {
  const { organization } = site;
  const user = 'ondemand@example.com';
  await page.clock.install();
  await page.goto('/');
  const screens = await logIn(page, user);
  const [order, other] = organization.workOrdersOf(user).filter(({ arrivedAt }) => arrivedAt);
  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await screens.comment('Parts ordered');
  await screens.back();
  await expect(screens.row(order!)).toContainText('Waiting to be sent');
  // The server is up all the time here, so it is the user's way of working, not the network, that
  // holds the comment back.
  expect(accepted(organization, order!)).toEqual([]);

  const refresh = page.getByRole('dialog').getByRole('button', { name: 'Refresh' });
  // The office changes both; the client hears of it a minute later and asks.
  organization.changeWorkOrder(order!.id, (one) => (one.critical = true));
  organization.changeWorkOrder(other!.id, (one) => (one.details = 'Second floor too'));
  // Takes the client past the minute after which it asks for news. The poll then waits for a
  // stored value with a digit other than zero: "0,2" would do, "0,0" would not.
  await page.clock.runFor('01:10');
  await expect
    .poll(async () => Object.values(await stored(page, 'downloads_')).join())
    .toMatch(/[1-9]/);
  await screens.row(other!).click();
  await expect(
    page.getByText('Data have changed since your device was last updated.'),
  ).toBeVisible();
  await screens.tap('Cancel');
  await expect(screens.summary).not.toContainText('Second floor too');
  await screens.back();

  // A refresh that fails half-way still opens what is stored.
  const isOther = ({ parameters }: { parameters: URLSearchParams }) =>
    parameters.get('sr') === String(other!.id);
  // Breaks only the requests that name this one work order, so the rest of the refresh can still
  // succeed.
  const broken = organization.fail(isOther, { status: 500 });
  await screens.row(other!).click();
  await refresh.click();
  await answer(page, `Cannot access Work Order ${other!.id}.`);
  await expect(screens.summary).toContainText(other!.issueType.name);
  // The comment on the first work order went out with the refresh, although the download of the
  // other one failed.
  expect(accepted(organization, order!)).toEqual(['submitComment']);
  broken();
  await screens.back();

  await screens.row(other!).click();
  await refresh.click();
  await expect(screens.summary).toContainText('Second floor too');
  await screens.back();
  // Refreshing from within one work order brings in the changes to the others as well.
  await expect(screens.row(order!)).toContainText('Critical');
  await expect(screens.row(order!)).not.toContainText('Waiting to be sent');
});

test('a vendor’s employee sees their own work only, building by building', async ({
  page,
  site,
}) => {
  const own = site.organization.workOrdersOf('vendor@example.com');
  await page.goto('/');
  const screens = await logIn(page, 'vendor@example.com');
  await page.getByRole('button', { name: 'Work Orders' }).click();
  await expect(page.getByRole('button', { name: 'Unassigned Work Orders' })).toBeDisabled();
  await page.getByRole('button', { name: `My Work Orders ${own.length}` }).click();
  await expect(screens.rows).toHaveCount(own.length);

  const { name } = own[0]!.building;
  await page.getByLabel('Building').selectOption(name);
  await expect(screens.rows).toHaveCount(
    own.filter(({ building }) => building.name === name).length,
  );
  // A disabled button doesn't prove that the client never asked, so the journal is searched for
  // such a request, too.
  expect(site.organization.journal.some(({ parameters }) => parameters.get('qt') === 'qtua')).toBe(
    false,
  );
});

test('on a tablet rows stand two abreast, and the work beside its details', async ({ page }) => {
  // Replaces the phone's size from the configuration, and does so before the client is first laid
  // out.
  await page.setViewportSize({ width: 1024, height: 768 });
  await page.goto('/');
  const screens = await logIn(page, TECH);
  await screens.openList('My Work Orders');
  const [first, second] = [screens.rows.first(), screens.rows.nth(1)];
  await expect.poll(() => areAbreast(first, second)).toBe(true);
  await first.click();
  await expect.poll(() => areAbreast(screens.summary, screens.details)).toBe(true);
});

/** The first at the left, as it comes first for those who use the keyboard, or listen. */
async function areAbreast(...pair: readonly [Locator, Locator]): Promise<boolean> {
  const [left, right] = await Promise.all(pair.map((one) => one.boundingBox()));
  // The order of the pair matters. With boxes 512 wide at 0 and 512, 0 + 512 <= 513 holds; the
  // other way round, 512 + 512 <= 1 doesn't. The one pixel allows for fractions in the layout,
  // while the upper edges must match exactly.
  return left!.y === right!.y && left!.x + left!.width <= right!.x + 1;
}
