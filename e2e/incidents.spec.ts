/** Something has happened in a building: it is reported on the spot, with all who were involved. */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { formatDate } from '../src/core/text/dates.ts';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { IncidentScreens } from './screens/incidents.ts';
import { LoginScreen } from './screens/login.ts';

async function logIn(page: Page, user = 'tech@example.com'): Promise<IncidentScreens> {
  await new LoginScreen(page).logInOnNewPhone(user);
  await page.evaluate(() => navigator.serviceWorker.ready);
  return new IncidentScreens(page);
}

/** What the phones have told of incidents, in its order. */
const told = ({ journal }: Organization) =>
  journal
    .filter(({ name, outcome }) => name.endsWith('Inc') && outcome === 'applied')
    .map(({ fsbmt }) => fsbmt);

const accident = ({ incidents }: Organization) =>
  [...incidents.values()].find(({ type }) => type.name === 'Vehicle Accident')!;

test('an accident in the garage: reported and worked on without a network, over a dead phone, it is one incident in the office', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const before = organization.incidents.size;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  site.stop();

  await screens.openList();
  await screens.begin('One Commerce Plaza', 'Vehicle Accident');
  await expect(page.locator('#divIncNotes')).toContainText('Call 911');
  await screens.fill({ FLOOR: 'P2', LOCATION: 'At the gate' });
  await screens.takePhoto('The gate');
  await screens.takePhoto('The car');
  await screens.tap('Create New Incident');
  await answer(page, 'Please enter a narrative');
  await screens.fill({ NARRATIVE: 'A van hit the gate' });
  await screens.tap('Create New Incident');
  await answer(page, 'Question 1 is required');
  await page.getByLabel('Icy').check();
  await screens.tap('Create New Incident');
  await expect(screens.rows).toHaveCount(before + 1);
  await expect(screens.rows.first()).toContainText('At the gate');

  await screens.rows.first().click();
  await screens.unfold('Persons');
  await screens.tap('Add Person');
  await screens.fill({ NAME: 'Ann Lee', PHONE: '503-555' });
  await screens.tap('Save');
  await answer(page, 'valid Phone number');
  await screens.fill({ PHONE: '503555' });
  await screens.tap('Save');
  await screens.tap('Edit Ann Lee');
  await screens.fill({ NAME: 'Anne Lee' });
  await screens.tap('Save');
  await expect(screens.involved('Persons')).toHaveText(['Anne Lee']);
  await screens.unfold('Autos');
  await screens.tap('Add Auto');
  await screens.fill({ MAKE: 'Coastline', MODEL: 'Van' });
  await screens.tap('Save and Add Another');
  await expect(page.getByLabel('MAKE')).toHaveValue('');
  await screens.fill({ MAKE: 'Meridian', MODEL: 'Coupe' });
  await screens.tap('Save');
  await screens.tap('Delete Coastline Van');
  await answer(page, 'delete this auto', 'Yes');
  await expect(screens.involved('Autos')).toHaveText(['Meridian Coupe']);
  await phone.kill();

  page = await phone.open(site.address);
  expect(organization.incidents.size).toBe(before);
  await site.returnTo(page);
  const created = () => [...organization.incidents.values()].slice(before);
  const sent = [
    'submitNewIncident',
    'updatePersons',
    'updatePersons',
    'updateAutoItems',
    'updateAutoItems',
    'deleteAutoItem',
    'AddDocument',
    'AddDocument',
  ];
  await expect.poll(() => told(organization)).toEqual(sent);
  expect(created()).toMatchObject([
    {
      building: { name: 'One Commerce Plaza' },
      floor: 'P2',
      narrative: 'A van hit the gate',
      documents: [{ notes: 'The gate' }, { notes: 'The car' }],
      persons: [{ values: { FV_P_NAME: 'Anne Lee', FV_P_PHONE: '503555' } }],
      autos: [{ values: { FV_VEHICLE_MAKE: 'Meridian' } }],
    },
  ]);
  const [ground] = created()[0]!.questions;
  expect(ground!.checkboxes.filter(({ selected }) => selected)).toMatchObject([{ title: 'Icy' }]);

  // It is still the same one here.
  screens = new IncidentScreens(page);
  await screens.openList();
  await expect(screens.rows).toHaveCount(before + 1);
  await expect(screens.rows.first()).not.toContainText('Waiting to be sent');
  await screens.rows.first().click();
  await screens.unfold('Persons');
  await expect(screens.involved('Persons')).toHaveText(['Anne Lee']);
  await phone.close();
});

test('what was begun days ago says so, and no word of it gets into what is reported now', async ({
  page,
  site: { organization },
}) => {
  await page.clock.install();
  await page.goto('/');
  const screens = await logIn(page);
  await screens.openList();
  await screens.begin('One Commerce Plaza', 'Vehicle Accident');
  await screens.fill({ FLOOR: 'P2' });
  await page.getByRole('button', { name: 'Menu' }).click();

  const later = new Date(Date.now() + 3 * 24 * 60 * 60 * 1000);
  await page.clock.setSystemTime(later);
  await screens.openList();
  await screens.tap('New Incident');
  await expect(page.getByText(/^Begun \d+\/\d+, \d+:\d\d [AP]M/)).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'FLOOR' })).toHaveValue('P2');
  await screens.tap('Start Anew');
  await answer(page, 'has not been saved', 'Yes');
  await expect(page.getByText('Begun')).toHaveCount(0);
  await expect(page.getByRole('textbox', { name: 'FLOOR' })).toHaveValue('');
  await expect(page.locator('#divDateOccurredInc2')).toContainText(formatDate(later));
  await screens.tap('Back');

  await screens.rows.filter({ hasText: 'Vehicle Accident' }).click();
  await screens.unfold('Persons');
  await screens.tap('Add Person');
  await screens.fill({ NAME: 'Al', ID: 'X-1', NOTES: 'Left the scene' });
  await screens.tap('Back');
  await answer(page, 'has not been saved', 'Yes');
  await screens.tap('Add Person');
  await screens.fill({ NAME: 'Betty' });
  await screens.tap('Save');
  await expect
    .poll(() => accident(organization).persons.map(({ values }) => values))
    .toContainEqual(expect.objectContaining({ FV_P_NAME: 'Betty', FV_P_ID_NUMBER: '' }));
});

