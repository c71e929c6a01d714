/** The end of a work order: what it asks for first, and what the server has of it afterwards. */
import type { Page } from '@playwright/test';
import { formFor } from '../standin/data/workorders/work-order-forms.ts';
import { expect, test, type TestSite } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { underWay } from './under-way.ts';
import { accepted } from './accepted.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';

async function logIn(page: Page, user: string): Promise<WorkOrderScreens> {
  await new LoginScreen(page).logInOnNewPhone(user);
  return new WorkOrderScreens(page);
}

test('a whole day without a network, from arrival to closing, reaches the server in its order, over a dead phone', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const order = underWay(organization, TECH, 'Keys and Access Cards');
  organization.changeWorkOrder(order.id, (one) => {
    one.arrivedAt = undefined;
    one.form = formFor('Too Hot');
  });
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page, TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await expect(screens.summary).toContainText(order.issueType.name);
  site.stop();

  await screens.tap('Arrive');
  await screens.addLabor('1.5');
  await screens.addMaterial('Supply Line 20 in', '2');
  await page.getByLabel('Room temperature').fill('71');
  await page.locator('#btnSaveForm').click();
  await screens.tap('Add Signature');
  await screens.sign('Renee', 'Okafor');
  const photos = new PhotoScreens(page);
  await photos.take('The new lock');
  await photos.save();
  await screens.openClosing();
  await page.getByLabel('WORK SUMMARY').fill('Lock and three keys');
  await screens.tap('Close Task');
  await expect(screens.rows.first()).toBeVisible();
  await expect(screens.row(order)).toHaveCount(0);
  await phone.kill();

  page = await phone.open(site.address);
  expect(accepted(organization, order)).toEqual([]);
  await site.returnTo(page);
  await expect
    .poll(() => accepted(organization, order))
    .toEqual([
      'submitArrival',
      'submitAddLabor',
      'submitAddMaterial',
      'submitForm',
      'AddDocument',
      'AddDocument',
      'closeTask',
    ]);
  expect(order).toMatchObject({
    status: 'Closed',
    workSummary: 'Lock and three keys',
    hours: 1.5,
  });
  expect(order.form!.questions).toContainEqual(expect.objectContaining({ savedValue: '71' }));
  expect(order.documents.map(({ notes }) => notes)).toEqual(
    expect.arrayContaining(['Signed by Renee Okafor', 'The new lock']),
  );
  screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toHaveCount(0);
  await phone.close();
});

test('an order filled in and closed in a basement reaches the server whole, over a dead phone', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const order = underWay(organization, TECH, 'Exit Sign or Extinguisher');
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page, TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await expect(screens.summary).toContainText(order.issueType.name);
  site.stop();

  await screens.addLabor('2');
  await page.locator('#txtHours').fill('1.5');
  await screens.tap('Save & Close');
  // Who has entered the same hours in both places sees it here.
  await expect(page.getByLabel('MORE HOURS')).toHaveValue('1.5');
  await page.getByLabel('WORK SUMMARY').fill('New lamp, tested twice');
  await screens.tap('Close Task');
  await page.getByLabel('Serial number').fill('A 17');
  await screens.tap('Save');
  await expect(screens.rows.first()).toBeVisible();
  await expect(screens.row(order)).toHaveCount(0);
  await phone.kill();

  page = await phone.open(site.address);
  screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toHaveCount(0);
  expect(accepted(organization, order)).toEqual([]);
  await site.returnTo(page);
  await expect
    .poll(() => accepted(organization, order))
    .toEqual(['submitAddLabor', 'submitForm', 'submitCommentandClose', 'submitHours']);
  expect(order).toMatchObject({
    status: 'Closed',
    workSummary: 'New lamp, tested twice',
    form: { questions: [{ savedValue: 'A 17' }] },
  });
  await phone.close();
});

