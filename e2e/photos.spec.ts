/** Photos: taken without a network, kept over a dead phone, sent once, seen where they belong. */
import { randomBytes } from 'node:crypto';
import { copyFileSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import type { Page, TestInfo } from '@playwright/test';
import type { WorkOrder } from '../standin/data/records.ts';
import type { Organization } from '../standin/organization.ts';
import { expect, test, type TestSite } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { untilStored } from './stored.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const PICTURE = 'standin/data/pictures/pipe-large.jpg';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

/** One that the technician works on, and that has no files yet. */
const orderIn = ({ organization }: TestSite) =>
  organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, documents }) => arrivedAt && documents.length === 0)!;

async function openOrder(page: Page, order: WorkOrder): Promise<PhotoScreens> {
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  return new PhotoScreens(page);
}

async function logIn(page: Page, order: WorkOrder): Promise<PhotoScreens> {
  await new LoginScreen(page).logInOnNewPhone(TECH);
  return openOrder(page, order);
}

/** What has become of the uploads, in their order. */
const uploads = ({ journal }: Organization) =>
  journal
    .filter(({ fsbmt }) => fsbmt === 'AddDocument')
    .map(({ outcome, parameters }) => `${outcome} ${parameters.get('usrcmt')}`);

test('photos taken in a basement are there after the phone has died, and arrive once', async ({
  site,
}, testInfo) => {
  const order = orderIn(site);
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let photos = await logIn(page, order);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await photos.take('Before');
  await photos.saveAndTakeMore();
  await photos.takeNext('After');
  await photos.save();
  await photos.openFiles();
  await expect(photos.waiting).toHaveCount(2);
  await expect(page.locator('#tblPhotosWO img')).toHaveCount(2);
  await photos.take('Not saved yet');
  await untilStored(page, 'draft', 'Not saved yet');
  await phone.kill();

  page = await phone.open(site.address);
  photos = await openOrder(page, order);
  await photos.openFiles();
  await expect(photos.waiting).toHaveText([/Before/, /After/]);
  await page.locator('#woPhotoBtn').click();
  await expect(photos.comment).toHaveValue('Not saved yet');
  await photos.save();
  await site.returnTo(page);
  const arrived = ['applied Before', 'applied After', 'applied Not saved yet'];
  await expect.poll(() => uploads(site.organization)).toEqual(arrived);
  await expect(photos.files).toHaveText([/Before/, /After/, /Not saved yet/]);
  await expect(photos.waiting).toHaveCount(0);
  expect(order.documents).toHaveLength(3);
  await phone.close();
});

test('a photo whose answer was lost stands in the record once', async ({ page, site }) => {
  const order = orderIn(site);
  await page.clock.install();
  await page.goto('/');
  const photos = await logIn(page, order);
  await photos.openFiles();
  const lost = site.organization.fail('AddDocument', 'answer lost');
  await photos.take('Only once');
  await photos.save();
  await expect.poll(() => uploads(site.organization).length).toBeGreaterThan(0);
  // Read anew meanwhile, the record lists it already.
  await new WorkOrderScreens(page).back();
  await new WorkOrderScreens(page).row(order).click();
  await photos.openFiles();
  await expect(photos.files).toHaveText([/Only once/]);
  await expect(photos.waiting).toHaveCount(0);

  lost();
  await page.clock.runFor('00:31');
  await expect.poll(() => uploads(site.organization).at(-1)).toBe('repeated Only once');
  await expect(photos.files).toHaveText([/Only once/]);
});

test('two windows that add photos to one order keep out of each other’s way', async ({
  page,
  context,
  site,
}) => {
  const order = orderIn(site);
  await page.goto('/');
  const photos = await logIn(page, order);
  await photos.take('Mine');
  const other = await context.newPage();
  await other.goto('/');
  const elsewhere = await openOrder(other, order);
  await elsewhere.take('Given up');
  site.stop();
  await photos.save();
  await expect(page.getByText('Photo saved')).toBeVisible();
  await other.getByRole('button', { name: 'Cancel' }).click();
  await expect(other.locator('#woPhotoCounter')).toHaveText('1');
  await site.returnTo(page);
  await expect.poll(() => uploads(site.organization)).toEqual(['applied Mine']);
});

test('a photo that comes when the user has gone back waits for them', async ({ page, site }) => {
  const order = orderIn(site);
  // A slow phone takes its time with a large picture.
  await page.addInitScript(() => {
    const decode = Reflect.get(HTMLImageElement.prototype, 'decode') as () => Promise<void>;
    HTMLImageElement.prototype.decode = async function () {
      await new Promise((goOn) => addEventListener('decode', goOn, { once: true }));
      return decode.call(this);
    };
  });
  await page.goto('/');
  const photos = await logIn(page, order);
  await photos.pick(PICTURE);
  await expect(page.locator('#btnAddPhotoGallery')).toHaveAttribute('aria-busy', 'true');
  await page.goBack();
  await photos.take('Before it');
  await page.evaluate(() => dispatchEvent(new Event('decode')));
  await expect(page.getByText('Your photo waits under Add Photo.')).toBeVisible();
  await photos.save();

  await page.locator('#woPhotoBtn').click();
  await photos.comment.fill('Seen at last');
  await photos.save();
  const arrived = ['applied Before it', 'applied Seen at last'];
  await expect.poll(() => uploads(site.organization)).toEqual(arrived);
});