test('a notification leads to an incident, where the office and the user change it side by side', async ({
  page,
  site: { organization },
}) => {
  await page.goto('/');
  const screens = await logIn(page);
  const incident = accident(organization);
  const involve = (...names: string[]) =>
    organization.changeIncident(incident.id, (one) => {
      one.persons = names.map((name) => ({
        id: 900 + name.length,
        values: { FV_P_NAME: name, FV_P_TYPE: '7', FV_P_DOB: 'about 1960' },
      }));
    });
  involve('Ann', 'Bertram');
  await page.goto(`/?boType=inc&boId=${incident.id}`);
  await expect(screens.top).toContainText(incident.narrative);
  await page.getByLabel('CASE NUMBER').fill('C-17');

  // Their type and their birth date are none that the form offers.
  await screens.unfold('Persons');
  await screens.tap('Edit Bertram');
  await screens.fill({ CITY: 'Salem' });
  involve('Bertram');
  await screens.tap('Save');
  await expect.poll(() => incident.persons).toHaveLength(1);
  await expect
    .poll(() => incident.persons[0]!.values)
    .toMatchObject({
      FV_P_NAME: 'Bertram',
      FV_P_CITY: 'Salem',
      FV_P_TYPE: '7',
      FV_P_DOB: 'about 1960',
    });
  await expect(screens.involved('Persons')).toHaveText(['Bertram']);

  // What was typed elsewhere has stayed, and takes back nothing that the office has entered.
  organization.changeIncident(incident.id, (one) => (one.supervisor = 'Mr. Grant'));
  await page.goto(`/?boType=inc&boId=${incident.id}`);
  await expect(page.getByLabel('SUPERVISOR')).toHaveValue('Mr. Grant');
  await expect(page.getByLabel('CASE NUMBER')).toHaveValue('C-17');
  await screens.fill({ 'ADD TO NARRATIVE': 'Insurance is told' });
  await screens.tap('Save Details');
  await expect(screens.top).toContainText('Insurance is told');
  expect(incident).toMatchObject({ caseNumber: 'C-17', supervisor: 'Mr. Grant', isCritical: true });
  await page.goBack();
  await expect(screens.rows.first()).toBeVisible();
});

test.describe('with one building', () => {
  test.use({ organizationOptions: { buildings: 1 } });

  test('who decides when to refresh finds its incidents without a network, and is told of other changes', async ({
    page,
    context,
    site: { organization },
  }) => {
    await page.goto('/');
    const screens = await logIn(page, 'ondemand@example.com');
    await context.setOffline(true);
    await page.reload();
    await screens.openList();
    await expect(screens.rows).toHaveCount(organization.incidents.size);
    await expect(page.locator('#incFilterList select')).toHaveCount(0);
    await screens.rows.last().click();
    await expect(screens.top).toBeVisible();
    await screens.tap('Back');

    await context.setOffline(false);
    organization.changeIncident(accident(organization).id, (one) => (one.location = 'Roof'));
    await page.getByRole('button', { name: 'Refresh' }).click();
    await expect(screens.rows.filter({ hasText: 'Roof' })).toHaveCount(1);
  });
});

test('what is said of a person gets into no log, no mail and no address', async ({
  page,
  site: { organization },
}) => {
  const addresses: string[] = [];
  page.on('request', (request) => addresses.push(request.url()));
  await page.goto('/');
  const screens = await logIn(page);
  const settings = page.getByRole('navigation').getByRole('button', { name: 'Settings' });
  await settings.click();
  await page.getByLabel('Debugging', { exact: true }).check();
  await page.getByRole('navigation').getByRole('button', { name: 'Menu' }).click();

  await screens.openList();
  await screens.rows.filter({ hasText: 'Vehicle Accident' }).click();
  await screens.unfold('Persons');
  await screens.tap('Add Person');
  await screens.fill({ NAME: 'Zora Quimby', ID: 'QX-4471' });
  await page.getByLabel('DATE OF BIRTH').fill('1961-04-12');
  await screens.tap('Save');
  await expect(screens.history).toContainText('Added party: Zora Quimby');
  await expect.poll(() => told(organization)).toEqual(['updatePersons']);

  await settings.click();
  await page.getByRole('button', { name: 'View Queue' }).click();
  await page.getByRole('button', { name: 'Background Actions' }).click();
  async function readLog(): Promise<string> {
    const attached = page.waitForEvent('download');
    await page.getByRole('button', { name: 'Send Cache' }).click();
    return readFile(await (await attached).path(), 'utf8');
  }
  // Read anew, the record comes with the server's reply, too.
  await expect.poll(readLog).toContain('Added party: ****');
  const log = await readLog();
  expect(log).toContain('FV_P_NAME=****');
  for (const secret of ['Quimby', '04/12/1961', '04%2F12', 'QX-4471']) {
    expect(log).not.toContain(secret);
    expect(addresses.join(' ')).not.toContain(secret);
  }
});
