/** What must never happen to a technician's work, whatever befalls the phone and the network. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { ChangePage } from './screens/change.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { holdStore } from './stored.ts';
import { comments } from './accepted.ts';
import { allUnderWay } from './under-way.ts';

const TECH = 'tech@example.com';

/**
 * Places count from 0 in the order of `allUnderWay`, and the user needs more orders under way than
 * `place`. The summary is awaited so that a caller may stop the server straight afterwards with
 * the order already on screen.
 */
async function open(page: Page, place: number, organization: Organization) {
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(allUnderWay(organization, TECH)[place]!).click();
  await expect(screens.summary).toBeVisible();
  return screens;
}

async function logIn(page: Page): Promise<void> {
  await new LoginScreen(page).logInOnNewPhone(TECH);
}

test('what two windows have kept is sent once, in order, when the server is back', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  // Installed before the first page loads, so that the client's timers are set on this clock. It
  // holds for the whole context, so one `runFor` moves both windows.
  await page.clock.install();
  await page.goto('/');
  await logIn(page);
  const second = await context.newPage();
  // The second window shares the storage of the first, which is why nobody logs in here.
  await second.goto('/');
  const one = await open(page, 0, organization);
  const other = await open(second, 1, organization);
  site.stop();
  // Each comment has to appear in its history before the next one is written. That fixes the order
  // across the two windows, which the last line of the test relies on.
  await one.comment('first');
  await expect(one.history).toContainText('first');
  await other.comment('second');
  await expect(other.history).toContainText('second');
  await one.comment('third');
  await expect(one.history).toContainText('third');

  // One of the three gets no answer. The client has to send it again or find out what became of
  // it, and either way it may stand on the server only once.
  organization.fail('submitComment', 'answer lost', 1);
  await site.start();
  // Nobody touches the phone, and no event says that there is a server again.
  for (const { summary } of [one, other]) {
    await expect(summary).toContainText('Waiting to be sent');
  }
  // Seventy seconds of the client's timers. The loop above has shown both windows still waiting
  // with the server back, so it is the passing of time that sends the comments.
  await page.clock.runFor('01:10');
  for (const { summary, history } of [one, other]) {
    await expect(summary).not.toContainText('Waiting to be sent');
    await expect(history).not.toContainText('pending');
  }
  // Comparing the whole list checks three things at once: nothing is lost, nothing is doubled, and
  // the two windows have not changed places.
  expect(comments(organization)).toEqual(['first', 'second', 'third']);
});

test('a full disk leaves a comment in its field, and says that it is not saved', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const phone = new Phone(testInfo.outputPath('phone'));
  await logIn(await phone.open(site.address));
  await phone.close();
  // The browser looks for room when it starts, and seldom later.
  const page = await phone.open('about:blank');
  // The quota is set through the DevTools protocol, which only Chromium speaks. It is set from a
  // blank page, so that the client finds the small quota from its first moment.
  const browser = await page.context().newCDPSession(page);
  const { address: origin } = site;
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 });
  await page.goto(origin);

  const screens = await open(page, 0, organization);
  await screens.comment('Valve is shut');
  await answer(page, 'your change is not saved');
  const field = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  await expect(field).toHaveValue('Valve is shut');
  // A comment that could not be stored must not look like one that waits. It stays in the field
  // and out of the history.
  await expect(screens.history).not.toContainText('Valve is shut');

  // Without a `quotaSize` the override is lifted. Nothing is typed again after this: the tap sends
  // what the field has kept.
  await browser.send('Storage.overrideQuotaForOrigin', { origin });
  await screens.tap('Add Comment');
  await expect(field).toHaveValue('');
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  await phone.close();
});

