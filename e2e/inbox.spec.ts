/** The user's tasks and messages, and the way from there to a record. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { Inbox } from './screens/inbox.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { allUnderWay } from './under-way.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page, user = TECH): Promise<Inbox> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(user);
  return new Inbox(page);
}

test('a message leads to its work order, and is read on the server, too', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const unread = organization.messagesOf(TECH).filter(({ isSeen }) => !isSeen);
  const inbox = await logIn(page);
  const tasks = [
    ...organization.workOrdersOf(TECH),
    ...organization.pmTasksOf(TECH),
    ...organization.inspectionsOf(TECH),
  ];
  await expect(inbox.taskCount).toHaveText(String(tasks.length));
  await expect(inbox.messageCount).toHaveText(String(unread.length));

  await inbox.openMessages();
  const newest = unread.toSorted((one, other) => other.at - one.at)[0]!;
  await expect(inbox.messages.first()).toContainText(newest.subject);
  await inbox.messages.first().click();
  const order = new WorkOrderScreens(page);
  await expect(order.details).toContainText(`#${newest.matter.id}`);
  await expect.poll(() => newest.isSeen).toBe(true);
  await expect(inbox.messageCount).toHaveText(String(unread.length - 1));
  // Back leads through the module's own pages.
  await page.goBack();
  await expect(page.getByRole('heading', { name: 'Work Orders' })).toBeVisible();
});

test('a task opens with its unsent changes, and a half-typed comment waits where it was left', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const [first, second] = allUnderWay(organization, TECH);
  const inbox = await logIn(page);
  const order = new WorkOrderScreens(page);
  const field = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  await inbox.openTasks();
  await inbox.task(first!).click();
  await expect(order.details).toContainText(`#${first!.id}`);

  await context.setOffline(true);
  await order.comment('Valve is shut');
  await expect(order.history).toContainText('Valve is shut');
  await field.fill('Half of a');
  await inbox.openTasks();
  await expect(inbox.task(first!)).toContainText('Waiting to be sent');
  await inbox.task(second!).click();
  await expect(order.details).toContainText(`#${second!.id}`);
  await inbox.openTasks();
  await inbox.task(first!).click();
  await expect(order.history).toContainText('Valve is shut');
  await expect(field).toHaveValue('Half of a');

  await context.setOffline(false);
  await inbox.openTasks();
  await inbox.task(first!).click();
  await expect(order.history).toContainText('Valve is shut');
  await expect(order.history).not.toContainText('pending');
  await expect(field).toHaveValue('Half of a');
});

test('on demand a task is read anew when it is opened', async ({ page, site }) => {
  const { organization } = site;
  const user = 'ondemand@example.com';
  const inbox = await logIn(page, user);
  const task = organization.workOrdersOf(user)[0]!;
  organization.changeWorkOrder(task.id, (order) => (order.details = 'Now it drips on the carpet.'));
  await inbox.openTasks();
  await inbox.task(task).click();
  await expect(page.locator('#liMainInfoTop')).toContainText('Now it drips on the carpet.');
});
