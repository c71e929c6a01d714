/** Preventive maintenance: done in a plant room without a network, handed on, and looked for. */
import type { Page } from '@playwright/test';
import type { PMTask } from '../standin/data/records.ts';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { Inbox } from './screens/inbox.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { PMTaskScreens } from './screens/pm-tasks.ts';
import { WorkClock } from './screens/work-clock.ts';
import { accepted } from './accepted.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page, user = TECH): Promise<PMTaskScreens> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(user);
  return new PMTaskScreens(page);
}

/** A boiler to be checked, in a building that tracks time or doesn't. */
const boiler = (organization: Organization, isTimed: boolean): PMTask =>
  organization
    .pmTasksOf(TECH)
    .find(({ name, building }) => /Boiler/.test(name) && (building.id % 4 === 0) === isTimed)!;

test('a task done without a network arrives whole, and in its order', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const task = boiler(organization, false);
  const screens = await logIn(page);
  await screens.openList('My PM Tasks');
  await screens.open(task);
  await context.setOffline(true);

  await screens.tick('Done', 'Done', 'N/A');
  await screens.saveSteps();
  await expect(screens.history).toContainText('Save steps pending');
  await screens.read('Stack temperature', '470');
  await screens.saveReadings();
  await answer(page, 'You have an out of range meter reading.', 'OK');
  await expect(screens.history).toContainText('Save readings pending');
  await screens.comment('Burner runs hot');
  await expect(screens.history).toContainText('Burner runs hot');
  const photos = new PhotoScreens(page, 'PM');
  await photos.take('Flame');
  await photos.saveAndTakeMore();
  await photos.takeNext('Gauge');
  await photos.save();
  await screens.addLabor('1.5');
  await expect(screens.history).toContainText('Added Labor');
  await screens.complete('Checked, burner to be adjusted');
  // Their organization wants to hear it once more before the end.
  await answer(page, 'You have an out of range meter reading.', 'OK');
  await expect(screens.rows.first()).toBeVisible();
  await expect(screens.row(task)).toHaveCount(0);
  expect(accepted(organization, task)).toEqual([]);

  await context.setOffline(false);
  await expect
    .poll(() => accepted(organization, task))
    .toEqual([
      'submitSaveSteps',
      'submitSaveReadings',
      'submitComment',
      'submitAddLabor',
      'AddDocument',
      'AddDocument',
      'submitCommentandComplete',
    ]);
  expect(task).toMatchObject({
    status: 'Completed',
    steps: [{ state: 'done' }, { state: 'done' }, { state: 'not applicable' }],
    hours: 1.5,
    documents: [{ notes: 'Flame' }, { notes: 'Gauge' }],
  });
  expect(task.readings.find(({ text }) => text === 'Stack temperature')!.value).toBe('470');
});

test('where time is tracked, the clock opens the work and the way to its end', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const task = boiler(organization, true);
  const screens = await logIn(page);
  await screens.openList('My PM Tasks');
  await screens.open(task);
  await context.setOffline(true);
  const end = page.getByRole('button', { name: 'Save & Complete' });
  await expect(page.locator('#liPMSteps')).toHaveCount(0);
  await expect(end).toBeDisabled();

  const clock = new WorkClock(page, 'PM');
  await clock.tap('Start Work');
  await screens.tick('Done', 'Done', 'Done');
  await screens.saveSteps();
  await clock.tap('Stop Work');
  await clock.correct(40);
  await expect(end).toBeDisabled();
  await clock.tap('Commit');
  await screens.complete('All in order');
  await expect(screens.row(task)).toHaveCount(0);
  await context.setOffline(false);
  await expect
    .poll(() => accepted(organization, task))
    .toEqual(['submitSaveSteps', 'submitAddLabor', 'submitCommentandComplete']);
  const labor = organization.journal.find(({ fsbmt }) => fsbmt === 'submitAddLabor')!;
  expect(labor.parameters.get('timeTrackingOrigHrs')).toBe('0.67');
});

test('a manager hands a task on and takes it back: it is among their own once', async ({
  page,
  site,
}) => {
  const user = 'manager@example.com';
  const { organization } = site;
  const task = organization.pmTasksOf(user).find(({ building }) => building.id % 4 !== 0)!;
  const own = organization.pmTasksOf(user).length;
  const screens = await logIn(page, user);
  const inbox = new Inbox(page);
  await screens.openList('My PM Tasks');
  await screens.open(task);
  await screens.assign('Marcus Hale');
  await expect(screens.rows).toHaveCount(own - 1);
  await expect.poll(() => task.assignee!.name).toBe('Marcus Hale');
  await screens.tap('Back');

  await page.getByRole('button', { name: 'PM by Assignee' }).click();
  await page.locator('#pmList_BOFILTER_assigneeId').selectOption('Marcus Hale');
  await screens.open(task);
  await screens.assign('Diane Whitaker');
  await inbox.openTasks();
  await expect(inbox.task(task)).toHaveCount(1);
  await page.getByRole('button', { name: 'Menu' }).click();
  await screens.openList('My PM Tasks');
  await expect(screens.rows).toHaveCount(own);
  await expect(screens.row(task)).toHaveCount(1);
});

test('who has looked for some of their tasks finds all of them in the basement', async ({
  page,
  context,
  site,
}) => {
  const own = site.organization.pmTasksOf(TECH);
  const { building } = own[0]!;
  const here = own.filter((task) => task.building === building);
  const screens = await logIn(page);
  await screens.openList('My PM Tasks');
  await expect(screens.rows).toHaveCount(own.length);
  await page.locator('#pmList_BOFILTER_buildingId').selectOption(building.name);
  await expect(screens.rows).toHaveCount(here.length);

  await context.setOffline(true);
  await page.reload();
  await screens.openList('My PM Tasks');
  await expect(screens.rows).toHaveCount(own.length);
  await context.setOffline(false);
});

test('a task whose building could not be had waits with its end until the network is back', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const task = boiler(organization, false);
  const restore = organization.fail(
    ({ name, parameters }) =>
      name === 'GetBuildingList' && parameters.get('id_site') === String(task.building.id),
    'no connection',
  );
  const screens = await logIn(page);
  await screens.openList('My PM Tasks');
  await context.setOffline(true);
  await screens.open(task);
  await screens.tick('Done', 'Done', 'Done');
  await screens.saveSteps();
  await screens.addLabor('1');
  await expect(page.locator('#pmEnd')).toContainText('as soon as there is a network');
  restore();
  await context.setOffline(false);
  await screens.complete('All in order');
  await expect.poll(() => task.status).toBe('Completed');
});
