/** Nothing is over at the server that lacks what it was checked for, whatever the server refuses. */
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { AnsweringScreen } from './screens/answering.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { underWay } from './under-way.ts';
import { accepted } from './accepted.ts';

/**
 * Both tests act for this user: the log-in uses it, and so do the lookups on the server's side,
 * which must find an inspection and a work order of the same person.
 */
const TECH = 'tech@example.com';
/**
 * The refusal is an ordinary JSON answer with `success: false`, not an HTTP error. Its message
 * comes back word for word in the dialogs below.
 */
const LOCKED = { page: JSON.stringify({ success: false, message: ['It is locked.'] }) };

// The clock is installed before the page loads, so that timers which the client sets from its
// start on already run by it.
test.beforeEach(async ({ page }) => {
  await page.clock.install();
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
});

const tasks = (page: Page) => page.locator('#myTasksCount');

test('an inspection is not completed without refused answers, nor loses them with its end', async ({
  page,
  site: { organization },
}) => {
  const walk = organization
    .inspectionsOf(TECH)
    .find(({ name }) => name === 'Monthly Fire Safety Walk')!;
  // With one section left, the three answers given below are all that the inspection needs before
  // it can be completed.
  organization.changeInspection(walk.id, (one) => {
    one.sections = one.sections.filter(({ name }) => name === 'Stairwells');
  });
  // Answers and completion are refused apart, and each call returns the function that lifts its
  // own refusal. That lets the test pass through three states: both refused, the completion alone
  // refused, nothing refused.
  const allow = organization.fail('submitAnswers', LOCKED);
  const allowEnd = organization.fail('submitAnswersComplete', LOCKED);
  const screens = new InspectionScreens(page);
  const answers = new AnsweringScreen(page);
  const count = (await tasks(page).textContent())!;
  await screens.openList();
  await screens.open(walk);
  await expect(screens.section('')).toHaveCount(1);
  await screens.openQuestions('Stairwells');
  await answers.choose('Doors close and latch', 'Pass');
  await answers.choose('Lights work', 'Pass');
  await answers.choose('What is stored here?', 'Boxes');
  await screens.tap('Save Section');
  await screens.tap('Complete Inspection');
  // The row goes and the count changes before the refusal is known, so the client shows the
  // completion ahead of the server's word. The dialog then has to bring both back.
  await expect(screens.row(walk)).toHaveCount(0);
  await expect(tasks(page)).not.toHaveText(count);

  await untilDialog(page);
  const refusal = `Answers for inspection “${walk.name}”: It is locked.`;
  // "Later" leaves the refused answers where they are. The completion is withdrawn with them,
  // hence the old count and the row that can be opened again.
  await answer(
    page,
    `${refusal}\nCompletion waits for that: inspection “${walk.name}” is open again.`,
    'Later',
  );
  await expect(tasks(page)).toHaveText(count);
  await screens.open(walk);
  await screens.openQuestions('Stairwells');
  await answers.choose('Doors close and latch', 'Pass');
  await answers.choose('Lights work', 'Pass');
  await screens.tap('Complete Inspection');
  await answer(page, refusal, 'Show');
  // This time the refusal is shown in its list, where the completion hangs on the answers instead
  // of standing as a fault of its own. The server has accepted neither.
  await expect(page.locator('#refusedList')).toContainText('With it: Completion');
  expect(accepted(organization)).toEqual([]);

  // From here on answers pass and the completion is still refused, so the next dialog names the
  // completion alone. The ticked "Boxes" proves that the answers outlived its refusal.
  allow();
  await page.goBack();
  await answers.choose('What is stored here?', 'Boxes');
  await screens.tap('Complete Inspection');
  await expect(screens.row(walk)).toHaveCount(0);
  await untilDialog(page);
  await answer(page, `Completion for inspection “${walk.name}”: It is locked.`, 'Later');
  await screens.open(walk);
  await screens.openQuestions('Stairwells');
  await expect(page.getByLabel('Boxes')).toBeChecked();

  allowEnd();
  await screens.tap('Complete Inspection');
  await expect(screens.row(walk)).toHaveCount(0);
  await expect.poll(() => walk.status).toBe('Completed');
  // The exact list also rules out repetition: the answers accepted in the round before are not
  // sent again with the second completion.
  expect(accepted(organization)).toEqual(['submitAnswers', 'submitAnswersComplete']);
});

test('a work order whose signature is refused is not closed without it', async ({
  page,
  site: { organization },
}) => {
  const order = underWay(organization, TECH, 'Keys and Access Cards');
  // A predicate picks the requests that carry a signature. Others, such as the labor and the
  // closing itself, would pass, so an order that stays open was held back by the client.
  const allow = organization.fail(({ parameters }) => parameters.has('isSignature'), LOCKED);
  const screens = new WorkOrderScreens(page);
  const close = async () => {
    await screens.openClosing();
    await screens.tap('Add Signature');
    await screens.sign('Renee', 'Okafor');
    await page.getByLabel('WORK SUMMARY').fill('Three keys cut');
    await screens.tap('Close Task');
  };
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.addLabor('1');
  await close();
  await expect(screens.row(order)).toHaveCount(0);

  await untilDialog(page);
  const refusal = `Signature for work order ${order.id}: It is locked.`;
  await answer(
    page,
    `${refusal}\nClosing waits for that: work order ${order.id} is open again.`,
    'Later',
  );
  // This reads the server's own record, not the screen: the closing must not have got through
  // ahead of its signature.
  expect(order.status).toBe('Open');

  // Signed anew, it lacks nothing.
  allow();
  await screens.row(order).click();
  await close();
  await expect.poll(() => order.status).toBe('Closed');
  // One signature means that the refused one was not stored and the new one did not arrive twice.
  expect(order.documents.filter(({ kind }) => kind === 'signature')).toHaveLength(1);
});
