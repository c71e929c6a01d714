/** One record on two phones, of which one is in a basement: neither takes back what the other has entered. */
import type { Browser, Page } from '@playwright/test';
import type { WorkOrder } from '../standin/data/records.ts';
import { runUntil } from './clock.ts';
import { expect, test, type TestSite } from './journey.ts';
import { underWay } from './under-way.ts';
import { drawAtOnce } from './quick.ts';
import { AnsweringScreen } from './screens/answering.ts';
import { answer } from './screens/dialog.ts';
import { Inbox } from './screens/inbox.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { PMTaskScreens } from './screens/pm-tasks.ts';
import { TimeCardScreen } from './screens/time-cards.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { untilStored } from './stored.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
}

/** Logs the same user in on a phone and on a tablet. */
async function onBoth(page: Page, browser: Browser, site: TestSite): Promise<Page> {
  // A context of its own shares no storage or login with the page, as a second device would not.
  // The address must be given, since `logIn` goes to "/". Whoever calls this has to close the
  // context.
  const context = await browser.newContext({ baseURL: site.address });
  await drawAtOnce(context);
  const tablet = await context.newPage();
  await Promise.all([page, tablet].map(logIn));
  return tablet;
}

test('a week is submitted with the hours of both', async ({ page, browser, site }) => {
  const tablet = await onBoth(page, browser, site);
  const [here, there] = [new TimeCardScreen(page), new TimeCardScreen(tablet)];
  // Both open the week while they are online. The tablet needs it on screen before it loses the
  // network and has to work from what it has.
  for (const screen of [here, there]) {
    await screen.open();
    await screen.tap('Next week');
  }
  await tablet.context().setOffline(true);
  await there.hours('Overtime').fill('2');
  await there.comment('Overtime').fill('Boiler');
  await there.tap('Save and Submit');
  await answer(tablet, 'Save and Submit Time Card?');
  await expect(there.calendar).toContainText('Waiting to be sent');

  await here.hours('Regular').fill('8');
  await here.tap('Save');
  // The first day is open to begin with, and this is the second. The phone thus saves 8 hours on
  // one day and 6 on the next, while the tablet has entered overtime on the first day only.
  await here.days.nth(1).click();
  await here.hours('Regular').fill('6');
  await here.tap('Save');
  // The last two days in the order in which the server holds them, read anew at each call. An
  // entry may still be missing at first, hence the `?.` below.
  const days = () => [...site.organization.timeCardOf(TECH).values()].slice(-2);
  await expect.poll(() => days().map(({ entries }) => entries[0]?.hours)).toEqual([8, 6]);

  await tablet.context().setOffline(false);
  // The 8 regular hours from the phone and the 2 of overtime from the tablet make 10:00. The
  // tablet had no regular hours when it submitted, so sending its week as it stood would have
  // wiped out the 8.
  await expect(there.days.nth(0)).toContainText('10:00');
  await expect(there.days.nth(1)).toContainText('6:00');
  await expect.poll(() => days().map(({ status }) => status)).toEqual(['submitted', 'submitted']);
  // The entries of the first day in their order: regular from the phone, overtime from the tablet,
  // and a third that neither has filled in.
  expect(days()[0]!.entries.map(({ hours }) => hours)).toEqual([8, 2, 0]);
  await tablet.context().close();
});

