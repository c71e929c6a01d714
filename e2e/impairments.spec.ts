/** A building's system is out of service: recorded at the valve, without a network, and everybody told. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { ImpairmentScreens } from './screens/impairments.ts';
import { LoginScreen } from './screens/login.ts';

async function logIn(page: Page): Promise<ImpairmentScreens> {
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
  return new ImpairmentScreens(page);
}

const told = ({ journal }: Organization) =>
  journal
    .filter(({ name, outcome }) => name === 'UpdateImpairment' && outcome === 'applied')
    .map(({ fsbmt }) => fsbmt);

/** Every third building has hours in which it is open. */
const building = ({ buildings }: Organization, hasHours: boolean) =>
  [...buildings.values()].find(({ id }) => (id % 3 === 0) === hasHours)!.name;

test('an impairment made without a network survives a kill, and arrives with all that became of it', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const before = organization.impairments.size;
  // Far west of the server.
  const phone = new Phone(testInfo.outputPath('phone'), 'Pacific/Honolulu');
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();

  await screens.openList();
  await screens.begin(building(organization, false), 'Sprinkler System', 'Sprinklers of floor 2');
  await screens.plan(new Date(), 2);
  await screens.tryTo('Create Impairment');
  await answer(page, 'notify every key contact');
  expect(await screens.notifyAll('create')).toBe(2);
  await screens.tap('Create Impairment');
  // There is another one in the building.
  await expect(screens.rows).toHaveCount(2);
  await expect(screens.rows.first()).toContainText('Waiting to be sent');
  await phone.kill();

  page = await phone.open(site.address);
  screens = new ImpairmentScreens(page);
  await screens.openList();
  await screens.rows.first().click();
  await screens.extend(1);
  await screens.notifyAll('extend');
  await screens.tap('Extend');
  await expect(screens.details).toContainText('3:00 hours');
  await screens.comment('Contractor is here');
  await expect(screens.comments).toContainText('Contractor is here');
  await screens.restore();
  await expect(screens.rows).toHaveCount(1);
  expect(organization.impairments.size).toBe(before);

  await site.returnTo(page);
  const sent = ['saveImpair', 'extendImpairent', 'submitAddImpairmentComment', 'resolveImpairment'];
  await expect.poll(() => told(organization)).toEqual(sent);
  expect([...organization.impairments.values()].slice(before)).toMatchObject([
    { system: 'Sprinklers of floor 2', duration: 180, status: 'Restored' },
  ]);
  await screens.show('Restored');
  await expect(screens.rows.first()).not.toContainText('Waiting to be sent');
  await phone.close();
});

test('what the office says of an impairment and what is done here are both there', async ({
  page,
  site: { organization },
}) => {
  // Who has to be told stays known whatever comes in place of it.
  await page.goto('/');
  const screens = await logIn(page);
  organization.fail('getImpairmentTypes', { page: '<html>Maintenance</html>' });
  const name = building(organization, false);
  const impairment = [...organization.impairments.values()].find(
    (one) => one.building.name === name && one.status === 'Open',
  )!;
  await screens.openList();
  await screens.rows.filter({ hasText: name }).first().click();
  await expect(screens.details).toContainText(impairment.system);
  organization.changeImpairment(impairment.id, ({ comments }) => {
    comments.unshift({ details: 'Contractor is late', at: Date.now(), by: 'Diane Whitaker' });
  });
  await screens.extend(1);
  await screens.tryTo('Extend');
  await answer(page, 'notify every key contact');
  await screens.notifyAll('extend');
  await screens.tap('Extend');
  await expect(screens.details).toContainText('Extended');
  await expect(page.getByRole('button', { name: 'Extend', exact: true })).toBeFocused();
  await expect(screens.comments).toContainText('Contractor is late');
  await expect.poll(() => told(organization)).toEqual(['extendImpairent']);
  expect(impairment.duration % 60).toBe(0);
});

test('a half-filled form waits while its task is looked for, and closed hours are asked about', async ({
  page,
  site: { organization },
}) => {
  await page.goto('/');
  const screens = await logIn(page);
  await screens.openList();
  await screens.begin(building(organization, true), 'Other', 'Generator');
  await page.getByText('Linked Tasks').click();
  await screens.tap('Link Task');
  await page.locator('#pmli_0').click();
  await page.locator('#btnLinkTaskPM').click();
  const task = page.locator('#linkedTasksSectionImpCreate');
  await task.click();
  await expect(page.locator('#pagePMEdit')).toBeVisible();
  await page.locator('#btnBackToPMList').click();
  await expect(page.getByLabel('SYSTEMS')).toHaveValue('Generator');

  const night = new Date();
  night.setDate(night.getDate() + 1);
  night.setHours(20, 0, 0, 0);
  await screens.plan(night, 2);
  await screens.tap('Create Impairment');
  await answer(page, 'beyond building operating hours', 'Cancel');
  await expect(page.getByLabel('SYSTEMS')).toHaveValue('Generator');
  expect(told(organization)).toEqual([]);
  await screens.tap('Create Impairment');
  await answer(page, 'beyond building operating hours', 'OK');
  await expect(screens.rows).toHaveCount(1);
  await expect.poll(() => told(organization)).toEqual(['saveImpair', 'saveLinkedTask']);
});
