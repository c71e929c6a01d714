/**
 * A bad disk loses a value now and then. The client starts nevertheless, says what is lost of the user's work, has
 * the server give all else anew, and goes on.
 */
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import type { Page, TestInfo } from '@playwright/test';
import { expect, test, type TestSite } from './journey.ts';
import { Phone } from './phone.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { comments } from './accepted.ts';
import { allUnderWay } from './under-way.ts';

const TECH = 'tech@example.com';
const COLLEAGUE = 'vendor@example.com';

const orderIn = ({ organization }: TestSite) => allUnderWay(organization, TECH)[0]!;

/** What can't be packed: only large values lie in files of their own. */
const noise = () => randomBytes(50_000).toString('hex');

test.beforeEach(({ site }) => {
  const { organization } = site;
  organization.changeRights(TECH, { jobcostAccountNums: [{ id: 1, name: noise() }] });
  const other = organization.workOrdersOf(TECH).find((order) => order !== orderIn(site))!;
  organization.changeWorkOrder(other.id, (order) => (order.location = noise()));
  organization.addPhotos(orderIn(site).id, 1);
  Object.assign(orderIn(site).documents[0]!, { thumb: `A pipe${noise()}` });
  Object.assign(organization.inspectionTemplates[0]!, {
    header: [{ type: 'singleLineResponse', text: 'Weather. '.repeat(10_000) }],
  });
});

async function openOrder(page: Page, site: TestSite): Promise<WorkOrderScreens> {
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(orderIn(site)).click();
  return screens;
}

const logOut = (page: Page) => page.getByRole('button', { name: 'Log Out' }).click();

const toMenu = (page: Page) =>
  page.getByRole('navigation').getByRole('button', { name: 'Menu' }).click();

async function comment(page: Page, site: TestSite, text: string): Promise<void> {
  const screens = await openOrder(page, site);
  await screens.comment(text);
  await expect(screens.history).toContainText(text);
  await toMenu(page);
}

async function takePhoto(page: Page, site: TestSite, testInfo: TestInfo): Promise<void> {
  await openOrder(page, site);
  const photos = new PhotoScreens(page);
  await photos.pick(noisyPicture(testInfo));
  await photos.comment.fill('Behind the boiler');
  await photos.save();
  await expect(page.getByText('Photo saved')).toBeVisible();
  await toMenu(page);
}

/** A bitmap, which is as large as its picture. */
function noisyPicture(testInfo: TestInfo): string {
  const [width, height] = [400, 400];
  const head = Buffer.alloc(54);
  head.write('BM');
  head.writeUInt32LE(head.length, 10);
  head.writeUInt32LE(40, 14);
  head.writeInt32LE(width, 18);
  head.writeInt32LE(height, 22);
  head.writeUInt16LE(1, 26);
  head.writeUInt16LE(24, 28);
  const path = testInfo.outputPath('noise.bmp');
  writeFileSync(path, Buffer.concat([head, randomBytes(3 * width * height)]));
  return path;
}

async function createInspection(page: Page): Promise<InspectionScreens> {
  const screens = new InspectionScreens(page);
  await screens.openList();
  await screens.create('Monthly Fire Safety Walk', 'Walk after the storm');
  await expect(screens.title).toContainText('Walk after the storm');
  return screens;
}

const nothing = async () => {};

interface Loss {
  /** What the user does before it. */
  readonly before: (page: Page, site: TestSite, testInfo: TestInfo) => Promise<void>;
  /** A text in the value. */
  readonly value: string;
  readonly after: (page: Page, site: TestSite) => Promise<void>;
}

const thumbsGiven = (site: TestSite) => {
  const path = `/${orderIn(site).documents[0]!.id}-thumb`;
  return site.organization.givenFiles.filter((file) => file.includes(path)).length;
};