test('each changes the status of a work order, until the office closes it', async ({
  page,
  browser,
  site,
}) => {
  const { organization } = site;
  // Critical must be off at the start, or ticking it on the tablet would change nothing and the
  // test could not tell whose value has won.
  const order = organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, critical, status }) => arrivedAt && !critical && status === 'Open')!;
  const tablet = await onBoth(page, browser, site);
  const [here, there] = [new WorkOrderScreens(page), new WorkOrderScreens(tablet)];
  for (const screens of [here, there]) {
    await screens.openList('My Work Orders');
    await screens.row(order).click();
    await screens.section('Update Status');
  }
  // The phone's form was opened with Critical off and is saved offline. When it goes out at last,
  // it may carry the flag but not the old state of Critical.
  await page.context().setOffline(true);
  await page.getByLabel('FLAG').selectOption('Parts Ordered');
  await page.locator('#btnStatusSave').click();
  await expect(here.summary).toContainText('Waiting to be sent');
  await tablet.getByLabel('Critical').check();
  await tablet.locator('#btnStatusSave').click();
  await expect.poll(() => order.critical).toBe(true);
  await tablet.context().close();

  await page.context().setOffline(false);
  await expect(here.summary).toContainText('Critical');
  await expect(here.summary).not.toContainText('Waiting to be sent');
  expect(order).toMatchObject({ flag: 2, critical: true });

  const { taskCount } = new Inbox(page);
  // Read while the order is still open, to be compared after the office has closed it: from 12
  // tasks the count must go to 11.
  const tasks = Number(await taskCount.innerText());
  await page.context().setOffline(true);
  // The page must have noticed the loss before the network comes back. Otherwise there might be no
  // return for it to act on, and it would not look for the office's change.
  await expect(page.getByText('Offline. You can go on working')).toBeVisible();
  organization.changeWorkOrder(order.id, (one) => (one.status = 'Closed'));
  await page.context().setOffline(false);
  await expect(here.summary).toContainText('Closed');
  await expect(here.summary).not.toContainText('Critical');
  await expect(taskCount).toHaveText(String(tasks - 1));
});

/** The work order is changed there, and the phone hears of it. */
async function inOffice(page: Page, order: WorkOrder, change: () => void): Promise<void> {
  const offline = page.getByText('Offline. You can go on working');
  // It may still stand there from the last time.
  await expect(offline).toBeHidden();
  change();
  await page.context().setOffline(true);
  await expect(offline).toBeVisible();
  await page.context().setOffline(false);
  await untilStored(page, `wo_501_${order.id}`, `"fcode":${order.code}`);
}

test('a hold leaves Critical as the office has it by then', async ({ page, site }) => {
  const { organization } = site;
  const order = organization
    .workOrdersOf(TECH)
    .find(({ arrivedAt, critical, status }) => arrivedAt && !critical && status === 'Open')!;
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  // Changes the server's own `order` and returns once the phone has stored the result, so the
  // steps after it can rely on the phone knowing.
  const setCritical = (critical: boolean) =>
    inOffice(page, order, () =>
      organization.changeWorkOrder(order.id, () => (order.critical = critical)),
    );

  await screens.section('Update Status');
  await page.getByLabel('FLAG').selectOption('Parts Ordered');
  // This opens the form of the hold; "Put on Hold" below, with a small "o", sends it. The office
  // changes Critical in between, while the form is already open.
  await screens.tap('Put On Hold');
  await page.locator('#txtStatusComment').fill('Part ordered');
  await setCritical(true);
  await screens.tap('Put on Hold');
  await expect.poll(() => order.status).toBe('Open/On-Hold');
  // The user has not touched Critical. The form was opened with it off, and sending that along
  // would take back what the office has just set.
  expect(order.critical).toBe(true);

  // The opposite case: now the user has unticked it, so their value must win and reach the server
  // together with the end of the hold.
  await page.getByLabel('Critical').uncheck();
  await screens.resolveHold();
  await expect.poll(() => order).toMatchObject({ status: 'Open', critical: false });
  await setCritical(true);
  // The open form takes over the office's new Critical without losing the flag. The user's own
  // untick was sent with the last change and has no more say, so the hold that follows must leave
  // Critical on.
  await expect(page.getByLabel('Critical')).toBeChecked();
  await expect(page.getByLabel('FLAG').locator(':checked')).toHaveText('Parts Ordered');
  await screens.putOnHold('Part ordered');
  await expect.poll(() => order).toMatchObject({ status: 'Open/On-Hold', critical: true });
});

