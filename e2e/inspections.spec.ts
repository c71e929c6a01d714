/** Inspections: on the phone with all their sections, worked on in a basement, and begun there. */
import type { Page } from '@playwright/test';
import type { Inspection } from '../standin/data/inspections/inspections.ts';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { Inbox } from './screens/inbox.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { WorkClock } from './screens/work-clock.ts';
import { accepted } from './accepted.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page): Promise<InspectionScreens> {
  await new LoginScreen(page).logInOnNewPhone(TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  return new InspectionScreens(page);
}

const own = (organization: Organization, kind: Inspection['kind']) =>
  organization.inspectionsOf(TECH).find((one) => one.kind === kind)!;

test('in a basement an inspection opens with all its sections, and work on it arrives once and in order', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const [plant, walk] = [own(organization, 'equipment'), own(organization, 'dynamic')];
  await page.goto('/');
  const screens = await logIn(page);
  await context.setOffline(true);
  await page.reload();

  await screens.openList();
  await screens.open(walk);
  await screens.tap('Start Inspection');
  await screens.openSection('Floor 1', 'Main Lobby');
  await expect(page.getByText('Door and lock')).toBeVisible();
  await screens.tap('Back');
  await screens.tap('Back');
  await expect(page.getByRole('button', { name: 'Continue Inspection' })).toBeVisible();
  await screens.tap('Back');

  // Its building has time tracked.
  await screens.open(plant);
  await expect(page.locator('#liInspQuestions')).toHaveCount(0);
  const clock = new WorkClock(page, 'Insp');
  await clock.tap('Start Work');
  await expect(page.locator('#liInspQuestions')).toBeVisible();
  await clock.tap('Stop Work');
  await clock.correct(40);
  await clock.tap('Commit');
  await screens.addLabor('1.5');
  await expect(screens.history).toContainText('Added Labor: 1.5');
  await screens.addMaterial(plant.building.materials[0]!.name);
  await expect(screens.history).toContainText(`${plant.building.materials[0]!.name} x 1`);
  const photos = new PhotoScreens(page, 'Insp');
  await photos.take('Leaking seal');
  await photos.save();
  await expect(screens.history).toContainText('Leaking seal');
  expect(accepted(organization, plant)).toEqual([]);

  await context.setOffline(false);
  await expect
    .poll(() => accepted(organization, plant))
    .toEqual(['submitAddLabor', 'submitAddLabor', 'submitAddMaterial', 'AddDocument']);
  expect(plant).toMatchObject({
    timed: { recorded: 0.67, billable: 0.67 },
    documents: [{ notes: 'Leaking seal' }],
  });
});

test('an inspection made without a network outlasts a dead phone, and is one in the office', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const before = organization.inspections.size;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  site.stop();
  await screens.openList();
  await screens.create('Monthly Fire Safety Walk', 'Walk after the storm');
  await expect(screens.title).toContainText('Walk after the storm');
  await screens.openQuestions('Alarms & Extinguishers');
  await expect(page.getByText('Panel shows no trouble')).toBeVisible();
  await phone.kill();

  page = await phone.open(site.address);
  screens = new InspectionScreens(page);
  const inbox = new Inbox(page);
  await inbox.openTasks();
  await inbox.tasks.filter({ hasText: 'Walk after the storm' }).click();
  await expect(screens.title).toContainText('Walk after the storm');
  await screens.addLabor('1');
  expect(organization.inspections.size).toBe(before);

  await site.returnTo(page);
  await expect.poll(() => organization.inspections.size).toBe(before + 1);
  const made = [...organization.inspections.values()].at(-1)!;
  await expect.poll(() => made.hours).toBe(1);
  await expect(page.locator('#inspDetailsList')).toContainText('Open');
  await inbox.openTasks();
  await inbox.task(made).click();
  await expect(screens.title).toContainText('Walk after the storm');
  await phone.close();
});

test('an inspection that the server can’t give keeps nobody from the others, their own and all', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const mine = organization.inspectionsOf(TECH);
  const [lost] = mine;
  const others = [...organization.inspections.values()].filter((one) => !mine.includes(one));
  const restore = organization.fail(
    ({ name, parameters }) =>
      name === 'InspectionsList' && parameters.get('sr') === String(lost!.id),
    { status: 500 },
  );
  await page.goto('/');
  const screens = await logIn(page);
  await screens.openList();
  await expect(screens.rows).toHaveCount(mine.length);
  restore();
  await screens.show('All Inspections');
  await expect(screens.rows).toHaveCount(mine.length + others.length);
  await screens.open(others.find(({ kind }) => kind === 'classic')!);
  await screens.tap('Back');
  await expect(screens.rows).toHaveCount(mine.length + others.length);
  await screens.show('My Inspections');
  await expect(screens.rows).toHaveCount(mine.length);
  await screens.open(lost!);
  await expect(page.locator('#liInspQuestions')).toBeVisible();

  // One with sections is there as soon as the office has made it.
  await screens.tap('Back');
  await screens.show('All Inspections');
  await screens.create('Quarterly Suite Walk', 'Walk before the audit');
  await expect(screens.rows.filter({ hasText: 'Walk before the audit' })).toBeVisible();
});