/** In pixels, a square of noise, which nothing makes smaller: as a photo of ours it takes almost as many bytes. */
function noise(side: number, testInfo: TestInfo): string {
  const colours = randomBytes(4 * 256);
  const header = Buffer.alloc(54);
  header.write('BM');
  header.writeUInt32LE(header.length + colours.length, 10);
  header.writeUInt32LE(40, 14);
  header.writeUInt32LE(side, 18);
  header.writeUInt32LE(side, 22);
  header.writeUInt16LE(1, 26);
  header.writeUInt16LE(8, 28);
  const path = testInfo.outputPath('noise.bmp');
  writeFileSync(path, Buffer.concat([header, colours, randomBytes(side * side)]));
  return path;
}

test('a full disk takes neither the photo nor the words from the user', async ({
  page,
  site,
}, testInfo) => {
  const order = orderIn(site);
  const browser = await page.context().newCDPSession(page);
  const origin = site.address;
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 12_000_000 });
  await page.goto('/');
  const photos = await logIn(page, order);
  await photos.pick(noise(4000, testInfo));
  await photos.comment.fill('Behind the boiler');
  await photos.save();
  await answer(page, 'This device has no room left, so your change is not saved.');
  await expect(page.getByAltText('The photo')).toBeVisible();
  await expect(photos.comment).toHaveValue('Behind the boiler');

  await browser.send('Storage.overrideQuotaForOrigin', { origin });
  // The browser takes its time to see the room that there is now.
  await expect(async () => {
    await photos.save();
    await expect(page.getByText('Photo saved').or(page.getByRole('alertdialog'))).toBeVisible();
    if (await page.getByRole('alertdialog').isVisible()) await answer(page, 'no room');
    await expect(page.getByText('Photo saved')).toBeVisible();
  }).toPass();
  await expect.poll(() => uploads(site.organization)).toEqual(['applied Behind the boiler']);
});

test('on a full disk the server’s photos make way for the user’s own, whatever the browser promises', async ({
  site,
}, testInfo) => {
  const order = site.organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, documents }) => arrivedAt && documents.some((one) => one.small))!;
  const small = randomBytes(20_000_000);
  Object.assign(
    order.documents.find((one) => one.small)!,
    { small },
  );
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  const used = () => page.evaluate(async () => (await navigator.storage.estimate()).usage!);
  await logIn(page, order);
  await expect.poll(used).toBeGreaterThan(small.length);
  const quotaSize = (await used()) - small.length / 2;
  await phone.close();

  // The browser looks for room when it starts, and seldom later.
  page = await phone.open('about:blank');
  const browser = await page.context().newCDPSession(page);
  await browser.send('Storage.overrideQuotaForOrigin', { origin: site.address, quotaSize });
  await page.addInitScript(() => {
    navigator.storage.estimate = async () => ({ usage: 0, quota: 10_000_000_000 });
  });
  await page.goto(site.address);
  const photos = await openOrder(page, order);
  await photos.take('Behind the boiler');
  await photos.save();
  await expect(page.getByText('Photo saved')).toBeVisible();
  await expect.poll(() => uploads(site.organization)).toEqual(['applied Behind the boiler']);
  await phone.close();
});

/** In bytes, a picture with so much behind it. */
function largePhoto(size: number, testInfo: TestInfo): string {
  const path = testInfo.outputPath(`${size}.jpg`);
  copyFileSync(PICTURE, path);
  truncateSync(path, size);
  return path;
}

/** What a phone that was held upright writes into its pictures: that they lie on their side, and where it was. */
const TAKEN = Buffer.from(
  'ffe100644578696600004d4d002a0000000800020112000300000001000600008825000400000001' +
    '00000026000000000002000000010000000402030000000200050000000300000044000000000000' +
    '002d000000010000001f000000010000000c00000001',
  'hex',
);

function photoWithPlace(testInfo: TestInfo): string {
  const path = testInfo.outputPath('with-place.jpg');
  const picture = readFileSync(PICTURE);
  writeFileSync(path, Buffer.concat([picture.subarray(0, 2), TAKEN, picture.subarray(2)]));
  return path;
}

/** As people see them: their common size, and how far their colours are apart on average, of 255. */
function compare(page: Page, ...pictures: readonly Uint8Array[]) {
  const texts = pictures.map((bytes) => Buffer.from(bytes).toString('base64'));
  return page.evaluate(async (encoded) => {
    const seen = encoded.map(async (text) => {
      const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes], { type: 'image/jpeg' }));
      const { width, height } = bitmap;
      const context = new OffscreenCanvas(width, height).getContext('2d')!;
      context.drawImage(bitmap, 0, 0);
      return context.getImageData(0, 0, width, height);
    });
    const [one, other] = (await Promise.all(seen)) as [ImageData, ImageData];
    const apart = one.data.reduce((sum, value, at) => sum + Math.abs(value - other.data[at]!), 0);
    return {
      sizes: [one, other].map(({ width, height }) => [width, height]),
      apart: apart / one.data.length,
    };
  }, texts);
}

test('a photo of the library arrives upright and as sharp as it was, without its place, unless it is too large or none', async ({
  page,
  site,
}, testInfo) => {
  const order = orderIn(site);
  await page.goto('/');
  const photos = await logIn(page, order);
  await photos.pick(largePhoto(25_000 * 1024 + 1, testInfo));
  await answer(page, 'The Image uploaded should be less than 25MB');
  await page.goBack();
  await photos.pick('package.json');
  await answer(page, 'This file is no picture');
  await page.goBack();

  const picked = photoWithPlace(testInfo);
  await photos.pick(picked);
  await photos.save();
  await expect.poll(() => order.documents.length).toBe(1);
  const { bytes } = order.documents[0]!;
  expect(Buffer.from(bytes).includes('Exif')).toBe(false);
  const { sizes, apart } = await compare(page, readFileSync(picked), bytes);
  expect(sizes).toEqual([
    [960, 1280],
    [960, 1280],
  ]);
  expect(apart).toBeLessThan(0.3);
});
