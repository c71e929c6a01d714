/** The time of a working day: whatever becomes of phone and network, it is counted once, and for the right one. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkClock } from './screens/work-clock.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';
const MORNING = new Date('2027-03-01T08:00:00');

/** What the user has acknowledged in buildings that track time. */
function timed(organization: Organization, user = TECH) {
  return organization
    .workOrdersOf(user)
    .filter(
      ({ acknowledgedAt, building, status }) =>
        acknowledgedAt && building.id % 4 === 0 && status === 'Open',
    );
}

async function logIn(page: Page): Promise<void> {
  await new LoginScreen(page).logInOnNewPhone(TECH);
}

/**
 * Call this only while a clock runs: it counts on the dialog that announces the pause.
 */
async function logOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await answer(page, 'Your running clock will be paused.');
}

test('a clock stands still from when the phone was killed, or runs on if the user worked on', async ({
  site,
}, testInfo) => {
  const [order] = timed(site.organization);
  const phone = new Phone(testInfo.outputPath('phone'));
  // The blank page gives the fake clock a place to be installed before any of the client's code
  // has read the time.
  let page = await phone.open('about:blank');
  await page.clock.install({ time: MORNING });
  await page.goto(site.address);
  await logIn(page);
  await new WorkOrderScreens(page).openList('My Work Orders');
  await new WorkOrderScreens(page).row(order!).click();
  await new WorkClock(page).tap('Start Work');
  await expect(new WorkClock(page).pane).toContainText('Logging time');
  await page.clock.runFor('40:00');
  await expect(new WorkClock(page).pane).toContainText('00:40');
  await phone.kill();

  page = await phone.open('about:blank');
  await page.clock.install({ time: MORNING.getTime() + 3 * 3_600_000 });
  await page.goto(site.address);
  // The clock started at 08:00 and the phone is opened again at 11:00. Only about 40 minutes had
  // been counted when it was killed; "Count It" adds the gap, which makes about three hours. The
  // seconds that the test itself takes may tip the reading either way, hence 02:5x or 03:0x.
  await answer(page, /closed at 08:\d\d AM on 03\/01\/2027.*paused at 00:\d\d/s, 'Count It');
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order!)).toContainText('Timer Running');
  await screens.row(order!).click();
  await expect(new WorkClock(page).pane).toContainText(/02:5\d|03:0\d/);
  await phone.close();
});

test('a log-out pauses the clock, and another user has a day of their own', async ({
  page,
  site,
}) => {
  const [order] = timed(site.organization);
  const [others] = timed(site.organization, MANAGER);
  const screens = new WorkOrderScreens(page);
  const clock = new WorkClock(page);
  await page.clock.install({ time: MORNING });
  await page.goto('/');
  await logIn(page);
  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await clock.tap('Start Work');
  await page.clock.runFor('20:00');
  await logOut(page);

  await new LoginScreen(page).logInFirst(MANAGER);
  await screens.openList('My Work Orders');
  await screens.row(others!).click();
  await clock.tap('Start Work');
  await expect(clock.pane).toContainText('Logging time');
  // This hour must not reach the first user's clock: below it still has to read 00:20, not 01:20.
  await page.clock.runFor('01:00:00');
  await logOut(page);

  await new LoginScreen(page).logIn(TECH);
  await screens.openList('My Work Orders');
  await expect(screens.row(order!)).toContainText('Timer Paused');
  await screens.row(order!).click();
  await expect(clock.pane).toContainText('00:20');
});

test('a clock that runs on a work order which the office has removed holds nobody up', async ({
  page,
  context,
  site,
}) => {
  const [order, next] = timed(site.organization);
  const screens = new WorkOrderScreens(page);
  const clock = new WorkClock(page);
  await page.clock.install({ time: MORNING });
  await page.goto('/');
  await logIn(page);
  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await clock.tap('Start Work');
  await expect(clock.pane).toContainText('Logging time');
  await context.setOffline(true);
  // Removed while the phone is offline, so the client goes on counting for 20 minutes and learns
  // of it only when the network returns.
  site.organization.removeWorkOrder(order!.id);
  await page.clock.runFor('20:00');
  await context.setOffline(false);
  await expect(clock.pane).toContainText('Its hours can’t be committed any more');
  await logOut(page);

  await new LoginScreen(page).logIn(TECH);
  await screens.openList('My Work Orders');
  await screens.row(next!).click();
  await clock.tap('Start Work');
  await expect(clock.pane).toContainText('Logging time');
});

