import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';
const ON_DEMAND = 'ondemand@example.com';

async function logIn(page: Page, user: string): Promise<void> {
  await page.getByLabel('Username').fill(user);
  await page.getByLabel('Password').fill('demo');
  await page.getByRole('button', { name: 'Login' }).click();
}

const status = (page: Page) => page.locator('#currentlyLoading');

/** For what a load leads to: how long it takes is the machine's affair. */
const IN_TIME = { timeout: 120_000 };

/** Goes on from the loading page into the menu, past the news of the version. */
async function goOn(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Continue' }).click({ timeout: 0 });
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
      const section = parameters.get('qsid') ?? '';
      return id && id !== '1' ? `${name} ${id} ${section}`.trim() : [];
    });
}

/** What the device holds under the keys that begin so. */
const stored = (page: Page, prefix: string) =>
  page.evaluate(async (start) => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open('client');
      opening.addEventListener('success', () => resolve(opening.result));
    });
    const reading = database.transaction('values').objectStore('values').getAllKeys();
    await new Promise((resolve) => reading.addEventListener('success', resolve));
    database.close();
    return reading.result.map(String).filter((key) => key.startsWith(start));
  }, prefix);

test('another user who logs in during a load gets their own data only', async ({ page, site }) => {
  const { organization } = site;
  await page.goto('/');
  /** What the first user has asked for is answered once the second one is there. */
  let asked: URLSearchParams | undefined;
  const isRecord = ({ parameters }: { parameters: URLSearchParams }) => {
    if (Number(parameters.get('sr')) <= 1) return false;
    asked = parameters;
    return true;
  };
  const late = organization.fail(isRecord, 'late', 1);
  await logIn(page, TECH);
  await expect(status(page)).toContainText('work order');
  await page.getByRole('button', { name: 'Back to Log In' }).click();
  await page.getByLabel('Username').fill('');
  const before = organization.journal.length;
  await logIn(page, MANAGER);
  late();
  await goOn(page);

  const later = organization.journal.slice(before);
  const ownCalls = later
    .slice(later.findIndex(({ name }) => name === 'login') + 1)
    .filter(({ parameters }) => parameters !== asked);
  expect(new Set(ownCalls.map(({ user }) => user))).toEqual(new Set([MANAGER]));
  const orders = organization.workOrdersOf(MANAGER).map(({ id }) => `wo_502_${id}`);
  expect(await stored(page, 'wo_502_')).toEqual(expect.arrayContaining(orders));
  const foreign = organization.workOrdersOf(TECH).map(({ id }) => `wo_502_${id}`);
  expect((await stored(page, 'wo_502_')).filter((key) => foreign.includes(key))).toEqual([]);
});

/** Taps the menu's refresh indicator; done when it rests again. */
async function refresh(page: Page): Promise<void> {
  const indicator = page.locator('#refreshIndicatorMenu');
  await indicator.click();
  await expect(indicator).not.toHaveAttribute('aria-busy');
}

test.describe('with 500 work orders', () => {
  test.use({ organizationOptions: { own: 500 } });

  test('a refresh reads the one that has changed', async ({ page, site }) => {
    const { organization } = site;
    await page.goto('/');
    await logIn(page, TECH);
    await goOn(page);
    await page.getByRole('button', { name: 'Settings' }).click();
    await page.getByLabel('On-demand Synchronization').check();
    await page.getByRole('button', { name: 'Menu' }).click();

    const order = organization.workOrdersOf(TECH)[250]!;
    organization.changeWorkOrder(order.id, (one) => (one.details = 'The boiler leaks'));
    const before = organization.journal.length;
    await refresh(page);
    expect(readRecords(organization, before)).toEqual([`WOList ${order.id}`]);
  });
});

test('a work order that the server never gives keeps nobody out, and comes as soon as it does', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const [order] = organization.workOrdersOf(ON_DEMAND);
  const isIt = ({ parameters }: { parameters: URLSearchParams }) =>
    parameters.get('sr') === String(order!.id);
  const restore = organization.fail(isIt, { status: 500 });
  await page.goto('/');
  await logIn(page, ON_DEMAND);
  await goOn(page);
  expect(await stored(page, `wo_504_${order!.id}`)).toEqual([]);

  restore();
  const before = organization.journal.length;
  await refresh(page);
  expect(readRecords(organization, before)).toEqual([`WOList ${order!.id}`]);
});

for (const [call, name] of [
  ['GetTimeCardDataByDate', 'time cards'],
  // By these the client sees whether the server is there, too.
  ['WOList', 'work orders, unassigned work orders'],
] as const) {
  test(`a server that can’t give ${name} keeps nobody out: they are named, and come as soon as they can`, async ({
    page,
    site,
  }) => {
    const { organization } = site;
    const restore = organization.fail(call, { status: 500 });
    await page.goto('/');
    await logIn(page, TECH);
    await expect(page.getByText(`Still to come: ${name}`)).toBeVisible(IN_TIME);
    restore();
    const before = organization.journal.length;
    await goOn(page);
    const hasCome = () =>
      organization.journal
        .slice(before)
        .some(({ name: asked, outcome }) => asked === call && outcome === 'answered');
    await expect.poll(hasCome).toBe(true);
  });
}

test('a refresh that fails half-way says so, and the next one reads the rest', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  await logIn(page, ON_DEMAND);
  await goOn(page);
  const orders = organization.workOrdersOf(ON_DEMAND);
  for (const { id } of orders) organization.changeWorkOrder(id, (one) => (one.critical = true));
  const last = String(orders.at(-1)!.id);
  organization.fail(({ parameters }) => parameters.get('sr') === last, { status: 500 }, 3);
  const before = organization.journal.length;
  const refreshed = refresh(page);
  await expect(page.getByText(`Cannot access Work Order ${last}.`)).toBeVisible(IN_TIME);
  await page.getByRole('button', { name: 'OK' }).click();
  await refreshed;

  await refresh(page);
  const read = readRecords(organization, before);
  expect(read.toSorted()).toEqual(orders.map(({ id }) => `WOList ${id}`).toSorted());
});

test.describe('with some hundred records', () => {
  const records = { own: 150, unassigned: 150, buildings: 40, inspections: 1 };
  test.use({ organizationOptions: records });

  test('a first load that was cut off goes on where it stopped', async ({ page, site }) => {
    const { organization } = site;
    let calls = 0;
    const isCutOff = () => (calls += 1) > 150;
    const restore = organization.fail(isCutOff, 'no connection');
    await page.goto('/');
    await logIn(page, TECH);
    await expect(page.getByText('No connection to the server')).toBeVisible(IN_TIME);
    const answered = readRecords(organization).length;
    const kept = async () =>
      (await stored(page, 'wo_501_'))
        .filter((key) => !key.endsWith('_documents'))
        .map((key) => key.replace('wo_501_', 'WOList '));
    // Nobody waits for the disk while a load goes on, nor for what was on its way.
    await expect.poll(async () => (await kept()).length, IN_TIME).toBeGreaterThan(answered - 18);

    const before = { kept: await kept(), calls: organization.journal.length };
    await page.reload();
    await expect(page.getByText('No connection to the server')).toBeVisible(IN_TIME);
    restore();
    await goOn(page);

    const readSince = new Set(readRecords(organization, before.calls));
    expect(before.kept.filter((name) => readSince.has(name))).toEqual([]);
    const count = Object.values(records).reduce((sum, of) => sum + of, 0);
    expect(new Set(readRecords(organization)).size).toBe(count);
  });
});
