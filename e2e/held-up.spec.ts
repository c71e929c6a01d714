/** A network that carries everything but photos: what waits for them isn't closed, and its author hears of it. */
import type { Page } from '@playwright/test';
import { runUntil } from './clock.ts';
import { expect, test } from './journey.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { PMTaskScreens } from './screens/pm-tasks.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { underWay } from './under-way.ts';

const TECH = 'tech@example.com';
/** A building that has no work clock. */
const UNTIMED = 1202;

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

const toMenu = (page: Page) =>
  page.getByRole('navigation').getByRole('button', { name: 'Menu' }).click();

async function takePhoto(page: Page, ...[suffix, comment]: ['WO' | 'PM' | 'Insp', string]) {
  const photos = new PhotoScreens(page, suffix);
  await photos.take(comment);
  await photos.save();
}

test('who has closed records hears after an hour, once, for which photos they wait', async ({
  page,
  context,
  site: { organization },
}) => {
  const order = underWay(organization, TECH, 'Leak', UNTIMED);
  const task = organization
    .pmTasksOf(TECH)
    .find(({ name, building }) => /Boiler/.test(name) && building.id % 4 > 0)!;
  const plant = organization.inspectionsOf(TECH).find(({ name }) => /Plant Room/.test(name))!;
  organization.changeInspection(plant.id, (one) => {
    one.building = organization.buildings.get(UNTIMED)!;
  });
  let uploads = 0;
  const mend = organization.fail(
    ({ parameters }) => parameters.get('fsbmt') === 'AddDocument' && (uploads += 1) > 0,
    'no connection',
  );
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
  await context.setOffline(true);

  const orders = new WorkOrderScreens(page);
  await orders.openList('My Work Orders');
  await orders.row(order).click();
  await takePhoto(page, 'WO', 'The new pipe');
  await orders.openClosing();
  await page.getByLabel('HOURS').fill('1');
  await page.getByLabel('WORK SUMMARY').fill('New pipe');
  await orders.tap('Close Task');
  await expect(orders.row(order)).toHaveCount(0);

  await toMenu(page);
  const tasks = new PMTaskScreens(page);
  await tasks.openList('My PM Tasks');
  await tasks.open(task);
  await tasks.tick('Done', 'Done', 'Done');
  await tasks.saveSteps();
  await takePhoto(page, 'PM', 'The flame');
  await tasks.addLabor('1');
  await expect(tasks.history).toContainText('Added Labor');
  await tasks.complete('Checked');
  await expect(tasks.rows.first()).toBeVisible();

  await toMenu(page);
  const inspections = new InspectionScreens(page);
  await inspections.openList();
  await inspections.open(plant);
  await inspections.openQuestions(plant.sections[0]!.name);
  await inspections.tap('Pass All');
  await takePhoto(page, 'Insp', 'The pump');
  await inspections.addLabor('1');
  await expect(inspections.history).toContainText('Added Labor');
  await inspections.tap('Complete Inspection');
  await expect(inspections.rows.first()).toBeVisible();

  await context.setOffline(false);
  await runUntil(page, async () => expect(uploads).toBeGreaterThan(2));
  const dialog = page.getByRole('alertdialog');
  await expect(dialog).toHaveCount(0);
  await page.clock.fastForward('59:00');
  await untilDialog(page);
  await expect(dialog).toContainText(
    [
      `Not closed yet: work order ${order.id}. It waits for your photo “The new pipe”.`,
      `Not completed yet: PM task ${task.id}. It waits for your photo “The flame”.`,
      `Not completed yet: inspection “${plant.name}”. It waits for your photo “The pump”.`,
    ].join('\n'),
  );
  await answer(page, 'Nothing is lost', 'Show');
  await expect(page.locator('#pageQueueList')).toContainText(`Photo for work order ${order.id}`);

  await page.goto('/');
  const before = uploads;
  await page.clock.fastForward('02:00:00');
  await runUntil(page, async () => expect(uploads).toBeGreaterThan(before + 3));
  await expect(dialog).toHaveCount(0);
  mend();
  const states = () => [order, task, plant].map(({ status }) => status);
  await runUntil(page, async () => expect(states()).toEqual(['Closed', 'Completed', 'Completed']));
});