/** The user has typed the summary of an order, and is about to close it. */
async function writeSummary(
  page: Page,
  { organization }: TestSite,
  issueType: string,
  summary: string,
): Promise<{ order: WorkOrder; screens: WorkOrderScreens }> {
  // The order is altered on the server before anybody logs in, so the phone never sees it with
  // another type or form.
  const order = underWay(organization, TECH, issueType);
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await screens.addLabor('1');
  // The hour has to be on the server before the closing begins, so that only the closing is left
  // to do when the office steps in. "Save & Close" opens the form; it is "Close Task", tapped by
  // the caller, that goes on.
  await expect.poll(() => order.hours).toBe(1);
  await screens.tap('Save & Close');
  await page.getByLabel('WORK SUMMARY').fill(summary);
  return { order, screens };
}

test('who closes a work order hears first what the office has made of it since', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const { order, screens } = await writeSummary(
    page,
    site,
    'Exit Sign or Extinguisher',
    'New lamp',
  );
  const setStatus = (status: typeof order.status) =>
    inOffice(page, order, () =>
      organization.changeWorkOrder(order.id, () => (order.status = status)),
    );

  // The phone knows of the hold before the tap, and the closing stops at a message. Once the hold
  // is lifted the summary must still be there, as the order has changed twice beneath it.
  await setStatus('Open/On-Hold');
  await screens.tap('Close Task');
  await answer(page, 'This work order is on hold now. Resolve the hold first');
  await setStatus('Open');
  await expect(page.getByLabel('WORK SUMMARY')).toHaveValue('New lamp');
  await screens.tap('Close Task');
  // The second step of closing. The order changes hands while this question is open, so the check
  // can't be done once at "Close Task" alone: it has to come again at "Save".
  await page.getByLabel('Serial number').fill('A 17');
  // If the own list comes first, the order is gone from this phone, with its new assignee.
  const handedOver = /Diane Whitaker has this work order now|no longer yours/;
  // While the last question is answered, too.
  await inOffice(page, order, () => organization.assignWorkOrder(order.id, 'manager@example.com'));
  await screens.tap('Save');
  // Cancel leads back to the summary with nothing sent, which the untouched status on the server
  // confirms.
  await answer(page, handedOver, 'Cancel');
  await expect(page.getByLabel('WORK SUMMARY')).toHaveValue('New lamp');
  expect(order.status).toBe('Open');
  await screens.tap('Close Task');
  // Here the user insists. The question about the serial number comes back with its answer kept,
  // and the closing then goes through although somebody else has the order.
  await answer(page, handedOver, 'Close Task');
  await expect(page.getByLabel('Serial number')).toHaveValue('A 17');
  await screens.tap('Save');
  await expect.poll(() => order).toMatchObject({ status: 'Closed', workSummary: 'New lamp' });
});

test('what is written about an order that the office closes meanwhile becomes a comment', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const { order, screens } = await writeSummary(page, site, 'Restroom Supplies', 'Towels brought');
  await inOffice(page, order, () =>
    organization.changeWorkOrder(order.id, () => {
      // The office closes with a summary of its own. That makes two texts for one field, and the
      // user's must not replace it.
      order.status = 'Closed';
      order.workSummary = 'Called off';
    }),
  );
  await screens.tap('Close Task');
  await answer(page, /This work order is closed already\./, 'Send');
  // All of the history in one string, so that the text is found wherever it stands among the
  // entries.
  const comments = () => order.history.map(({ details }) => details).join('\n');
  await expect.poll(comments).toContain('Towels brought');
  // The user's words are in the history by now, and the summary is still the office's.
  expect(order).toMatchObject({ status: 'Closed', workSummary: 'Called off' });
});

