/** The tenants of a building: looked up on the way, with what is written down and done there. */
import type { Page } from '@playwright/test';
import type { Tenant } from '../standin/data/records.ts';
import { expect, test, type TestSite } from './journey.ts';
import { Phone } from './phone.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { TenantScreens } from './screens/tenants.ts';
import { stored } from './stored.ts';

async function logIn(page: Page, user = 'manager@example.com'): Promise<TenantScreens> {
  await new LoginScreen(page).logInOnNewPhone(user);
  return new TenantScreens(page);
}

const buildingOf = ({ organization }: TestSite) => organization.buildings.get(1201)!;
const added = ({ notes, documents }: Tenant) => [
  notes.map(({ details }) => details),
  documents.flatMap(({ kind, notes }) => (kind === 'photo' ? notes : [])),
];

test('a note and a photo taken without a network stay with the tenant, and arrive once', async ({
  site,
}, testInfo) => {
  const { name, tenants } = buildingOf(site);
  const tenant = tenants.find(({ documents }) => documents.length === 1)!;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await screens.openRoster(name);
  await screens.open(tenant);
  await screens.takeNote('Asked for new carpet');
  await screens.takePhoto('Worn carpet');
  await phone.kill();

  page = await phone.open(site.address);
  screens = new TenantScreens(page);
  // The building is remembered.
  await page.getByRole('button', { name: 'Tenant Center' }).click();
  await screens.open(tenant);
  await screens.show('Documents');
  await expect(screens.documents).toHaveText(/Worn carpet.*Waiting to be sent/s);
  await screens.show('Notes');
  await expect(screens.notes.first()).toHaveText(/Asked for new carpet.*Waiting to be sent/s);
  const count = await screens.notes.count();

  await site.returnTo(page);
  await expect.poll(() => added(tenant)).toEqual([['Asked for new carpet'], ['Worn carpet']]);
  await expect(screens.notes.first()).not.toContainText('Waiting');
  await expect(screens.notes).toHaveCount(count);
  await screens.show('Documents');
  // A list that was on its way when the photo arrived may have it, too, until the next one.
  await expect(screens.documents).toHaveText([/Worn carpet/]);
  await expect(screens.documents).not.toContainText('Waiting');
  await phone.close();
});

test('what waits for a refresh stays with its tenant, and what is only typed too', async ({
  page,
  site,
}) => {
  const { name, tenants } = buildingOf(site);
  const [one, other] = tenants.filter(({ documents }) => documents.length === 1);
  await page.goto('/');
  const screens = await logIn(page, 'ondemand@example.com');
  await screens.openRoster(name);
  await screens.open(one!);
  await screens.takeNote('Elevator again');
  await screens.takePhoto('Elevator');
  await screens.show('Notes');
  const note = page.getByRole('textbox', { name: 'Note' });
  await note.fill('Half a thought');
  await page.goBack();

  await screens.open(other!);
  await screens.show('Notes');
  await expect(note).toHaveValue('');
  await page.goBack();
  const reads = () =>
    site.organization.journal.filter(({ parameters }) => parameters.get('tnt') === String(one!.id));
  const before = reads().length;
  await screens.open(one!);
  await expect.poll(() => reads().length).toBeGreaterThan(before);
  await screens.show('Notes');
  await expect(note).toHaveValue('Half a thought');
  await expect(screens.notes.first()).toHaveText(/Elevator again.*Waiting to be sent/s);
  await screens.show('Documents');
  await expect(screens.documents).toHaveText([/Elevator.*Waiting to be sent/s]);
  expect(added(one!)).toEqual([[], []]);

  await page.getByRole('button', { name: 'Tenants' }).click();
  await page.getByRole('button', { name: 'Main Menu' }).click();
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect.poll(() => added(one!)).toEqual([['Elevator again'], ['Elevator']]);
  await page.getByRole('button', { name: 'Tenant Center' }).click();
  await screens.open(one!);
  await screens.show('Documents');
  await expect(screens.documents).toHaveText([/Elevator/]);
  await expect(screens.documents).not.toContainText('Waiting');
});

test('a tenant’s work orders are opened and created from there, and Back leads there again', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const { name, tenants } = buildingOf(site);
  const order = [...organization.workOrders.values()].find(
    (one) => one.building.id === 1201 && one.tenant && one.status === 'New',
  )!;
  expect(tenants).toContain(order.tenant);
  await page.goto('/');
  const screens = await logIn(page);
  await screens.openRoster(name);
  const isRead = ({ parameters }: { parameters: URLSearchParams }) => parameters.has('tnt');
  const goOn = organization.fail(isRead, 'late', 1);
  await screens.open(order.tenant!);
  await screens.show('Work Orders');
  const count = await screens.workOrders.count();
  await screens.workOrders.filter({ hasText: order.issueType.name }).first().click();
  const details = page.locator('#liDetails');
  await expect(details).toContainText(String(order.id));
  goOn();
  await expect.poll(() => organization.journal.some(isRead)).toBe(true);
  await expect(details).toContainText(String(order.id));
  await page.goBack();
  await expect(screens.workOrders).toHaveCount(count);

  site.stop();
  await page.getByRole('button', { name: 'New Work Order' }).click();
  const form = new NewWorkOrderScreen(page);
  await form.choose('ISSUE TYPE', 'Lights Out');
  const [contact] = order.tenant!.contacts;
  await form.choose('CONTACT', contact!.name);
  await form.choose('SUITE', `Floor ${contact!.suite.floor}, Suite ${contact!.suite.name}`);
  await form.details.fill('Above the desk');
  await form.create();
  await expect(screens.workOrders).toHaveCount(count + 1);
  const row = screens.workOrders.first();
  await expect(row).toHaveText(/Lights Out.*Waiting to be sent/s);
  await page.goBack();
  const listed = screens.rows.filter({ hasText: order.tenant!.name });
  await expect(listed).toContainText(`${count + 1} work order`);
  await screens.open(order.tenant!);
  await screens.show('Work Orders');
  await site.returnTo(page);
  const created = () =>
    [...organization.workOrders.values()].find(({ details }) => details === 'Above the desk');
  await expect.poll(() => created()?.tenant).toBe(order.tenant);
  await expect(screens.workOrders.filter({ hasText: 'Waiting' })).toHaveCount(0);
  await expect(screens.workOrders).toHaveCount(count + 1);
  // The device knows it by its number, too, before anybody has looked at it.
  const { id } = created()!;
  await expect.poll(async () => Object.keys(await stored(page, `_${id}`))).not.toEqual([]);
  site.stop();
  await screens.workOrders.filter({ hasText: 'Lights Out' }).click();
  await expect(details).toContainText(`#${id}`);
});
