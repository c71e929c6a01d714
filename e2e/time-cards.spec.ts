/** A week's hours, from the basement to the approver and back. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { TimeCardScreen } from './screens/time-cards.ts';

const TECH = 'tech@example.com';

/**
 * The screen returned is bound to the page it was given. A test that kills its phone must build a
 * new one on the page it opens next, and it does so without this function, because the login has
 * to outlive the kill.
 */
async function logIn(page: Page, user: string): Promise<TimeCardScreen> {
  await new LoginScreen(page).logInOnNewPhone(user);
  const screen = new TimeCardScreen(page);
  await screen.open();
  return screen;
}

test('a week submitted in a basement is sent back, mended and submitted again', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screen = await logIn(page, TECH);
  // The page is opened again below while the server is still down, so an active service worker
  // must be there to answer for it before the site stops.
  await page.evaluate(() => navigator.serviceWorker.ready);
  // Reads the journal anew at each call and counts only what the server has applied, not requests
  // that failed.
  const submitted = () =>
    organization.journal.filter(
      ({ outcome, parameters }) => outcome === 'applied' && parameters.get('submitted') === '1',
    );

  site.stop();
  await screen.hours('Regular').fill('7');
  await screen.hours('Overtime').fill('2');
  await screen.comment('Overtime').fill('Boiler');
  await screen.tap('Save and Submit');
  await answer(page, 'Save and Submit Time Card?');
  await expect(screen.calendar).toContainText(/submitted/i);
  await phone.kill();

  page = await phone.open(site.address);
  screen = new TimeCardScreen(page);
  await screen.open();
  await expect(screen.calendar).toContainText('Waiting to be sent');
  await expect(screen.hours('Regular')).toHaveJSProperty('readOnly', true);
  // The calendar has said "submitted" since before the kill, yet the server has applied nothing:
  // so far the submission exists on the phone alone.
  expect(submitted()).toEqual([]);
  await site.returnTo(page);
  await expect(screen.calendar).not.toContainText('Waiting to be sent');
  const { parameters } = submitted()[0]!;
  // The date travels as month/date/year, while the server's days are keyed year-month-date:
  // "03/09/2031" is looked up as "2031-03-09". The parts are not padded here, so they must arrive
  // with their zeros.
  const [month, date, year] = parameters.get('labor_date')!.split('/');
  const reported = () => organization.timeCardOf(TECH).get(`${year}-${month}-${date}`)!;
  expect(reported().status).toBe('submitted');
  expect(reported().entries[0]!.hours).toBe(7);
  // One submission may take more than one request. Whatever it took the first time, the second
  // must take as many again: with 5 here, the poll below waits for 10.
  const count = submitted().length;

  organization.judgeTimeCard(TECH, 'rejected', 'Which boiler?');
  // The judgement is made on the server alone, so the screen is left and opened again before the
  // test looks for it.
  await screen.tap('Back');
  await screen.open();
  await expect(screen.calendar).toContainText('Which boiler?');
  await screen.comment('Overtime').fill('The one in the north tower');
  await screen.tap('Save and Submit');
  await answer(page, 'Save and Submit Time Card?');
  await expect(screen.calendar).not.toContainText('Which boiler?');
  // The calendar can drop the rejection before the server has the new submission, so the server is
  // polled before its entries are read.
  await expect.poll(() => submitted().length).toBe(2 * count);
  expect(reported().entries[1]!.comment).toBe('The one in the north tower');

  organization.judgeTimeCard(TECH, 'approved');
  await screen.tap('Back');
  await screen.open();
  await expect(screen.calendar).toContainText(/approved/i);
  await phone.close();
});

test('hours being typed outlive a dead phone, and nobody logs out over them unasked', async ({
  site,
}, testInfo) => {
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screen = await logIn(page, TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.getByRole('button', { name: 'Next week' }).click();
  // Days count from 0, so this is the fourth day of next week. After the restart nobody chooses a
  // week or a day, so the screen has to come back to both by itself.
  await screen.days.nth(3).click();
  await screen.hours('Regular').fill('6');
  const day = await screen.day.getByRole('heading').textContent();
  // Pretends that the page is being hidden and waits for word on the "store" channel. The listener
  // is added before the event is sent, or the message could be missed. Without this wait the kill
  // could come before the typed hours are written down.
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        new BroadcastChannel('store').addEventListener('message', () => resolve(), { once: true });
        document.dispatchEvent(new Event('visibilitychange'));
      }),
  );
  await phone.kill();

  page = await phone.open(site.address);
  screen = new TimeCardScreen(page);
  await screen.open();
  await expect(screen.day).toContainText(day!);
  await expect(screen.day).toContainText('Not saved yet');
  await expect(screen.hours('Regular')).toHaveValue('6');

  await page.getByRole('button', { name: 'Menu' }).click();
  await answer(page, 'You have made changes in Time Card. Save?', 'Save');
  await screen.tap('Log Out');
  await new LoginScreen(page).logInFirst('manager@example.com');
  await screen.open();
  await expect(screen.day).not.toContainText(day!);
  // Exactly one saving may be found, and under the technician's name, although somebody else is
  // logged in by now.
  const saved = site.organization.journal.filter(({ fsbmt }) => fsbmt === 'addTimeCardHours');
  expect(saved.map(({ user, parameters }) => [user, parameters.get('hours_21')])).toEqual([
    [TECH, '6'],
  ]);
  await phone.close();
});
