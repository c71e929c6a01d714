/** What a user sets for the device, and what the support finds there. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';

// Every test begins logged in as a technician on a phone that is new to the client, with the
// message about the version already answered.
test.beforeEach(async ({ page }) => {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
});

/**
 * Looks only in the navigation, because other buttons of the same name exist, such as the Settings
 * button in the news.
 */
const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name });

test('the user decides whether data is exchanged on demand', async ({ page, context }) => {
  const refresh = page.getByRole('button', { name: 'Refresh' });
  const onDemand = page.getByLabel('On-demand Synchronization');
  await expect(refresh).toBeHidden();
  // The second window is opened before the setting changes and is never reloaded, so the Refresh
  // button that appears there later shows that the change reaches windows already open. It shares
  // the login of the first, as both belong to one context.
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.locator('#pageMenu')).toBeVisible();

  await tab(page, 'Settings').click();
  await onDemand.check();
  await tab(page, 'Menu').click();
  await expect(refresh).toBeVisible();
  await expect(second.getByRole('button', { name: 'Refresh' })).toBeVisible();

  // After a reload, both the button and the checkbox must still show the choice, so it has to be
  // stored and not just kept in the page.
  await page.reload();
  await expect(refresh).toBeVisible();
  await tab(page, 'Settings').click();
  await expect(onDemand).toBeChecked();
  await onDemand.uncheck();
  await tab(page, 'Menu').click();
  await expect(refresh).toBeHidden();
});

test('a phone that was switched to offline mode says so, and leads back to the switch', async ({
  page,
  context,
}) => {
  await tab(page, 'Settings').click();
  const isShutOut = page.getByLabel('Emulate Offline Mode');
  const news = page.locator('#news');
  await isShutOut.check();
  await expect(news).toContainText('Offline mode is on');
  await page.reload();
  await expect(news).toContainText('Offline mode is on');
  // This window opens after the switch was set, so it has to learn of the mode while loading. At
  // the end both windows must drop the message without a reload.
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.locator('#news')).toContainText('Offline mode is on');
  // Uses the button in the message and not the tab, since the way back to the switch is part of
  // what is tested.
  await news.getByRole('button', { name: 'Settings' }).click();
  await isShutOut.uncheck();
  for (const window of [page, second]) {
    await expect(window.locator('#news')).not.toContainText('Offline');
  }
});

test('five taps on the title open the way to the logs', async ({ page }) => {
  await tab(page, 'Settings').click();
  // Expects three word characters, two digits, a comma, three more characters and a year from 2000
  // to 2099, with nothing after it.
  await expect(page.getByText(/built on \w{3} \d{2}, \w{3} 20\d{2}$/)).toBeVisible();
  await page.getByLabel('Debugging', { exact: true }).check();
  const queue = page.getByRole('button', { name: 'View Queue' });
  await expect(queue).toBeVisible();
  // Switched off again so that the button is hidden before the taps begin; otherwise they would
  // prove nothing.
  await page.getByLabel('Debugging', { exact: true }).uncheck();
  await expect(queue).toBeHidden();

  // Four taps must not be enough. The single one after them makes 4 + 1 = 5 and brings up the
  // button.
  await page.getByRole('heading', { name: 'My Settings' }).click({ clickCount: 4 });
  await expect(queue).toBeHidden();
  await page.getByRole('heading', { name: 'My Settings' }).click();
  await queue.click();
  await page.getByRole('button', { name: 'Transaction Queue' }).click();
  await expect(page.getByText('Queue is empty')).toBeVisible();
  await page.goBack();
  await page.getByRole('button', { name: 'Initial Sync Logs' }).click();
  await expect(page.getByText('No Initial Sync Failures')).toBeVisible();
});

test('a change that the server keeps refusing can be read and deleted', async ({ page, site }) => {
  // Set before the task is acknowledged, so that the change meets the error and stays in the
  // queue, where the rest of the test looks for it.
  site.organization.fail('acknowledgeTask', { status: 500 });
  await page.getByRole('button', { name: 'Work Orders' }).click();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await page.getByRole('button', { name: 'Leak' }).first().click();
  await page.getByRole('button', { name: 'Acknowledge', exact: true }).click();

  await tab(page, 'Settings').click();
  await page.getByRole('heading', { name: 'My Settings' }).click({ clickCount: 5 });
  await page.getByRole('button', { name: 'View Queue' }).click();
  await page.getByRole('button', { name: 'Transaction Queue' }).click();
  // Opening the work order and acknowledging it must leave exactly one entry, with the status that
  // the server was told to give.
  await expect(page.getByText('You have 1 transaction in the queue')).toBeVisible();
  await expect(page.getByText('Status 500')).toBeVisible();
  await page.getByRole('button', { name: 'View' }).click();
  await expect(page.locator('#transactDetailsBody')).toContainText('UpdateWO / acknowledgeTask');
  await page.goBack();

  const remove = page.getByRole('button', { name: 'Delete' });
  await remove.click();
  // The text ends before the number, which the test doesn't know. After Cancel the entry must
  // still be there, or the second click on Delete would find nothing.
  await answer(page, 'Are you sure want to delete transaction #', 'Cancel');
  await remove.click();
  await answer(page, 'Are you sure want to delete transaction #', 'Delete');
  await expect(page.getByText('Queue is empty')).toBeVisible();
});

test('the next user finds neither the way to the logs nor what was logged', async ({ page }) => {
  const queue = page.getByRole('button', { name: 'View Queue' });
  await tab(page, 'Settings').click();
  // Turned on for the first user, who then opens a list, so that there is a setting and some
  // activity that could be left over for the next one.
  await page.getByLabel('Debugging', { exact: true }).check();
  await tab(page, 'Menu').click();
  await page.getByRole('button', { name: 'Work Orders' }).click();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await tab(page, 'Menu').click();
  await page.getByRole('button', { name: 'Log Out' }).click();

  // logInFirst and not logInOnNewPhone: the message about the version was answered on this phone
  // before the test, but the data of this user still has to load.
  await new LoginScreen(page).logInFirst('manager@example.com');
  await tab(page, 'Settings').click();
  // Waits until the settings are drawn. A hidden button is also one that isn't there yet, so the
  // next check alone could pass too soon.
  await expect(page.getByText('Endpoint : ')).toBeVisible();
  await expect(queue).toBeHidden();
  await page.getByRole('heading', { name: 'My Settings' }).click({ clickCount: 5 });
  await queue.click();
  await page.getByRole('button', { name: 'Background Actions' }).click();
  // The second user opens the logs by the five taps, and the list must be empty in spite of what
  // the first one did.
  await expect(page.getByText('No background activities')).toBeVisible();
});
