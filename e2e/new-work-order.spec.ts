/** A new work order, from the trouble in front of the user to the office. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

async function logIn(page: Page, user: string): Promise<NewWorkOrderScreen> {
  await new LoginScreen(page).logInFirst(user);
  await answer(page, 'This version');
  return new NewWorkOrderScreen(page);
}

test('a leak in a basement: made, worked on and closed without a network, over a dead phone, it is one order in the office', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const before = organization.workOrders.size;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  const form = await logIn(page, TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();

  await form.open();
  await form.choose('BUILDING', 'One Commerce Plaza');
  await form.choose('ISSUE TYPE', 'Leak');
  await form.choose('SUITE', '1,Loading Dock');
  await form.choose('LOCATION', 'Behind the ramp');
  await form.details.fill('Water comes through the wall');
  await form.takePhoto('The wall');
  await form.create();
  await answer(page, 'Question 1 is required');
  await page.getByRole('radio', { name: 'Yes' }).check();
  await page.getByLabel('Electronics, Cables').check();
  await form.create();
  await expect(page.getByText('Work order created!')).toBeVisible();

  const screens = new WorkOrderScreens(page);
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  const row = screens.rows.filter({ hasText: 'Behind the ramp' });
  await row.click();
  await screens.tap('Arrive');
  await screens.comment('Shut the main valve');
  await screens.addLabor('2');
  await screens.openClosing();
  await page.getByLabel('WORK SUMMARY').fill('Pipe replaced');
  await screens.tap('Close Task');
  await expect(row).toHaveCount(0);
  await phone.kill();

  page = await phone.open(site.address);
  expect(organization.workOrders.size).toBe(before);
  await site.start();
  const created = () => [...organization.workOrders.values()].slice(before);
  await expect.poll(() => created()[0]?.status, { timeout: 90_000 }).toBe('Closed');
  expect(created()).toHaveLength(1);
  const [order] = created();
  expect(order).toMatchObject({
    building: { name: 'One Commerce Plaza' },
    location: 'Behind the ramp',
    details: 'Water comes through the wall',
    workSummary: 'Pipe replaced',
    documents: [{ notes: 'The wall' }],
  });
  expect(
    order!.questions
      .flatMap(({ options, checkboxes }) => [...options, ...checkboxes])
      .filter(({ selected }) => selected)
      .map(({ title }) => title),
  ).toEqual(['Yes', 'Fixture', 'Electronics, Cables']);
  const told = organization.journal
    .filter(({ outcome, name }) => outcome === 'applied' && name.endsWith('WO'))
    .map(({ fsbmt }) => fsbmt);
  expect(told).toEqual([
    'submitNew',
    'acknowledgeTask',
    'AddDocument',
    'submitArrival',
    'submitComment',
    'submitAddLabor',
    'closeTask',
  ]);
  await phone.close();
});

test('what was entered is there again after any way but Back, which asks first', async ({
  page,
}) => {
  await page.goto('/');
  const form = await logIn(page, TECH);
  await form.open();
  await form.choose('BUILDING', 'Harborview Tower');
  await form.details.fill('Half of a');
  await page.getByRole('button', { name: 'Tasks' }).click();
  await page.getByRole('button', { name: 'Menu' }).click();
  await form.open();
  await expect(form.details).toHaveValue('Half of a');
  await page.goBack();
  await answer(page, 'Your form data has not been saved.', 'Cancel');
  await expect(form.details).toHaveValue('Half of a');
  await page.goBack();
  await answer(page, 'Your form data has not been saved.', 'Yes');
  await page.getByRole('button', { name: 'Create New Request' }).click();
  await expect(form.building).toHaveValue('0');
  await expect(form.details).toHaveCount(0);
});

test('any work order is found by tenant, place, issue type or assignee', async ({ page, site }) => {
  const { organization } = site;
  const order = [...organization.workOrders.values()].find(
    ({ assignee, tenant }) => assignee?.isCompany && tenant,
  )!;
  await page.goto('/');
  await logIn(page, 'ondemand@example.com');
  const screens = new WorkOrderScreens(page);
  const row = screens.row(order).filter({ hasText: order.tenant!.name });
  const lists = {
    'Work Orders by Tenant': { Tenant: order.tenant!.name },
    'Work Orders by Location': { Building: order.building.name, Floor: order.floor },
    'Work Orders by Issue Type': { 'Issue Type': order.issueType.name },
    'Work Orders by Assignee': { Assignee: order.assignee!.name },
  };
  await page.getByRole('button', { name: 'Work Orders' }).click();
  for (const [name, filters] of Object.entries(lists)) {
    await page.getByRole('button', { name }).click();
    for (const [filter, value] of Object.entries(filters)) {
      await new NewWorkOrderScreen(page).choose(filter, value);
    }
    await expect(row).toBeVisible();
    await row.click();
    await expect(screens.summary).toContainText(order.issueType.name);
    await page.goBack();
    await expect(row).toBeVisible();
    await page.goBack();
  }
});
