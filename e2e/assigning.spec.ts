/** Work that changes hands: who gets it finds it on their phone, and can write back. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Inbox } from './screens/inbox.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';

async function logIn(page: Page, user: string): Promise<WorkOrderScreens> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(user);
  return new WorkOrderScreens(page);
}

const underWay = (organization: Organization, user: string) =>
  organization
    .workOrdersOf(user)
    .find(({ arrivedAt, status, building }) => arrivedAt && status === 'Open' && building.id % 4)!;

test('a manager gives a work order to a technician, who writes back, and takes it again', async ({
  page,
  browser,
  site,
}) => {
  const { organization } = site;
  const order = underWay(organization, MANAGER);
  const manager = await logIn(page, MANAGER);
  const inbox = new Inbox(page);
  await expect(inbox.taskCount).toHaveText(/\d/);
  const tasks = Number(await inbox.taskCount.innerText());
  await manager.openList('My Work Orders');
  await manager.row(order).click();
  await manager.assign('Marcus Hale', 'You are closer');
  await expect(manager.rows.first()).toBeVisible();
  await expect(manager.row(order)).toHaveCount(0);
  await expect(inbox.taskCount).toHaveText(String(tasks - 1));
  await expect.poll(() => order.assignee?.name).toBe('Marcus Hale');
  expect(order.history[0]).toMatchObject({
    details: 'Task reassigned to Marcus Hale "You are closer"',
    notifications: 'Marcus Hale was told by email',
  });

  const other = await browser.newContext({ baseURL: site.address });
  const technician = await logIn(await other.newPage(), TECH);
  await technician.openList('My Work Orders');
  await technician.row(order).click();
  await technician.sendMessage('Diane Whitaker', 'I have no key');
  await expect(technician.history).toContainText(/Message "?I have no key/);
  await expect
    .poll(() => organization.messagesOf(MANAGER).map(({ subject }) => subject))
    .toContain('I have no key');
  await other.close();

  await inbox.openMessages();
  await inbox.messages.filter({ hasText: 'I have no key' }).click();
  await expect(manager.details).toContainText('Marcus Hale');
  await manager.assign('Diane Whitaker');
  await expect(inbox.taskCount).toHaveText(String(tasks));
  await expect.poll(() => order.assignee?.name).toBe('Diane Whitaker');
  await expect.poll(() => order.acknowledgedAt).toBeDefined();
});

/** A technician without a network takes a work order that is nobody's, and arrives. */
async function takeOffline(page: Page, organization: Organization) {
  const order = [...organization.workOrders.values()].find(
    ({ assignee, status, building }) => !assignee && status === 'New' && building.id % 4,
  )!;
  const screens = await logIn(page, TECH);
  await screens.openList('Unassigned Work Orders');
  await screens.row(order).click();
  await page.context().setOffline(true);
  await screens.tap('Assign To Me');
  await screens.tap('Arrive');
  return { order, screens };
}

test('a technician without a network takes a work order that is nobody’s, and goes on with it', async ({
  page,
  context,
  site,
}) => {
  const { order, screens } = await takeOffline(page, site.organization);
  await expect(screens.history).toContainText('Task reassigned to Marcus Hale pending');
  await screens.back();
  await expect(screens.row(order)).toHaveCount(0);
  await context.setOffline(false);
  await expect.poll(() => order.arrivedAt).toBeDefined();
  expect(order.history.slice(0, 3).map(({ details }) => details)).toEqual([
    'Arrived',
    'Acknowledged',
    'Task reassigned to Marcus Hale',
  ]);
  await page.goBack();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await expect(screens.row(order)).toHaveCount(1);
});

test('whoever takes a work order without a network that a colleague gets meanwhile reads who has it, and decides again', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const { order, screens } = await takeOffline(page, organization);
  const diane = [...organization.workOrders.values()].find(
    ({ assignee }) => assignee?.name === 'Diane Whitaker',
  )!.assignee!;
  organization.changeWorkOrder(order.id, (one) => (one.assignee = diane));
  await context.setOffline(false);
  await answer(page, 'Diane Whitaker has it now', 'Later');
  await expect(page.getByText('Diane Whitaker has this work order now.')).toBeVisible();
  expect(order.assignee).toBe(diane);
  expect(order.arrivedAt).toBeUndefined();

  await screens.history.getByText('Assignment not sent').click();
  await screens.tap('Send once more');
  await answer(page, 'would take that back', 'Send');
  await expect.poll(() => order.assignee?.name).toBe('Marcus Hale');
});
