/** A client that stays open from one day to the next. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { runUntil } from './clock.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { stored } from './stored.ts';

const TECH = 'tech@example.com';
const DAY = 24 * 3_600_000;

async function logIn(page: Page): Promise<WorkOrderScreens> {
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
  return new WorkOrderScreens(page);
}

/** The phone lay in a drawer; now the user takes it out. */
async function comeBack(page: Page, days: number): Promise<void> {
  await page.clock.fastForward(days * DAY);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
}

/** The reads since then that name a building, an issue type or a template. */
function readRecords({ journal }: Organization, from: number): string[] {
  return journal.slice(from).flatMap(({ name, parameters }) => {
    const id = ['id_site', 'id_issue', 'qrid'].map((one) => parameters.get(one)).find(Boolean);
    return id && name !== 'GetBuildingTenantUpdates' ? `${name} ${id}` : [];
  });
}

test('a day later what has changed on the server is there, and nothing else was read', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const screens = await logIn(page);
  // Where a clock runs, hours are booked by hand only after it.
  const order = organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, building }) => arrivedAt && building.id % 4 !== 0)!;
  const { id } = order.building;
  const [left] = order.building.tenants;
  expect(Object.keys(await stored(page, `_${left!.id}_${id}_`))).not.toEqual([]);
  organization.changeBuilding(id, (building) => {
    building.tenants = building.tenants.slice(1);
    building.laborRates = [{ id: 35, name: 'Locksmith', cost: 74, defaultMarkup: 0 }];
  });
  const gone = [...organization.buildings.keys()].find((one) => one !== id)!;
  organization.removeBuilding(gone);
  const before = organization.journal.length;
  await comeBack(page, 1);
  await expect.poll(async () => Object.keys(await stored(page, `_${gone}_`))).toEqual([]);
  expect(Object.values(await stored(page, 'tenants_all'))[0]).not.toContain(`"${gone}"`);
  expect(readRecords(organization, before).toSorted()).toEqual([
    `GetBuildingList ${id}`,
    `GetBuildingTenantList ${id}`,
    `GetPMOEmployeeCharges ${id}`,
  ]);

  expect(Object.keys(await stored(page, `_${left!.id}_${id}_`))).toEqual([]);
  expect(Object.values(await stored(page, `tenantsByBuilding_${id}_`))[0]).not.toContain(
    left!.name,
  );

  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await page.getByText('Add Labor').first().click();
  await expect(page.locator('#ddLaborRate')).toContainText('Locksmith');
});

test('a day later an error page stands in the place of every reply, and nothing is lost', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await logIn(page);
  // The moment of the last load is the only thing to change.
  const { refreshDataLastDateKey_501: first, ...before } = await stored(page, '_501');
  for (const { id } of organization.buildings.values()) organization.changeBuilding(id, () => {});
  for (const { id } of organization.formTemplates.values()) {
    organization.changeFormTemplate(id, () => {});
  }
  const asked = organization.journal.length;
  organization.fail(({ name }) => name !== 'login', { page: '<html>Maintenance</html>' });
  await comeBack(page, 1);
  await expect.poll(() => organization.journal.length).toBeGreaterThan(asked + 3);
  const lastLoad = async () => Number((await stored(page, '_501'))['refreshDataLastDateKey_501']);
  await runUntil(page, async () =>
    expect(await lastLoad()).toBeGreaterThanOrEqual(Number(first) + DAY),
  );
  await page.clock.runFor('05:00');
  const { refreshDataLastDateKey_501: _, ...after } = await stored(page, '_501');
  expect(after).toEqual(before);
});

test.describe('with some dozen buildings', () => {
  const HALF = 20;
  test.use({ organizationOptions: { buildings: 2 * HALF } });

  for (const [cut, fault] of [
    ['the server is gone', 'no connection'],
    ['the client is killed', 'held'],
  ] as const) {
    test(`a refresh goes on where it stopped once ${cut} half-way`, async ({ site }, testInfo) => {
      const { organization } = site;
      const phone = new Phone(testInfo.outputPath('phone'));
      let page = await phone.open(site.address);
      await new LoginScreen(page).logInOnNewPhone(TECH);
      const ids = [...organization.buildings.keys()];
      for (const id of ids) {
        organization.changeBuilding(id, (building) => {
          building.name = `New ${id}`;
          building.tenants = building.tenants.map((one) => ({ ...one, name: `New ${one.id}` }));
        });
      }
      const renewed = async (part: string) =>
        Object.values(await stored(page, part)).filter((text) => text.includes('"New ')).length;
      const before = organization.journal.length;
      const read = () =>
        organization.journal
          .slice(before)
          .filter(({ name, outcome }) => name === 'GetBuildingTenantList' && outcome === 'answered')
          .map(({ parameters }) => String(parameters.get('id_site')));
      let lists = 0;
      const restore = organization.fail(({ name }) => {
        if (name === 'GetBuildingTenantList') lists += 1;
        return lists > HALF;
      }, fault);

      await page.clock.install();
      await comeBack(page, 1);
      await expect.poll(() => renewed('_501_tenants')).toBe(HALF);
      if (fault === 'held') {
        await phone.kill();
        restore();
        page = await phone.open(site.address);
        await page.clock.install();
      } else restore();
      await runUntil(page, async () => expect(await renewed('building_summary_names_501')).toBe(1));
      expect(await renewed('_501_tenants')).toBe(ids.length);
      expect(read().toSorted()).toEqual(ids.map(String));
      await phone.close();
    });
  }
});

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

  const lastLoad = async () => Number(Object.values(await stored(page, 'refreshDataLastDate'))[0]);
  const before = await lastLoad();
  await comeBack(page, 6);
  await expect(async () => {
    // While the load of the other day still runs, there is no new one.
    await comeBack(page, 0);
    expect(await lastLoad()).toBeGreaterThan(before + 5 * DAY);
  }).toPass();
  await expect(page.getByRole('alertdialog')).toBeHidden();
  await comeBack(page, 1);
  await expect(page.getByRole('alertdialog')).toContainText('Version 5 is here');
  const opened = context.waitForEvent('page');
  await answer(page, 'Version 5 is here', 'Download');
  expect((await opened).url()).toContain('config.json');
});
