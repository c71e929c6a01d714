/** Whatever the server answers, no technician is cut off by it, and no work is lost. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { runUntil } from './clock.ts';
import { expect, test } from './journey.ts';
import { ChangePage } from './screens/change.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { comments } from './accepted.ts';
import { allUnderWay } from './under-way.ts';

const TECH = 'tech@example.com';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

test.beforeEach(async ({ page }) => {
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
});

const goTo = (page: Page, tab: string) =>
  page.getByRole('navigation').getByRole('button', { name: tab }).click();

/** From the main menu and back there. */
async function comment(page: Page, organization: Organization, place: number, text: string) {
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(allUnderWay(organization, TECH)[place]!).click();
  await screens.comment(text);
  await expect(screens.history).toContainText(text);
  await goTo(page, 'Menu');
}

const soon = { timeout: 1000 };
const arrived = (organization: Organization, ...texts: readonly string[]) =>
  expect.poll(() => comments(organization), soon).toEqual(texts);
const asked = (page: Page) => expect(page.getByRole('alertdialog')).toBeVisible(soon);

const refused = (page: Page) => page.locator('#refusedList');

test('a comment that always fails holds up no other, and can be sent once more', async ({
  page,
  site: { organization },
}) => {
  const repair = organization.fail(
    ({ parameters }) => parameters.get('comment')?.trim() === 'Bad',
    { status: 500 },
  );
  await comment(page, organization, 0, 'Bad');
  await comment(page, organization, 1, 'Good');
  await comment(page, organization, 0, 'Better');
  await runUntil(page, () => arrived(organization, 'Good', 'Better'));
  const [order] = allUnderWay(organization, TECH);
  await answer(page, `Comment “Bad” for work order ${order!.id}: The server answers`, 'Show');

  repair();
  await refused(page).getByRole('button', { name: 'Send once more' }).click();
  await expect.poll(() => comments(organization)).toEqual(['Good', 'Better', 'Bad']);
});

test('while the server takes no changes, lists are renewed, and all changes arrive in order then', async ({
  page,
  site: { organization },
}) => {
  const texts = ['First', 'Second', 'Third'];
  let mayRecover = false;
  let isWell = false;
  // It recovers when the first one comes: another may be on its way before its turn.
  organization.fail(
    ({ isWrite, parameters }) => {
      isWell ||= mayRecover && parameters.get('comment')?.trim() === texts[0];
      return isWrite && !isWell;
    },
    { status: 500 },
  );
  for (const [place, text] of texts.entries()) {
    await comment(page, organization, place % 2, text);
  }
  await runUntil(page, () => asked(page));
  await answer(page, 'The server takes no changes at the moment. Yours are safe on this phone.');

  const known = new Set(organization.workOrdersOf(TECH));
  const order = [...organization.workOrders.values()].find(
    (one) => !known.has(one) && one.status === 'Open',
  )!;
  organization.assignWorkOrder(order.id, TECH);
  await page.clock.runFor('01:00');
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toBeVisible();
  await goTo(page, 'Settings');
  await expect(page.getByRole('button', { name: 'View Queue' })).toBeVisible();
  await expect(page.getByRole('alertdialog')).toBeHidden();

  mayRecover = true;
  await runUntil(page, () => expect.poll(() => comments(organization), soon).toHaveLength(3));
  expect(comments(organization)).toEqual(texts);
  await expect(page.getByRole('alertdialog')).toBeHidden();
});

test('a new order that is refused takes along what was done with it, and nothing else', async ({
  page,
  site: { organization },
}) => {
  const before = organization.workOrders.size;
  const allow = organization.fail('submitNew', {
    page: JSON.stringify({ success: false, message: ['The building is closed.'] }),
  });
  const form = new NewWorkOrderScreen(page);
  await form.open();
  await form.choose('BUILDING', 'Harborview Tower');
  await form.choose('ISSUE TYPE', 'Lights Out');
  await form.choose('SUITE', 'Harborview Tower');
  await form.details.fill('Valve leaks');
  await form.takePhoto('The valve');
  await form.create();
  await expect(page.getByText('Work order created!')).toBeVisible();
  await goTo(page, 'Menu');
  await comment(page, organization, 0, 'Elsewhere');
  await runUntil(page, () => arrived(organization, 'Elsewhere'));
  await answer(page, 'New work order “Valve leaks”: The building is closed.', 'Show');
  await expect(refused(page).getByRole('listitem')).toHaveCount(1);
  await expect(refused(page)).toContainText('With it: Acknowledgement, Photo');

  // It is still where the technician finds it, and so is what they go on with.
  await goTo(page, 'Menu');
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.rows
    .filter({ hasText: 'Harborview Tower' })
    .filter({ hasText: 'Lights Out' })
    .first()
    .click();
  await expect(screens.summary).toContainText('Valve leaks');

  allow();
  await page.getByRole('button', { name: 'Show' }).click();
  const change = new ChangePage(page);
  await expect(change.body).toContainText(/Valve leaks.*With it:\s+Acknowledgement/s);
  // What hangs on it can be read, too.
  await change.body.getByRole('button', { name: 'Photo' }).click();
  await change.says({ COMMENT: 'The valve' });
  await page.goBack();
  await change.tap('Send once more');
  await answer(page, 'If you have entered this anew, it will be there twice', 'Send');
  const created = () => [...organization.workOrders.values()].slice(before);
  await expect.poll(() => created()[0]?.documents.length).toBe(1);
  expect(created()).toMatchObject([{ details: 'Valve leaks' }]);
});

test('a session that ends with status 401 is renewed, and the work goes out', async ({
  page,
  site: { organization },
}) => {
  organization.endSessions(TECH, 401);
  await comment(page, organization, 0, 'After the night');
  await runUntil(page, () => arrived(organization, 'After the night'));
  await expect(page.getByRole('status')).not.toContainText('Offline');
});

test('an organization that has moved is found again, though its old address knows nothing', async ({
  page,
  site,
}) => {
  await site.move();
  await comment(page, site.organization, 0, 'From the old address');
  await runUntil(page, () => arrived(site.organization, 'From the old address'));
  await expect(page.getByRole('status')).not.toContainText('Offline');
});