test('what is half typed is still there after Back and a reload, and arrives as it was typed', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  await logIn(page);
  // Each sign can break on its own way to the server. In a form body a bare "+" is read as a
  // space, "&" ends a value and "%" begins an escape; the tags must stay text, the line break must
  // survive, and the wrench takes two UTF-16 units.
  const text = '5 m + 20% & “more”?\n<b>½</b> 🔧 €';
  await open(page, 0, organization);
  const field = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  await page.getByText('Add Comment').first().click();
  await holdStore(page);
  await field.fill(text);
  await page.goBack();
  // Back has to be done before the reload, or the reload could overtake it and only one of the two
  // would be tested.
  await expect(field).toBeHidden();
  await page.reload();
  const screens = await open(page, 0, organization);
  await expect(field).toHaveValue(text);
  await screens.tap('Add Comment');
  await expect.poll(() => comments(organization)).toEqual([text]);
});

test('who comes back to an iPhone that has ended its browser’s storage goes on with what they have typed', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.goto('/');
  await logIn(page);
  await (await open(page, 0, organization)).section('Add Comment');
  const field = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  // Opening a transaction on the present connection fails, and so does opening a new connection,
  // so the page can't recover by connecting again. The replacements live in this page's prototypes
  // only and are gone as soon as it loads anew.
  await page.evaluate(() => {
    const fail = (message: string, name: string) => () => {
      throw new DOMException(message, name);
    };
    IDBDatabase.prototype.transaction = fail('', 'InvalidStateError');
    IDBFactory.prototype.open = fail(
      'Connection to Indexed Database server lost. Refresh the page to try again',
      'UnknownError',
    );
  });
  await field.fill('Valve is shut');
  // The client has loaded its page again.
  await expect(field).toBeHidden();
  // The list is opened again because the reload has closed the order. The text was typed after the
  // storage broke, so it must have been kept in some way that does not need IndexedDB in the old
  // page.
  const screens = await open(page, 0, organization);
  await expect(field).toHaveValue('Valve is shut');
  await screens.tap('Add Comment');
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
});

test('a change that the server refuses is told, kept, and can be sent once more', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await page.goto('/');
  await logIn(page);
  // The same order that `open` takes for place 0. It is needed here for the number in the dialog
  // and for its row in the list.
  const order = allUnderWay(organization, TECH)[0]!;
  const screens = await open(page, 0, organization);
  // No count is given, so every sending is refused until the returned function is called. The
  // answer itself arrives in good order; it is its `success: false` that makes it a refusal.
  const refuse = organization.fail('submitComment', {
    page: JSON.stringify({ success: false, message: ['The work order is locked.'] }),
  });
  await screens.comment('Valve is shut');
  await untilDialog(page);
  const words = `Comment “Valve is shut” for work order ${order.id}: The work order is locked.`;
  await answer(page, words, 'Later');
  // "Later" must not throw the change away: the list marks the order, and the order leads to the
  // change with its text and the server's reason.
  await page.goBack();
  await expect(screens.row(order)).toContainText('Refused');
  await screens.row(order).click();
  await screens.tap('Show');
  const change = new ChangePage(page);
  await change.says({ COMMENT: 'Valve is shut' });
  await expect(change.body).toContainText('The work order is locked.');

  // The refusal has to end before the button is tapped, or the second sending would meet it as
  // well.
  refuse();
  await change.tap('Send once more');
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(screens.history).toContainText('Valve is shut');
  await expect(screens.history).not.toContainText('pending');
});

test('on a full disk a user who has logged out gets in again, and their work out', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  await logIn(page);
  const screens = await open(page, 0, organization);
  site.stop();
  await screens.comment('Valve is shut');
  await expect(screens.history).toContainText('Valve is shut');
  await page.getByRole('navigation').getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await answer(page, 'goes out after your next login');
  // The login screen shows that the log-out is through. Closing the phone sooner could leave the
  // user logged in, and the test would prove nothing about logging in on a full disk.
  await expect(new LoginScreen(page).button).toBeVisible();
  await phone.close();

  await site.start();
  page = await phone.open('about:blank');
  const browser = await page.context().newCDPSession(page);
  const { address: origin } = site;
  // The limit stands before the client loads, so the login itself has to manage with hardly any
  // room.
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 });
  await page.goto(origin);
  await new LoginScreen(page).logIn(TECH);
  await expect(page.locator('#pageMenu')).toBeVisible();
  // The comment was written before the log-out and is not touched again: it has outlived the
  // log-out and the restart, and goes out after the login although the disk is full.
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  await phone.close();
});
