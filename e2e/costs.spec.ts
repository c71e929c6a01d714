/** What work costs: the material that went into it, and the organization's own books. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { LoginScreen } from './screens/login.ts';
import { answer } from './screens/dialog.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { untilStored } from './stored.ts';

const TECH = 'tech@example.com';

/** Opens one that is under way in this building. */
async function open(page: Page, organization: Organization, building: number) {
  const order = organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, status }) => arrivedAt && status === 'Open')!;
  organization.changeWorkOrder(order.id, (one) => {
    one.building = organization.buildings.get(building)!;
  });
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  return { order, screens };
}

test('material is booked without a network; a new one waits for it, and is there from then on', async ({
  page,
  context,
  site,
}) => {
  const { order, screens } = await open(page, site.organization, 1202);
  await context.setOffline(true);
  await screens.addMaterial('Supply Line 20 in', '2');
  await expect(screens.history).toContainText('Supply Line 20 in x 2 pending');

  await page.locator('#ddMaterial').selectOption({ label: '-- Create New --' });
  const form = page.locator('#pageAddMaterial');
  await form.getByLabel('CATEGORY').selectOption({ label: 'Plumbing' });
  await form.getByLabel('NAME').fill('Brass Gasket');
  await form.getByLabel('COST').fill('3.50');
  await screens.tap('Save');
  await answer(page, 'You must be online to create a new material');
  await context.setOffline(false);
  await screens.tap('Save');
  await expect(page.locator('#ddMaterial option:checked')).toHaveText('Brass Gasket');
  await page.locator('#btnAddMaterial').click();
  await expect
    .poll(() => order.history.map(({ details }) => details))
    .toEqual(expect.arrayContaining(['Brass Gasket x 1', 'Supply Line 20 in x 2']));
  await expect(screens.history).not.toContainText('pending');
});

test('a coding can be taken back once the server has it, and no other goes with it', async ({
  page,
  context,
  site,
}) => {
  const { order, screens } = await open(page, site.organization, 1205);
  const codings = page.locator('#edit_wo_coding_section > li');
  async function add(amount: string): Promise<void> {
    await screens.tap('Add Coding');
    await page.getByLabel('AMOUNT').fill(amount);
    await screens.tap('Add New Coding');
    await expect(codings.filter({ hasText: `$${amount}` })).toBeVisible();
  }
  await context.setOffline(true);
  await screens.section('Codings');
  await add('150');
  await add('75');
  await expect(codings.first()).toContainText('Waiting to be sent');
  await expect(codings.getByRole('button')).toHaveCount(0);
  await context.setOffline(false);
  await codings.getByRole('button', { name: 'Remove the coding of $150' }).click();
  await expect(codings).toHaveCount(1);
  await expect.poll(() => order.jobCost.codings).toMatchObject([{ amount: '75' }]);

  await page.getByRole('textbox', { name: 'COST', exact: true }).fill('225');
  await page.getByLabel('TARGET COMPLETION').fill('2030-03-04');
  await page.locator('#btnSaveCostWoEdit').click();
  await expect
    .poll(() => order.jobCost)
    .toMatchObject({ cost: '225', targetCompletion: '03/04/2030' });
});

test('a coding that waits in two windows is booked once', async ({ page, context, site }) => {
  const { order, screens } = await open(page, site.organization, 1205);
  await screens.section('Codings');
  await screens.tap('Add Coding');
  await page.getByLabel('AMOUNT').fill('150');
  await untilStored(page, '_coding', '150');
  const other = await context.newPage();
  await other.goto('/');
  const there = new WorkOrderScreens(other);
  await there.openList('My Work Orders');
  await there.row(order).click();
  await there.section('Codings');
  await there.tap('Add Coding');
  await expect(other.getByLabel('AMOUNT')).toHaveValue('150');

  await screens.tap('Add New Coding');
  await expect(page.getByText('New Coding created')).toBeVisible();
  await there.tap('Add New Coding');
  await answer(other, 'saved or given up in another window', 'Cancel');
  await expect.poll(() => order.jobCost.codings).toHaveLength(1);
});