const LOSSES: Readonly<Record<string, Loss>> = {
  'a photo that waits': {
    before: takePhoto,
    value: 'image/jpeg',
    after: (page) =>
      answer(page, /This phone has lost what was not sent yet:\s*Photo for work order/, 'Later'),
  },
  'a new inspection that waits': {
    async before(page) {
      const screens = await createInspection(page);
      await screens.addLabor('1');
      await expect(screens.history).toContainText('Added Labor');
      await toMenu(page);
    },
    value: 'bucket',
    async after(page, site) {
      const lost = /New inspection “Walk after the storm”\s*1 more change goes with it/;
      await answer(page, lost, 'Show');
      const screens = new InspectionScreens(page);
      await screens.tap('Delete');
      await answer(page, 'Are you sure', 'Delete');
      await toMenu(page);
      await screens.openList();
      await expect(screens.rows).toHaveCount(site.organization.inspectionsOf(TECH).length);
      await toMenu(page);
    },
  },
  'who was logged in': {
    before: nothing,
    value: 'protocol',
    after: nothing,
  },
  'a photo of the office’s': {
    before: nothing,
    value: 'A pipe',
    async after(page, site) {
      await openOrder(page, site);
      await new PhotoScreens(page).openFiles();
      await expect.poll(() => thumbsGiven(site)).toBe(2);
      await toMenu(page);
    },
  },
  'a list': {
    before: nothing,
    value: 'hashcode',
    async after(page, site) {
      const screens = new WorkOrderScreens(page);
      await screens.openList('My Work Orders');
      await expect(screens.rows).toHaveCount(site.organization.workOrdersOf(TECH).length);
      await toMenu(page);
    },
  },
};

for (const [what, { before, value, after }] of Object.entries(LOSSES)) {
  test(`a phone that has lost ${what} goes on without it`, async ({ site }, testInfo) => {
    const phone = new Phone(testInfo.outputPath('phone'));
    let page = await phone.open(site.address);
    await new LoginScreen(page).logInOnNewPhone(TECH);
    await page.evaluate(() => navigator.serviceWorker.ready);
    site.stop();
    await before(page, site, testInfo);
    await comment(page, site, 'On my way');
    await phone.kill();
    phone.lose(value);

    await site.start();
    page = await phone.open(site.address);
    await after(page, site);
    await expect.poll(() => comments(site.organization)).toEqual(['On my way']);
    await logOut(page);
    await new LoginScreen(page).logInFirst(COLLEAGUE);
    await expect(page.locator('#pageMenu')).toContainText('Welcome');
    await phone.close();
  });
}

test('without a network, a user whose session is lost gets in, and hears what else is lost', async ({
  site,
}, testInfo) => {
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  await new LoginScreen(page).logInOnNewPhone(TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await createInspection(page);
  await phone.kill();
  phone.blank('protocol');
  phone.blank('bucket');

  page = await phone.open(site.address);
  await answer(page, /This phone has lost .*\s*New inspection “Walk after the storm”/, 'Later');
  const screens = await openOrder(page, site);
  await screens.comment('On my way');
  await expect(screens.history).toContainText('On my way');
  await phone.close();
});

test('a refused inspection that is lost keeps nothing away that the office has for its author', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open('about:blank');
  await page.clock.install();
  await page.goto(site.address);
  await new LoginScreen(page).logInOnNewPhone(TECH);
  organization.fail('createInspection', {
    page: JSON.stringify({ success: false, message: ['It is locked.'] }),
  });
  await createInspection(page);
  await untilDialog(page);
  await answer(page, 'It is locked', 'Later');
  await phone.kill();
  phone.lose('isSeen');

  const order = [...organization.workOrders.values()].find((one) => one.assignee === undefined)!;
  organization.assignWorkOrder(order.id, TECH);
  page = await phone.open(site.address);
  await answer(page, /This phone has lost .*\s*New inspection “Walk after the storm”/, 'Later');
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await expect(screens.row(order)).toBeVisible();
  await phone.close();
});
