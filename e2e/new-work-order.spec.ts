/** A new work order, from the trouble in front of the user to the office. */
import type { Page } from '@playwright/test';
import { translatePage } from '../src/testing/translator.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { untilStored } from './stored.ts';

const TECH = 'tech@example.com';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

async function logIn(page: Page, user: string): Promise<NewWorkOrderScreen> {
  await new LoginScreen(page).logInOnNewPhone(user);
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
  await form.choose('SUITE', 'Floor 1, Loading Dock');
  await form.choose('LOCATION', 'Behind the ramp');
  await form.details.fill('Water comes through the wall');
  await form.takePhoto('The wall');
  await form.create();
  await answer(page, 'Question 1 is required');
  await page.getByRole('radio', { name: 'Yes' }).check();
  await page.getByLabel('Electronics, Cables').check();
  await form.create();
  await answer(page, 'Cost is required');
  await page.getByRole('textbox', { name: 'COST', exact: true }).fill('150');
  for (const amount of ['100', '50']) {
    await page.getByRole('button', { name: 'Add Coding' }).click();
    await page.getByLabel('AMOUNT').last().fill(amount);
  }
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
  await expect(screens.rows.first()).toBeVisible();
  await expect(row).toHaveCount(0);
  await phone.kill();

  page = await phone.open(site.address);
  expect(organization.workOrders.size).toBe(before);
  await site.returnTo(page);
  const created = () => [...organization.workOrders.values()].slice(before);
  await expect.poll(() => created()[0]?.status).toBe('Closed');
  expect(created()).toHaveLength(1);
  const [order] = created();
  expect(order).toMatchObject({
    building: { name: 'One Commerce Plaza' },
    location: 'Behind the ramp',
    details: 'Water comes through the wall',
    workSummary: 'Pipe replaced',
    documents: [{ notes: 'The wall' }],
    jobCost: { cost: '150', codings: [{ amount: '100' }, { amount: '50' }] },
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
    'submitArrival',
    'submitComment',
    'submitAddLabor',
    'AddDocument',
    'closeTask',
  ]);
  await phone.close();
});

test('what was entered is there again after a notification; Back asks before it gives it up', async ({
  page,
  site,
}) => {
  await page.goto('/');
  const form = await logIn(page, TECH);
  await form.open();
  await form.choose('BUILDING', 'Harborview Tower');
  await form.details.fill('Half of a');
  const [order] = site.organization.workOrdersOf(TECH);
  await page.evaluate(
    (data) => {
      navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data }));
    },
    { boType: 'wo', boId: order!.id, wasTapped: true },
  );
  await expect(new WorkOrderScreens(page).details).toContainText(`#${order!.id}`);
  await page.getByRole('button', { name: 'Menu' }).click();
  await form.open();
  await expect(form.details).toHaveValue('Half of a');
  async function goBack(): Promise<void> {
    // No hand is so fast that the browser has no way back yet, or not again.
    await page.waitForFunction(() => history.state.entry > 0);
    await page.goBack();
  }
  await goBack();
  await answer(page, 'Your form data has not been saved.', 'Cancel');
  await expect(form.details).toHaveValue('Half of a');
  await goBack();
  await answer(page, 'Your form data has not been saved.', 'Yes');
  await page.getByRole('button', { name: 'New Work Order' }).click();
  await expect(form.building).toHaveValue('0');
  await expect(form.details).toHaveCount(0);
});

test('a form that is open in two windows makes one order, with the photos of both', async ({
  page,
  context,
  site,
}) => {
  const before = site.organization.workOrders.size;
  await page.goto('/');
  const form = await logIn(page, TECH);
  await form.open();
  await form.choose('BUILDING', 'Harborview Tower');
  await form.choose('ISSUE TYPE', 'Lights Out');
  await form.choose('SUITE', 'Harborview Tower');
  await form.details.fill('Dark hall');
  await untilStored(page, 'draft', 'Dark hall');
  const second = await context.newPage();
  await second.goto('/');
  const other = new NewWorkOrderScreen(second);
  await other.open();
  await expect(other.details).toHaveValue('Dark hall');
  await other.details.fill('Dark hall and stairs');
  await untilStored(second, 'draft', 'stairs');
  // A browser without a screen doesn't say so by itself.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(form.details).toHaveValue('Dark hall and stairs');
  await page.getByRole('button', { name: 'Add Photo' }).click();
  await page.getByRole('button', { name: 'Take Camera Photo' }).click();
  await page.getByRole('button', { name: 'Take Photo' }).click();
  await page.getByLabel('COMMENT').fill('The hall');
  await other.create();
  await expect(second.getByText('Work order created!')).toBeVisible();
  await expect(page.getByText('has been created in another window')).toBeVisible();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(form.details).toHaveCount(0);
  await page.getByRole('button', { name: 'New Work Order' }).click();
  await expect(form.building).toHaveValue('0');
  const created = () => [...site.organization.workOrders.values()].slice(before);
  await expect.poll(() => created()[0]?.documents).toMatchObject([{ notes: 'The hall' }]);
  expect(created()).toHaveLength(1);
});

test('who creates an order decides who gets it, as far as they may', async ({ browser, site }) => {
  const made = (details: string) =>
    [...site.organization.workOrders.values()].find((order) => order.details === details);
  async function create(user: string, building: string, fill: (page: Page) => Promise<unknown>) {
    const page = await browser.newPage({ baseURL: site.address });
    await page.goto('/');
    const form = await logIn(page, user);
    await form.open();
    await form.choose('BUILDING', building);
    await form.choose('ISSUE TYPE', 'Lights Out');
    await form.details.fill(user);
    await fill(page);
    await form.create();
    await expect(page.getByText('Work order created!')).toBeVisible();
    await expect.poll(() => made(user)).toBeTruthy();
    await page.close();
  }
  const assignTo = (page: Page) => page.getByLabel('ASSIGN TO');

  await create('vendor@example.com', 'Harborview Tower', async (page) => {
    await new NewWorkOrderScreen(page).choose('SUITE', 'Harborview Tower');
    await expect(assignTo(page)).toHaveCount(0);
  });
  expect(made('vendor@example.com')).toMatchObject({ assignee: undefined, tenant: undefined });

  // A building that knows its places, and takes no others.
  await create('manager@example.com', 'Riverside Medical Pavilion', async (page) => {
    await new NewWorkOrderScreen(page).choose('SUITE', 'Floor 1, Roof');
    await page.getByLabel('LOCATION').selectOption('Kitchen');
    await assignTo(page).selectOption('Marcus Hale');
  });
  expect(made('manager@example.com')).toMatchObject({
    location: 'Kitchen',
    assignee: { name: 'Marcus Hale' },
  });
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
    'Work Orders by Location': { Building: order.building.name, Floor: `Floor ${order.floor}` },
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

test('who has the browser translate the client sends what it shows', async ({
  page,
  context,
  site,
}) => {
  await context.addInitScript(translatePage);
  await page.goto('/');
  const form = await logIn(page, TECH);
  await form.open();
  await form.choose('BUILDING', 'Harborview Tower');
  await form.choose('CATEGORY', 'Electrical');
  await form.choose('ISSUE TYPE', 'Lights Out');
  await form.choose('SUITE', 'Harborview Tower');
  await form.details.fill('In the hall');
  await form.create();
  await expect(page.getByText('Work order created!')).toBeVisible();
  await expect
    .poll(() => [...site.organization.workOrders.values()].at(-1))
    .toMatchObject({ details: 'In the hall', issueType: { name: 'Lights Out' } });
});