test('two technicians leave the basement together, and the steps of both are done', async ({
  page,
  browser,
  site,
}) => {
  const { organization } = site;
  // Two steps at least are needed, one for each technician.
  const task = organization.pmTasksOf(TECH).find(({ steps }) => steps.length > 1)!;
  const tablet = await onBoth(page, browser, site);
  const phones = [page, tablet];
  for (const [place, phone] of phones.entries()) {
    const screens = new PMTaskScreens(phone);
    await screens.openList('My PM Tasks');
    await screens.open(task);
    // Each phone loses its network only after it has opened the task. The first one's step is not
    // sent before the second opens it, so both begin with neither step done.
    await phone.context().setOffline(true);
    // One value for each step, from the top; an empty one leaves its step alone. The phone ticks
    // the first step, the tablet only the second.
    await screens.tick(...(place === 0 ? (['Done'] as const) : (['', 'Done'] as const)));
    await screens.saveSteps();
    await expect(screens.history).toContainText('Save steps pending');
  }
  // Counts how often this task has been asked for, so that the test can tell when both phones have
  // looked at it again.
  const reads = () =>
    organization.journal.filter(
      ({ name, parameters }) => name === 'TaskList' && parameters.get('sr') === String(task.id),
    ).length;
  const before = reads();
  // Each has read the task before the other tells of it.
  const goOn = organization.fail('submitSaveSteps', 'late');
  for (const phone of phones) await phone.context().setOffline(false);
  await expect.poll(reads).toBe(before + 2);
  goOn();
  const done = () => task.steps.filter(({ state }) => state === 'done').length;
  // Had the tablet sent the first step as empty in earnest, or the phone the second, only one
  // would be done here.
  await expect.poll(done).toBe(2);
  await tablet.context().close();
});

/** A walk of three sections, open on both: `answerOthers` answers all but the first one on the tablet. */
async function shareWalk(page: Page, browser: Browser, site: TestSite) {
  const { organization } = site;
  const walk = organization.inspectionsOf(TECH).find(({ kind }) => kind === 'dynamic')!;
  organization.changeInspection(walk.id, (one) => (one.sections = one.sections.slice(0, 3)));
  const [lobby, dock, garage] = walk.sections;
  const tablet = await onBoth(page, browser, site);
  const [here, there] = [new InspectionScreens(page), new InspectionScreens(tablet)];
  for (const screens of [here, there]) {
    await screens.openList();
    await screens.open(walk);
    await screens.tap('Start Inspection');
  }
  async function answerOthers(): Promise<void> {
    await there.openSection('Floor 1', dock!.name);
    await pass(tablet);
    await tablet.getByLabel('Remarks').fill('Lock is broken');
    await there.tap('NEXT');
    await answer(tablet, 'Save your work', 'Save');
    await expect(there.sectionTitle).toContainText(garage!.name);
    await pass(tablet);
    await there.tap('Save');
    // The second question is the last that `pass` answers. Once the server has it the tablet can
    // go, as the section before was saved on the way here.
    await expect.poll(() => garage!.questions[1]!.answer.chosen.size).toBe(1);
    await tablet.context().close();
  }
  // For each section the numbers of the chosen answers, then the text if there is one. Two passes
  // and a remark give [0, 0, 'Lock is broken']; an unanswered question adds nothing.
  const answers = () =>
    walk.sections.map(({ questions }) =>
      questions.flatMap(({ answer: { chosen, text } }) => [...chosen, ...(text ? [text] : [])]),
    );
  return { walk, lobby: lobby!, dock: dock!, garage: garage!, here, answerOthers, answers };
}

/**
 * Answers the two questions and leaves Remarks as it is, so a remark already there must survive
 * it. "Pass" is the first choice and shows up as 0 in `answers`.
 */
async function pass(phone: Page): Promise<void> {
  const answers = new AnsweringScreen(phone);
  await answers.choose('Door and lock', 'Pass');
  await answers.choose('Lights and switches', 'Pass');
}