test('hours committed in a basement are on the server once, as they were corrected', async ({
  page,
  site,
}) => {
  const { organization } = site;
  // Without an arrival so far, starting work has to report one as well. That is the
  // `submitArrival` expected at the end.
  const order = timed(organization).find(({ arrivedAt }) => !arrivedAt)!;
  const screens = new WorkOrderScreens(page);
  const clock = new WorkClock(page);
  await page.clock.install({ time: MORNING });
  await page.goto('/');
  await logIn(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await expect(clock.pane).toBeVisible();
  site.stop();
  await clock.tap('Start Work');
  await page.clock.runFor('50:00');
  await clock.tap('Stop Work');
  await clock.correct(65);
  await clock.tap('Commit');
  await expect(screens.history).toContainText('Commiting recorded time "1.08" pending');
  await expect(page.locator('#liComment')).toContainText('01:05');

  // The server takes the hours but its answer gets lost, so the client has to send them again
  // without knowing that they arrived. If the repetition were applied too, `told` would hold
  // `submitAddLabor` twice.
  organization.fail('submitAddLabor', 'answer lost', 1);
  await site.start();
  await page.clock.runFor('01:10');
  // The 50 minutes counted were corrected to 65, which is 01:05 or 1.08 hours. The server ends up
  // with 1.25, the next full quarter of an hour; the nearest one would have been 1.00.
  await expect(screens.history).toContainText('Added Labor: 1.25 hours');
  const told = organization.journal.filter(
    ({ outcome, parameters }) => outcome === 'applied' && parameters.get('sr') === String(order.id),
  );
  expect(told.map(({ fsbmt }) => fsbmt)).toEqual(['submitArrival', 'submitAddLabor']);
  expect(order.hours).toBe(1.25);
});

test('a phone whose time is set back by a day goes on counting where it was', async ({
  page,
  site,
}) => {
  const [order] = timed(site.organization);
  const screens = new WorkOrderScreens(page);
  const clock = new WorkClock(page);
  await page.clock.install({ time: MORNING });
  await page.goto('/');
  await logIn(page);
  await screens.openList('My Work Orders');
  await screens.row(order!).click();
  await clock.tap('Start Work');
  await expect(clock.pane).toContainText('Logging time');
  // The extra 30 seconds keep the reading away from a change of minute: with the ten seconds below
  // it is 01:30:40, and after another 30 minutes 02:00:40.
  await page.clock.runFor('01:30:30');
  await expect(clock.pane).toContainText('01:30');
  await page.clock.setSystemTime(MORNING.getTime() - 20 * 3_600_000);
  // Setting the system time fires no timers. These ten seconds let the client's own timers run and
  // meet the earlier date, noon of the day before.
  await page.clock.runFor('00:10');
  await expect(clock.pane).toContainText('01:30');
  await page.clock.runFor('30:00');
  await expect(clock.pane).toContainText('02:00');
});

test('two windows show one clock, which runs on when one of them is closed', async ({
  page,
  context,
  site,
}) => {
  const [order, next] = timed(site.organization);
  await page.goto('/');
  await logIn(page);
  const second = await context.newPage();
  await second.goto('/');
  // `as const` keeps each pair a tuple, so that `window` is typed as a page and `shown` as a work
  // order. The second window needs no log-in, since pages of one context share their storage.
  for (const [window, shown] of [
    [page, order],
    [second, next],
  ] as const) {
    const screens = new WorkOrderScreens(window);
    await screens.openList('My Work Orders');
    await screens.row(shown!).click();
  }
  const [here, there] = [new WorkClock(page), new WorkClock(second)];
  // Makes sure that the second window offered a start of its own before the first one took the
  // clock.
  await expect(there.pane).toContainText('Start Work');
  await here.tap('Start Work');
  await expect(there.pane).toContainText('Another timer is running');
  await page.close();

  await there.tap('Switch to Running Timer');
  await expect(there.pane).toContainText('Logging time');
  await there.tap('Pause Work');
  // Leaves the work order that the switch had led to. With its timer paused, a new one may start
  // here.
  await second.goBack();
  await there.tap('Start Work');
  await expect(there.pane).toContainText('Logging time');
});
