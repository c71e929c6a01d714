/** What the server refuses stands where it was entered, so that its author can read it and enter it again. */
import { expect, test } from './journey.ts';
import { ChangePage } from './screens/change.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { IncidentScreens } from './screens/incidents.ts';
import { LoginScreen } from './screens/login.ts';
import { TimeCardScreen } from './screens/time-cards.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { accepted, comments } from './accepted.ts';
import { underWay } from './under-way.ts';

/** A no stays a no, however much a server adds to it. */
const LOCKED = {
  page: JSON.stringify({
    success: false,
    message: ['It is locked.'],
    trace: 'at save\n'.repeat(2500),
  }),
};

test.beforeEach(async ({ page }) => {
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
});

test('a refused person can be read, and entered again; a refused removal is seen, too', async ({
  page,
  site: { organization },
}) => {
  const screens = new IncidentScreens(page);
  await screens.openList();
  await screens.rows.filter({ hasText: 'Vehicle Accident' }).first().click();
  await screens.unfold('Persons');
  const before = await screens.involved('Persons').allTextContents();
  const allow = organization.fail('updatePersons', LOCKED);
  await screens.tap('Add Person');
  await screens.fill({ NAME: 'Ann Lee', PHONE: '503555', NOTES: 'Saw it all.\nCall after 5.' });
  await screens.tap('Save');
  await untilDialog(page);
  await answer(page, /Person “Ann Lee” for incident “Vehicle Accident, .*”: It is locked/, 'Later');

  const refused = screens.involved('Persons').filter({ hasText: 'Refused' });
  await expect(refused).toHaveText(/Person “Ann Lee”/);
  await refused.getByRole('button').click();
  const change = new ChangePage(page);
  await change.says({
    NAME: 'Ann Lee',
    TYPE: 'Injured Party',
    PHONE: '503555',
    NOTES: 'Saw it all.\nCall after 5.',
  });
  await expect(change.body).toContainText('It is locked.');
  allow();
  await change.tap('Send once more');
  await answer(page, 'If you have entered this anew, it will be there twice', 'Send');
  await expect(change.body).toContainText('It waits no more');
  await page.goBack();
  await expect(screens.involved('Persons')).toHaveText([...before, 'Ann Lee']);

  organization.fail('deletePersons', LOCKED);
  await screens.tap('Delete Ann Lee');
  await answer(page, 'delete this', 'Yes');
  await untilDialog(page);
  await answer(page, 'Removed person “Ann Lee”', 'Later');
  await expect(screens.involved('Persons')).toHaveText([
    ...before,
    'Ann Lee',
    /“Ann Lee”.*Refused/s,
  ]);
  await refused.getByRole('button').click();
  await change.tap('Delete');
  await answer(page, 'Are you sure', 'Delete');
  await expect(refused).toHaveCount(0);
});

test('what is sent once more without a network stands in the history once, until the server has it', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.evaluate(() => navigator.serviceWorker.ready);
  const order = underWay(organization, 'tech@example.com', 'Leak');
  const allow = organization.fail('submitComment', LOCKED);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.comment('Valve is shut');
  await untilDialog(page);
  await answer(page, 'It is locked', 'Later');
  const lines = screens.history.getByRole('listitem').filter({ hasText: 'Valve is shut' });
  // The record was read again, and only the queue knows the comment.
  await expect(lines).toHaveText(/Comment “Valve is shut” refused/);
  allow();
  site.stop();
  await lines.getByRole('button').click();
  await new ChangePage(page).tap('Send once more');
  await page.goBack();
  await expect(lines).toHaveText(/Comment “Valve is shut” pending/);
  await expect(page.getByText('has refused')).toHaveCount(0);

  await site.returnTo(page);
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  await expect(lines).toHaveText(/^(?!.*pending).*Valve is shut/s);
});

test('refused hours stand on their day, marked, until others are taken', async ({
  page,
  site: { organization },
}) => {
  const screen = new TimeCardScreen(page);
  await screen.open();
  const allow = organization.fail('addTimeCardHours', LOCKED);
  const day = screen.days.last();
  await day.click();
  await expect(day).toContainText('0:00');
  await screen.hours('Regular').fill('7');
  await screen.tap('Save');
  await untilDialog(page);
  await answer(page, 'It is locked', 'Later');
  await expect(day).toContainText('7:00');
  await expect(screen.hours('Regular')).toHaveValue('');
  await screen.day.getByRole('button', { name: 'Refused' }).click();
  const change = new ChangePage(page);
  await change.says({ Regular: '07:00' });
  await page.goBack();

  allow();
  await screen.hours('Regular').fill('6');
  await screen.tap('Save');
  await expect(screen.calendar).not.toContainText('Refused');
  await expect(day).toContainText('6:00');
});

test('hours and material that were entered anew are booked once, whatever is tapped in the queue', async ({
  page,
  site: { organization },
}) => {
  const order = underWay(organization, 'tech@example.com', 'Leak');
  const allow = ['submitAddLabor', 'submitAddMaterial'].map((fsbmt) =>
    organization.fail(fsbmt, LOCKED),
  );
  const screens = new WorkOrderScreens(page);
  const close = async () => {
    await page.getByLabel('WORK SUMMARY').fill('New trap under the sink');
    await screens.tap('Close Task');
  };
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.addLabor('2');
  await screens.addMaterial('Supply Line 20 in', '3');
  await screens.openClosing();
  await close();
  await untilDialog(page);
  await answer(page, `work order ${order.id} is open again`, 'Later');
  await untilDialog(page);
  await answer(page, `Material for work order ${order.id}`, 'Later');
  expect(accepted(organization, order)).toEqual([]);

  for (const goOn of allow) goOn();
  await screens.row(order).click();
  await screens.addMaterial('Supply Line 20 in', '3');
  await screens.openClosing();
  // It asks for them, since none are booked: then they are no longer missed.
  await page.getByLabel('HOURS').fill('2');
  await close();
  await answer(page, /has refused:\nMaterial .*\n\nYou can enter it anew/, 'Go On');
  await expect.poll(() => order.status).toBe('Closed');
  const booked = ['submitAddMaterial', 'submitAddLabor', 'closeTask'];
  expect(accepted(organization, order)).toEqual(booked);

  await page.getByRole('navigation').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'View Queue' }).click();
  await page.getByRole('button', { name: 'Transaction Queue' }).click();
  for (const what of ['Labor', 'Material']) {
    const row = page.locator('#refusedList > li').filter({ hasText: what });
    await row.getByRole('button', { name: 'Send once more' }).click();
    const question = 'If you have entered this anew, it will be there twice.';
    await answer(page, `${what} for work order ${order.id}\n${question}`, 'Cancel');
  }
  expect(accepted(organization, order)).toEqual(booked);
});