test('two inspectors share a walk: in the basement neither answers anew what the other has answered', async ({
  page,
  browser,
  site,
}) => {
  const { walk, lobby, dock, garage, here, ...shared } = await shareWalk(page, browser, site);
  // The tablet is done before the phone opens its first section, so its answers are on the server
  // while the phone still has to fetch them.
  await shared.answerOthers();
  // One section can't be had before the phone is in the basement.
  site.organization.fail(({ parameters }) => parameters.get('qsid') === String(garage.id), {
    status: 500,
  });
  await here.openSection('Floor 1', lobby.name);
  // The network may go only when the tablet's remark is in the phone's own store, since the second
  // section is read from there below.
  await untilStored(page, `_${dock.id}`, 'Lock is broken');
  await page.context().setOffline(true);
  await pass(page);
  await here.tap('NEXT');
  await answer(page, 'Save your work', 'Save');
  await expect(page.getByLabel('Remarks')).toHaveValue('Lock is broken');
  await here.tap('NEXT');
  await expect(page.getByText('A colleague’s answers are still on their way')).toBeVisible();
  // The phone can't show what the colleague has answered here, so only the remark is filled in and
  // both questions stay empty on its screen.
  await page.getByLabel('Remarks').fill('Swept');
  await here.tap('Save');
  await here.tap('Complete');
  await expect(page.getByText('Completed: Quarterly Suite Walk')).toBeVisible();
  await expect(here.row(walk)).toHaveCount(0);

  await page.context().setOffline(false);
  await expect.poll(() => walk.status).toBe('Completed');
  // In the last section the two passes are the tablet's and the remark is the phone's. The
  // questions that were empty on the phone must not have been sent as answers.
  expect(shared.answers()).toEqual([
    [0, 0],
    [0, 0, 'Lock is broken'],
    [0, 0, 'Swept'],
  ]);
});

test('the last of two inspectors completes their walk, whatever the other has answered since the page opened', async ({
  page,
  browser,
  site,
}) => {
  const { walk, lobby, here, answerOthers, answers } = await shareWalk(page, browser, site);
  await here.openSection('Floor 1', lobby.name);
  // Answered but not yet saved: the tablet does its part while the phone has its own answers open.
  await pass(page);
  await answerOthers();
  // Holds the phone's answers on their way until `goOn`, so that "Complete" is tapped while they
  // are still out.
  const goOn = site.organization.fail('submitAnswers', 'late');
  await here.tap('Save');
  // It still looks closed.
  await page.getByRole('button', { name: 'Complete', exact: true }).click({ force: true });
  await expect(page.getByText('Looking for what colleagues have answered')).toBeVisible();
  goOn();
  await expect(here.row(walk)).toHaveCount(0);
  await expect.poll(() => walk.status).toBe('Completed');
  expect(answers()).toEqual([
    [0, 0],
    [0, 0, 'Lock is broken'],
    [0, 0],
  ]);
});

test('what is corrected on the tablet once the phone has lost its network stays', async ({
  page,
  browser,
  site,
}) => {
  const { organization } = site;
  // For the phone only: the tablet gets a context of its own and runs on real time.
  await page.clock.install();
  const tablet = await onBoth(page, browser, site);
  const [phone, other] = [new TimeCardScreen(page), new TimeCardScreen(tablet)];
  // The first entry of the last day, the one both devices write to. It is undefined as long as the
  // day has none.
  const hours = () => [...organization.timeCardOf(TECH).values()].at(-1)!.entries[0]?.hours;
  // Waits until the server has the value, so the savings happen strictly one after another: 6 from
  // the tablet, 8 from the phone, 6 from the tablet.
  async function save(screen: TimeCardScreen, value: number): Promise<void> {
    await screen.hours('Regular').fill(String(value));
    await screen.tap('Save');
    await expect.poll(hours).toBe(value);
  }
  async function open(screen: TimeCardScreen): Promise<void> {
    await screen.open();
    await screen.tap('Next week');
  }
  await Promise.all([phone, other].map(open));
  await save(other, 6);
  await save(phone, 8);
  await page.context().setOffline(true);
  // The tablet opens the week again to see the phone's 8 before it goes back to 6. Its last saving
  // is thus a deliberate correction and not an old value sent late.
  await tablet.goBack();
  await open(other);
  await expect(other.hours('Regular')).toHaveValue('8');
  await save(other, 6);
  await page.context().setOffline(false);
  const saved = () => organization.journal.filter(({ fsbmt }) => fsbmt === 'addTimeCardHours');
  // Long enough for the phone to look at what has become of its own.
  await runUntil(page, async () => expect(saved()).toHaveLength(3));
  expect(hours()).toBe(6);
  await tablet.context().close();
});