test('what a work order lacks is said before the summary is typed, which outlasts the way there', async ({
  page,
  site,
}) => {
  const order = underWay(site.organization, TECH, 'Keys and Access Cards');
  await page.goto('/');
  const screens = await logIn(page, TECH);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.openClosing();
  await expect(page.getByText('Signature approval is required')).toBeVisible();
  await screens.tap('Close Task');
  await answer(page, 'Summary is required');
  await page.getByLabel('WORK SUMMARY').fill('Three keys cut');
  await screens.tap('Close Task');
  await answer(page, 'Labor must be added before closing this work order.');
  await page.getByLabel('HOURS').fill('1');
  await page.goBack();

  await screens.openClosing();
  await expect(page.getByLabel('WORK SUMMARY')).toHaveValue('Three keys cut');
  await expect(page.getByLabel('HOURS')).toHaveValue('1');
  await screens.tap('Close Task');
  await answer(page, 'Signature approval is required');
  expect(order.status).toBe('Open');

  await screens.tap('Add Signature');
  await screens.sign('Renee', 'Okafor');
  await expect(page.getByLabel('WORK SUMMARY')).toHaveValue('Three keys cut');
  await expect(page.getByText('Signature approval is required')).toHaveCount(0);
  await screens.tap('Close Task');
  await expect.poll(() => order.status).toBe('Closed');
  expect(order.hours).toBe(1);
  expect(order.documents).toContainEqual(
    expect.objectContaining({ kind: 'signature', notes: 'Signed by Renee Okafor' }),
  );
});

for (const [end, button, calls] of [
  ['closed beside them', 'Save & Close', ['submitCommentandClose', 'submitHours']],
  ['closed from its status', 'Close Task', ['closeTask']],
] as const) {
  test(`hours saved before a work order is ${end} are in the books once`, async ({
    page,
    site: { organization },
  }) => {
    const order = underWay(organization, TECH, 'Leak');
    await page.goto('/');
    const screens = await logIn(page, TECH);
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await page.locator('#txtHours').fill('2');
    await page.locator('#btnSaveComment').click();
    await expect(page.getByText('Hours saved')).toBeVisible();
    await screens.section('Update Status');
    await screens.tap(button);
    await page.getByLabel('WORK SUMMARY').fill('Pipe mended');
    await expect(page.getByLabel('HOURS')).toHaveCount(0);
    await screens.tap('Close Task');
    await expect.poll(() => accepted(organization, order)).toEqual(['submitAddLabor', ...calls]);
    expect(order.hours).toBe(2);
  });
}

test.describe('where the phone knows its place', () => {
  const here = { latitude: 45.5152, longitude: -122.6784 };
  test.use({ permissions: [], geolocation: here });

  test('the user agrees once, allows it, and stamps a work order with it', async ({
    page,
    context,
    site,
  }) => {
    const order = underWay(site.organization, TECH, 'Leak');
    await page.goto('/');
    const screens = await logIn(page, TECH);
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await page.getByText('Geolocation', { exact: true }).click();
    await screens.tap('Stamp Geolocation');
    await screens.tap('DISAGREE');
    await screens.tap('Stamp Geolocation');
    await screens.tap('AGREE');
    await answer(page, 'allow it in the settings');
    const stamp = page.getByRole('button', { name: 'Stamp Geolocation' });
    await expect(stamp).toBeDisabled();
    await context.grantPermissions(['geolocation']);
    await stamp.click();
    await expect
      .poll(() => order.stampedPosition)
      .toEqual({ latitude: '45.5152', longitude: '-122.6784' });
    await screens.tap('Show Map');
    // Without a server for its tiles, in words.
    await expect(page.locator('#pageBrowseMap')).toContainText('latitude: 45.5152');
    await page.goBack();
    await screens.tap('Clear');
    await expect.poll(() => order.stampedPosition).toBeUndefined();
  });
});

test('a vendor completes a work order, and answers what is asked before that', async ({
  page,
  site,
}) => {
  const user = 'vendor@example.com';
  const order = underWay(site.organization, user, 'Alarm or Detector', 1210);
  order.form = formFor('Lights Out');
  await page.goto('/');
  const screens = await logIn(page, user);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.tap('Save & Complete');
  await page.getByRole('textbox', { name: 'Comment' }).fill('New lamps');
  await screens.tap('Complete Task');
  await screens.tap('Save');
  await answer(page, 'Please fill in Lamps replaced');
  await page.getByLabel('Lamps replaced').fill('4');
  await screens.tap('Save');
  await page.getByRole('radio', { name: 'Yes' }).check();
  await screens.tap('Save');
  await expect(screens.row(order)).toHaveCount(0);
  await expect.poll(() => order.status).toBe('Completed');
  expect(order.form!.questions).toMatchObject([{ savedValue: '4' }]);
  expect(order.questions).toMatchObject([{ options: [{ selected: true }, { selected: false }] }]);
});

