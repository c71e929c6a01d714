/** Nothing holds up what could go, and nothing that waits takes back what the office has entered since. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { IncidentScreens } from './screens/incidents.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page, user = TECH): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).logInFirst(user);
  await answer(page, 'This version');
}

/** Opens one that the technician has arrived at: it takes comments. */
async function openOrder(page: Page, organization: Organization): Promise<WorkOrderScreens> {
  const screens = new WorkOrderScreens(page);
  const orders = organization.workOrdersOf(TECH);
  await screens.openList('My Work Orders');
  await screens
    .row(orders.find(({ arrivedAt, status }) => arrivedAt && status === 'Open')!)
    .click();
  return screens;
}

const comments = ({ journal }: Organization) =>
  journal
    .filter(({ fsbmt, outcome }) => fsbmt === 'submitComment' && outcome === 'applied')
    .map(({ parameters }) => parameters.get('comment')!.trim());

test('after a restart work goes out although nobody can log in', async ({ page, site }) => {
  const { organization } = site;
  await logIn(page);
  const screens = await openOrder(page, organization);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await screens.comment('Valve is shut');
  await expect(screens.history).toContainText('Valve is shut');

  await page.goto('about:blank');
  organization.fail('login', { status: 500 });
  await site.start();
  await page.goto('/');
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  const logins = organization.journal.filter(({ name }) => name === 'login');
  expect(logins.map(({ outcome }) => outcome)).toEqual(['answered', 'failed']);
});

test('a change that waited takes nothing back when the server can’t say at first what there is', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await logIn(page);
  const screens = new IncidentScreens(page);
  const incident = [...organization.incidents.values()].at(-1)!;
  await page.goto(`/?boType=inc&boId=${incident.id}`);
  await expect(screens.top).toContainText(incident.narrative);
  site.stop();
  await screens.fill({ LOCATION: 'Lobby' });
  await screens.tap('Save Details');
  await expect(screens.history).toContainText('pending');

  organization.changeIncident(incident.id, (one) => {
    one.caseNumber = 'C-17';
    one.policeFile = 'P-4';
  });
  let isAsked = false;
  organization.fail(
    ({ name, parameters }) =>
      name === 'IncidentList' && parameters.get('sr') === String(incident.id) && (isAsked = true),
    { status: 503 },
    1,
  );
  await site.returnTo(page);
  await expect.poll(() => isAsked).toBe(true);
  await expect(async () => {
    await page.clock.runFor('00:30');
    expect(incident.location).toBe('Lobby');
  }).toPass();
  expect(incident).toMatchObject({ caseNumber: 'C-17', policeFile: 'P-4' });
});
