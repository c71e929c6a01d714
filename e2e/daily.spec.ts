/** A client that stays open from one day to the next. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const DAY = 24 * 3_600_000;

async function logIn(page: Page): Promise<WorkOrderScreens> {
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInFirst(TECH);
  await answer(page, 'This version');
  return new WorkOrderScreens(page);
}

/** The phone lay in a drawer; now the user takes it out. */
async function comeBack(page: Page, days: number): Promise<void> {
  await page.clock.fastForward(days * DAY);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
}

const logIns = ({ journal }: Organization) => journal.filter(({ name }) => name === 'login').length;

test('who is refused while they type finds their words again after the next log-in', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const screens = await logIn(page);
  const order = organization.workOrdersOf(TECH).find(({ arrivedAt }) => arrivedAt)!;
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await page.getByText('Add Comment').first().click();
  const comment = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  await comment.fill('Half a sent');

  organization.changePassword(TECH, 'new');
  await comeBack(page, 1);
  await answer(page, 'The username or password is not correct.');
  await new LoginScreen(page).logIn(TECH, 'new');
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await expect(comment).toHaveValue('Half a sent');
});

test('an upgrade is offered after a log-in, and again a week after it was put off', async ({
  page,
  site,
  context,
}) => {
  const { organization } = site;
  await logIn(page);
  organization.offerUpgrade({ message: 'Version 5 is here', link: `${site.address}/config.json` });
  await comeBack(page, 1);
  await answer(page, 'Version 5 is here', 'Remind me later');

  const before = logIns(organization);
  await comeBack(page, 6);
  await expect.poll(() => logIns(organization)).toBe(before + 1);
  await comeBack(page, 1);
  await expect(page.getByRole('alertdialog')).toContainText('Version 5 is here');
  expect(logIns(organization)).toBe(before + 2);
  const opened = context.waitForEvent('page');
  await answer(page, 'Version 5 is here', 'Download');
  expect((await opened).url()).toContain('config.json');
});
