import type { Page } from '@playwright/test';
import { LARGE, type Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';

async function logIn(page: Page, user: string): Promise<void> {
  await page.getByLabel('Username').fill(user);
  await page.getByLabel('Password').fill('demo');
  await page.getByRole('button', { name: 'Login' }).click();
}

const status = (page: Page) => page.locator('#currentlyLoading');

/** Goes on from the loading page into the menu, past the news of the version. */
async function goOn(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Continue' }).click({ timeout: 60_000 });
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('#menuTiles')).toBeVisible();
}

/** The records that were read whole, each as often as the server gave it. */
function readRecords({ journal }: Organization, from = 0): string[] {
  return journal
    .slice(from)
    .filter(({ outcome }) => outcome === 'answered')
    .flatMap(({ name, parameters }) => {
      const id = name === 'GetBuildingList' ? parameters.get('id_site') : parameters.get('sr');
      return id && id !== '1' ? `${name} ${id}` : [];
    });
}

test.describe('in a large organization', () => {
  test.use({ organizationOptions: LARGE });

  test('a first load that was cut off goes on where it stopped', async ({ page, site }) => {
    test.slow();
    const { organization } = site;
    await page.goto('/');
    await logIn(page, TECH);
    await expect(status(page)).toHaveText(/unassigned work order 9\d\d\/2000/, { timeout: 60_000 });
    const restore = organization.fail(() => true, 'no connection');
    await expect(page.getByText('No connection to the server')).toBeVisible({ timeout: 30_000 });

    await page.reload();
    await expect(page.getByText('No connection to the server')).toBeVisible();
    restore();
    await goOn(page);

    const read = readRecords(organization);
    expect(read).toHaveLength(new Set(read).size);
    expect(read).toHaveLength(LARGE.own + LARGE.unassigned + LARGE.buildings);
  });
});
