/** A day without eyes or touch: each step leaves the focus where one goes on, and says what it has done. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';

async function press(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: button }).first().press('Enter');
}

/** By keys alone, as far as the main menu. */
async function logIn(page: Page): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).user.focus();
  await page.keyboard.type(TECH);
  await page.keyboard.press('Tab');
  await page.keyboard.type('demo');
  await page.keyboard.press('Enter');
  const goOn = page.getByRole('button', { name: 'Continue' });
  await expect(goOn).toBeFocused();
  await expect(goOn).toHaveAccessibleDescription(/^All Done! We have pre-loaded your data/);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog').getByRole('button', { name: 'OK' })).toBeFocused();
  await page.keyboard.press('Enter');
}

test('work orders by ear and keys', async ({ page, context, site }) => {
  const { organization } = site;
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await press(page, 'Work Orders');
  await press(page, 'My Work Orders');
  const row = screens.rows.filter({ hasText: 'Acknowledge' }).last().getByRole('button');
  const title = await row.locator('.row-title').innerText();
  await row.press('Enter');
  await page.locator('#woActions').getByRole('button', { name: 'Acknowledge' }).press('Enter');
  const news = page.locator('#news');
  await expect(news).toHaveText('Acknowledged');
  await expect(page.locator('#woActions > :first-child')).toBeFocused();
  await page.goBack();
  await expect(page.locator('#woList .row:focus')).toContainText(title);

  const order = organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, status }) => arrivedAt && status === 'Open')!;
  await screens.row(order).getByRole('button').press('Enter');
  await context.setOffline(true);
  await screens.comment('Valve is shut');
  await expect(news).toContainText('Offline. 1 change saved on this phone');
  await context.setOffline(false);
  await expect(news).toHaveText('All sent');
});

test('from one section of an inspection to the next', async ({ page, site }) => {
  const walk = site.organization.inspectionsOf(TECH).find(({ kind }) => kind === 'dynamic')!;
  await logIn(page);
  const screens = new InspectionScreens(page);
  await screens.openList();
  await screens.open(walk);
  await screens.tap('Start Inspection');
  await screens.openSection('Floor 1', 'Main Lobby');
  await page.getByRole('button', { name: 'NEXT' }).press('Enter');
  await expect(screens.sectionTitle).not.toContainText('Main Lobby');
  await expect(screens.sectionTitle).toBeFocused();
});
