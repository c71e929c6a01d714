/** Messages that reach thousands of people: once, whom the screen names, in the words that it shows. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { runUntil } from './clock.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { ChangePage } from './screens/change.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { TenantMessageScreens } from './screens/tenant-messages.ts';
import { untilStored } from './stored.ts';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

async function logIn(page: Page, user = 'manager@example.com'): Promise<TenantMessageScreens> {
  await new LoginScreen(page).logInOnNewPhone(user);
  return new TenantMessageScreens(page);
}

const titles = ({ tenantMessages }: Organization) => tenantMessages.map(({ title }) => title);

test('a message with a photo, written over a dead phone without a network, arrives once', async ({
  site,
}, testInfo) => {
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await screens.open('Send Broadcast Message');
  await screens.fill('Elevators stop at noon');
  await screens.takePhoto();
  await expect(screens.photo.locator('img')).toHaveAttribute('src', /^blob/);
  await phone.kill();

  page = await phone.open(site.address);
  screens = new TenantMessageScreens(page);
  await screens.open('Send Broadcast Message');
  await expect(screens.subject).toHaveText('Elevators stop at noon');
  await expect(screens.photo.locator('img')).toHaveAttribute('src', /^blob/);
  await screens.send();
  await expect(page.getByText('your Message will be sent when you are back online')).toBeVisible();
  await phone.kill();

  page = await phone.open(site.address);
  await expect(page.getByText('1 change saved on this phone')).toBeVisible();
  await site.returnTo(page);
  await expect(page.getByText('Your Message has been sent.')).toBeVisible();
  const { tenantMessages } = site.organization;
  expect(tenantMessages).toMatchObject([
    {
      where: 'Harborview Tower',
      to: ['All Tenants'],
      ways: ['email'],
      title: 'Elevators stop at noon',
      text: 'Please use the stairs.',
    },
  ]);
  expect(tenantMessages[0]!.photo!.length).toBeGreaterThan(1000);
  screens = new TenantMessageScreens(page);
  await screens.open('Send Broadcast Message');
  await expect(page.getByRole('button', { name: 'Create a Message' })).toBeVisible();
  await phone.close();
});

test('two taps, two windows and a lost answer make one message each', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  const screens = await logIn(page);
  await screens.open('Send Broadcast Message');
  await screens.fill('Twice tapped');
  await untilStored(page, 'draft', 'Twice tapped');
  const second = await context.newPage();
  await second.goto('/');
  const other = new TenantMessageScreens(second);
  await other.open('Send Broadcast Message');
  await expect(other.subject).toHaveText('Twice tapped');
  await second.getByRole('button', { name: 'Edit a Message' }).click();

  const goOn = organization.fail('sendBcast', 'late');
  await page.getByRole('button', { name: 'Send Message' }).dblclick();
  await expect(second.getByText('sent or given up in another window')).toBeVisible();
  goOn();
  await expect(page.getByText('Your Message has been sent.')).toBeVisible();
  expect(titles(organization)).toEqual(['Twice tapped']);

  await page.getByRole('button', { name: 'Send Broadcast Message' }).click();
  await screens.fill('Both at once');
  await untilStored(page, 'draft', 'Both at once');
  await second.getByRole('button', { name: 'Send Broadcast Message' }).click();
  await expect(other.subject).toHaveText('Both at once');
  organization.fail('sendBcast', 'answer lost', 1);
  const buttons = await Promise.all(
    [page, second].map((one) => one.locator('#btnSendBroadCastMessage').elementHandle()),
  );
  await Promise.all(
    buttons.map((button) => button!.evaluate((element) => (element as HTMLElement).click())),
  );
  await expect.poll(() => titles(organization)).toEqual(['Twice tapped', 'Both at once']);
  for (const one of [page, second]) {
    await expect(one.getByRole('button', { name: 'Post Announcement' })).toBeVisible();
    await expect(one.getByText('waiting to be sent')).toBeHidden();
  }
  expect(titles(organization)).toEqual(['Twice tapped', 'Both at once']);
});

test('a photo that came too late for its message gets into no other', async ({ page }) => {
  await page.goto('/');
  const screens = await logIn(page);
  await screens.open('Send Broadcast Message');
  await screens.fill('Without a photo');
  await page.getByRole('button', { name: 'Add a Photo' }).click();
  const opened = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Add From Gallery' }).click();
  const chooser = await opened;
  await page.goBack();
  await chooser.setFiles('standin/data/pictures/pipe-small.jpg');
  await expect(page.getByText('Your photo waits')).toBeVisible();
  await screens.send();
  await page.getByRole('button', { name: 'Send Broadcast Message' }).click();
  // With a photo at hand it would not ask for one.
  await screens.takePhoto();
  await expect(screens.photo).toBeVisible();
});

test('messages arrive in their order, though the photo of the first one is stuck, and their author hears of it', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await page.goto('/');
  const screens = await logIn(page);
  const letPhotosThrough = organization.fail(
    ({ parameters }) => parameters.get('numNewAttach') === '1',
    'no connection',
  );
  await screens.open('Send Broadcast Message');
  await screens.fill('Water is off');
  await screens.takePhoto();
  await screens.send();
  await page.getByRole('button', { name: 'Send Broadcast Message' }).click();
  await screens.fill('Water is back');
  await screens.send();
  await untilDialog(page);
  await answer(
    page,
    /Not sent yet:\nNew message to tenants “Water is back”.*your message to tenants “Water is off”, whose photo takes long/s,
    'Show',
  );
  await expect(new ChangePage(page).body).toContainText('Waiting to be sent');
  expect(titles(organization)).toEqual([]);

  letPhotosThrough();
  const inOrder = ['Water is off', 'Water is back'];
  await runUntil(page, () =>
    expect.poll(() => titles(organization), { timeout: 1000 }).toEqual(inOrder),
  );
});

test('on demand, nothing is called sent before the refresh', async ({ page, site }) => {
  const { organization } = site;
  await page.clock.install();
  await page.goto('/');
  const screens = await logIn(page, 'ondemand@example.com');
  await screens.open('Send Broadcast Message');
  await screens.fill('Noon');
  await screens.send();
  await expect(page.getByText('Waiting to be sent with your next refresh')).toBeVisible();
  await page.clock.runFor('00:30');
  expect(titles(organization)).toEqual([]);
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect(page.getByText('Your Message has been sent.')).toBeVisible();
  expect(titles(organization)).toEqual(['Noon']);
});

test('a message that is refused is named by its subject, and stays in sight with its words', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await page.goto('/');
  const screens = await logIn(page);
  await screens.open('Send Broadcast Message');
  await screens.fill('Elevators stop');
  organization.fail('sendBcast', {
    page: JSON.stringify({ success: false, message: ['The group is empty.'] }),
  });
  await screens.send();
  await untilDialog(page);
  await answer(page, 'New message to tenants “Elevators stop”: The group is empty.', 'Later');
  await expect(page.getByText('has been sent')).toHaveCount(0);
  await page.getByRole('button', { name: /“Elevators stop”.*Refused/s }).click();
  await expect(new ChangePage(page).body).toContainText('Please use the stairs.');
  await page.goBack();

  // The same words so soon are worth no dialog, but nobody leaves without them.
  await page.getByRole('button', { name: 'Send Broadcast Message' }).click();
  await screens.fill('Elevators run');
  await screens.send();
  const refused = page.getByRole('button', { name: /“Elevators run”.*Refused/s });
  await runUntil(page, () => expect(refused).toBeVisible({ timeout: 1000 }));
  await expect(page.getByRole('alertdialog')).toBeHidden();
  await page.getByRole('button', { name: 'Main Menu' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await answer(
    page,
    /refused:\nNew message to tenants “Elevators run”: The group is empty/,
    'Later',
  );
  await expect(page.getByRole('button', { name: 'LOGIN' })).toBeVisible();
});

test('a building without a telephone service takes back what needs one, and a photo what seeks answers', async ({
  page,
  site,
}) => {
  await page.goto('/');
  const screens = await logIn(page);
  await screens.open('Send Broadcast Message');
  await screens.choose('BUILDING', 'Harborview Tower');
  await screens.takePhoto();
  await screens.choose('TEMPLATE', 'Evacuation Drill');
  await answer(page, 'photos are not supported', 'Cancel');
  await expect(page.getByLabel('TEMPLATE')).toHaveValue('0');
  await expect(screens.subject).toHaveText('Evacuation drill');
  await expect(screens.track).not.toBeChecked();
  await screens.phone.check();
  await answer(page, 'photos are not supported', 'Continue');
  await expect(screens.photo).toHaveCount(0);
  await expect(screens.track).toBeChecked();
  await page.getByPlaceholder('enter prompt').fill('I am outside');

  await screens.choose('BUILDING', 'One Commerce Plaza');
  await expect(screens.phone).not.toBeChecked();
  await expect(screens.track).not.toBeChecked();
  await screens.phone.click();
  await answer(page, 'Telephone delivery requires');
  await expect(screens.phone).not.toBeChecked();
  await screens.choose('BUILDING', 'All Buildings');
  await screens.choose('GROUP', 'All Tenants (One Commerce Plaza)');
  // The words of the template went with its building.
  await screens.write('Evacuation drill', 'Please use the stairs.');
  await page.getByRole('button', { name: 'Add More Emails' }).click();
  await page.getByLabel('Email addresses').fill('ann@x.example; Bo <bo@x.example>');
  await page.getByRole('button', { name: 'Done' }).click();
  await answer(page, 'This is no email address: Bo');
  await page.getByLabel('Email addresses').fill("ann@x.example; 'o'neil@x.example'");
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Add More Emails' }).click();
  await page.getByLabel('Email addresses').fill('left@x.example');
  // Back from a page above asks nothing.
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.goBack();
  await expect(page.getByLabel('Email addresses')).toHaveValue('left@x.example');
  await page.goBack();
  await answer(page, 'Your form data has not been saved.', 'Yes');
  await screens.send();
  await expect
    .poll(() => site.organization.tenantMessages)
    .toMatchObject([
      {
        where: 'All Buildings',
        to: ['All Tenants', 'ann@x.example', "o'neil@x.example"],
        ways: ['email'],
        prompts: [],
        title: 'Evacuation drill',
      },
    ]);
});

test('an event is posted, and a photo after the camera was closed without one', async ({
  page,
  site,
}) => {
  await page.goto('/');
  const screens = await logIn(page);
  await screens.open('Post Announcement');
  await screens.choose('BUILDING', 'Harborview Tower');
  await page.getByLabel('SUBJECT').fill('Summer party');
  await page.getByLabel('ANNOUNCEMENT').fill('On the roof');
  await screens.choose('TYPE', 'Event');
  await page.getByLabel('Event date').fill('2999-07-04');
  await page.getByLabel('Event time').fill('19:30');
  await page.getByRole('button', { name: 'Post Announcement' }).click();
  await expect(page.getByText('Your Announcement has been published')).toBeVisible();

  await page.getByRole('button', { name: 'Post Photo to Kelmira' }).click();
  await screens.choose('WHERE TO UPLOAD PHOTO', 'Northbank Tenant News');
  await screens.choose('PHOTO GALLERY', 'Summer Party');
  await page.getByLabel('DESCRIPTION').fill('The roof');
  await screens.openCamera();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByLabel('DESCRIPTION')).toHaveValue('The roof');
  await expect(page.getByLabel('PHOTO GALLERY').locator(':checked')).toHaveText('Summer Party');
  await screens.takePhoto();
  await expect(screens.photo).toBeVisible();
  await page.getByRole('button', { name: 'Upload Photo' }).click();
  await expect(page.getByText('Your Photo has been published')).toBeVisible();
  const { tenantMessages, journal } = site.organization;
  expect(tenantMessages).toMatchObject([
    { kind: 'announcement', where: 'Harborview Tower', title: 'Summer party' },
    { kind: 'gallery photo', where: 'Summer Party', text: 'The roof' },
  ]);
  const event = journal.find(({ fsbmt }) => fsbmt === 'createAnnouncement')!.parameters;
  const when = ['eventDate', 'eventTimeHour', 'eventTimeMins', 'eventTimeAMPM'];
  expect(when.map((name) => event.get(name))).toEqual(['07/04/2999', '07', '30', 'PM']);
});