test.describe('where costs are shared out', () => {
  /** The technician's, in a building with tenants or without; nobody has arrived there yet. */
  function orderThere({ organization }: TestSite, hasTenants: boolean) {
    const order = underWay(organization, TECH, 'Leak');
    organization.changeWorkOrder(order.id, (one) => (one.arrivedAt = undefined));
    organization.changeBuilding(order.building.id, (building) => {
      building.settings = { isSplitBillingEnabled: 'true', multiUnitTenants: [] };
      if (!hasTenants) building.tenants = [];
    });
    for (const user of [TECH, MANAGER]) {
      organization.changeRights(user, { isMobileSplitBillingEnabled: true });
    }
    return order;
  }

  test('a manager closes a colleague’s order with its hours, and says who pays for them', async ({
    page,
    context,
    site,
  }) => {
    const order = orderThere(site, true);
    const [, tenant] = order.building.tenants;
    await page.goto('/');
    const screens = await logIn(page, MANAGER);
    await page.getByRole('button', { name: 'Work Orders' }).click();
    await page.getByRole('button', { name: 'Work Orders by Assignee' }).click();
    await page.getByLabel('Building').selectOption(order.building.name);
    await screens.row(order).click();
    await screens.openClosing();
    await context.setOffline(true);
    await page.getByLabel('WORK SUMMARY').fill('Pipe mended');
    await page.getByLabel('HOURS').fill('2');
    await screens.tap('Close Task');
    await answer(page, 'Please select BILL TO');
    await page.getByLabel('BILL TO').selectOption(tenant!.name);
    await screens.tap('Close Task');
    await expect(screens.row(order)).toHaveCount(0);
    await context.setOffline(false);
    await expect
      .poll(() => accepted(site.organization, order))
      .toEqual(['submitAddLabor', 'closeTask']);
    const [labor] = site.organization.journal.filter(({ fsbmt }) => fsbmt === 'submitAddLabor');
    expect(labor!.parameters.get('billing_to_org_id')).toBe(String(tenant!.id));
    expect(order).toMatchObject({ status: 'Closed', hours: 2 });
  });

  test('hours that were typed before come along, and are not saved without a payer', async ({
    page,
    site,
  }) => {
    const order = orderThere(site, true);
    await page.goto('/');
    const screens = await logIn(page, TECH);
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await screens.tap('Arrive');
    await page.locator('#txtHours').fill('2');
    await expect(page.locator('#btnSaveComment')).toHaveCount(0);
    await screens.openClosing();
    await expect(page.getByLabel('HOURS')).toHaveValue('2');
    await page.getByLabel('BILL TO').selectOption(order.building.tenants[0]!.name);
    await page.getByLabel('WORK SUMMARY').fill('Pipe mended');
    await screens.tap('Close Task');
    await expect.poll(() => order).toMatchObject({ status: 'Closed', hours: 2 });
  });

  test('whoever closes a completed order later finds its hours booked as labor', async ({
    page,
    site,
  }) => {
    const order = orderThere(site, true);
    site.organization.changeRights(TECH, {
      isMobileSplitBillingEnabled: true,
      isShowComplete: true,
    });
    await page.goto('/');
    const screens = await logIn(page, TECH);
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await screens.tap('Arrive');
    await page.locator('#txtHours').fill('2');
    await screens.tap('Save & Complete');
    await page.getByLabel('WORK SUMMARY').fill('Pipe mended');
    await page.getByLabel('BILL TO').selectOption(order.building.tenants[0]!.name);
    await screens.tap('Complete Task');
    await expect.poll(() => order).toMatchObject({ status: 'Completed', hours: 2 });
    expect(accepted(site.organization, order)).toEqual([
      'submitArrival',
      'submitAddLabor',
      'submitCommentandComplete',
    ]);
  });

  test('nobody has to be named in a building that nobody rents', async ({ page, site }) => {
    const order = orderThere(site, false);
    await page.goto('/');
    const screens = await logIn(page, TECH);
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await screens.tap('Arrive');
    await screens.addLabor('2');
    await screens.tap('Save & Close');
    await page.getByLabel('WORK SUMMARY').fill('Pipe mended');
    await screens.tap('Close Task');
    await expect.poll(() => order.status).toBe('Closed');
    expect(order.hours).toBe(2);
  });
});
