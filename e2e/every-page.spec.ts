/**
 * Every page in its usual states, as those meet it who listen, who use the keyboard, or who need large
 * text. `PICTURES=folder` makes pictures of them all: on a phone, with text twice as large, on a tablet.
 */
import type { Page } from '@playwright/test';
import { formFor } from '../standin/data/workorders/work-order-forms.ts';
import { configured } from '../standin/web.ts';
import { expect, test } from './journey.ts';
import { look, prepareToLook } from './look.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { EquipmentScreens } from './screens/equipment.ts';
import { ImpairmentScreens } from './screens/impairments.ts';
import { IncidentScreens } from './screens/incidents.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { PMTaskScreens } from './screens/pm-tasks.ts';
import { TenantMessageScreens } from './screens/tenant-messages.ts';
import { TenantScreens } from './screens/tenants.ts';
import { TimeCardScreen } from './screens/time-cards.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { underWay } from './under-way.ts';

/**
 * The user of most tests here; those that need other rights or data name their own.
 */
const TECH = 'tech@example.com';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ contextOptions: { reducedMotion: 'reduce' }, expectedErrors: /^Connecting to 'blob:/ });

// Settings and preparation come before `goto`, because the page takes them up as it loads.
test.beforeEach(async ({ page, site }) => {
  // With an operator's settings, such as the support's contacts.
  site.client = configured(site.client, {});
  await prepareToLook(page);
  await page.goto('/');
});

/**
 * Takes the whole way in at once. Tests whose subject is the log-in itself call `LoginScreen` step
 * by step instead.
 */
async function logIn(page: Page, user = TECH): Promise<void> {
  await new LoginScreen(page).logInOnNewPhone(user);
}

/** The first whose words begin so: some say how much is behind them, too. */
const tap = (page: Page, words: string) =>
  page
    .getByRole('button', { name: new RegExp(`^${words}\\b`) })
    .first()
    .click();
/**
 * The search is confined to the navigation, since a page may have a button with the same words as
 * a tab. It also leaves a page from any depth, where `goBack` takes one step.
 */
const goTo = (page: Page, tab: string) =>
  page.getByRole('navigation').getByRole('button', { name: tab }).click();

// A wrong password comes first, so that the refusal is seen on the same page as the empty form.
// The log-in that follows stops at each page on the way to the menu.
test('log-in and menu', async ({ page }) => {
  const login = new LoginScreen(page);
  await look(page, 'LOGIN');
  await login.logIn(TECH, 'wrong');
  await page.getByRole('alertdialog').waitFor();
  // The same heading is looked at twice. The added word keeps the states of one page apart, here
  // and in the tests below.
  await look(page, 'LOGIN', 'refused');
  await answer(page, 'not correct');
  await login.logIn(TECH);
  await look(page, 'All Done!');
  await tap(page, 'Continue');
  // A notice about the version lies over the menu and has to be answered before the menu can be
  // looked at.
  await answer(page, 'This version');
  await look(page, 'Welcome');
});

// Visits the pages around work orders in one go. After each look a step back returns to the order,
// from which the next page is opened, so a page that adds a step to the history would upset all
// that follow.
test('work orders', async ({ page, site }) => {
  const order = underWay(site.organization, TECH, 'Keys and Access Cards', 1202);
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await page.locator('#liWorkOrders').click();
  await look(page, 'Work Orders');
  await tap(page, 'Work Orders by Location');
  await look(page, 'Work Orders by Location');
  await page.goBack();
  await tap(page, 'My Work Orders');
  // Lists fill after their heading is there. Waiting for a row keeps the look from catching an
  // empty list; the later tests do the same.
  await screens.rows.first().waitFor();
  await look(page, 'My Work Orders');
  // A row that offers "Acknowledge" is an order not yet taken up, and its page differs from that
  // of the order under way below.
  await screens.rows.filter({ hasText: 'Acknowledge' }).first().click();
  await screens.summary.waitFor();
  await look(page, '', 'new work order');
  await page.goBack();
  await screens.row(order).click();
  await look(page, order.building.name, 'work order');
  await tap(page, 'Put On Hold');
  await look(page, 'Put on Hold');
  await page.goBack();
  await screens.openClosing();
  await look(page, 'Close Task');
  await page.goBack();
  await tap(page, 'Add Signature');
  await page.locator('canvas').waitFor();
  await look(page, order.building.name, 'signature');
  await page.goBack();
  // The map asks for an agreement first. One step back from the map leads to the order and not to
  // the agreement, as the material list used next is on the order's page.
  await tap(page, 'Show Map');
  await look(page, order.building.name, 'agreement');
  await tap(page, 'AGREE');
  await look(page, 'Map');
  await page.goBack();
  // "Create New" is an entry of the list of materials, and choosing it opens a page of its own.
  await page.locator('#ddMaterial').selectOption({ label: '-- Create New --' });
  await look(page, 'Add Material');
  await page.goBack();
  await page.locator('#woPhotoBtn').click();
  await look(page, 'Add Photo');
  await tap(page, 'Take Camera Photo');
  await tap(page, 'Take Photo');
  // The picture is there a moment after the shutter. Until then the page would look as it did
  // before.
  await page.getByAltText('The photo').waitFor();
  await look(page, 'Add Photo', 'taken');
  await tap(page, 'Save');
  await page.locator('#tblPhotosWO button').first().click();
  await page.locator('#photoBox').waitFor();
  await look(page, '', 'photo');
  await page.goBack();
  // Going offline stands at the end because it lasts for the rest of the test. The comment then
  // has to wait on the phone, and the page is looked at in that state.
  await page.context().setOffline(true);
  await screens.comment('Valve shut');
  await look(page, order.building.name, 'work order without a network');
});

// Two ways to the coding: from an order that has books, and from the form for a new order.
test('new work order, books and questions', async ({ page, site }) => {
  const order = underWay(site.organization, TECH, 'Exit Sign or Extinguisher', 1205);
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await look(page, order.building.name, 'work order with books');
  await tap(page, 'Add Coding');
  await look(page, 'Coding');
  await page.goBack();
  // Pressed by its id, this leads to the closing page, which for this order also shows hours.
  await page.locator('#btnSaveCommentAndComplete').click();
  await look(page, 'Close Task', 'with hours');
  // The order is left by way of the menu, so that the new form does not depend on how deep the
  // pages before it went.
  await goTo(page, 'Menu');

  const form = new NewWorkOrderScreen(page);
  await form.open();
  // The building is chosen before the issue type, and both before "Add Coding".
  await form.choose('BUILDING', order.building.name);
  await form.choose('ISSUE TYPE', 'Lights Out');
  await tap(page, 'Add Coding');
  await look(page, 'New Work Order');
  // The field for the suite opens a dialog to search in, which is a state of the form worth its
  // own look.
  await page.locator('#ddNewWOSuite').click();
  await page.locator('dialog.search').waitFor();
  await look(page, 'New Work Order', 'search');
});

test('what is asked before a work order ends', async ({ page, site }) => {
  const user = 'vendor@example.com';
  const order = underWay(site.organization, user, 'Alarm or Detector', 1210);
  // The form is attached on the server before the user logs in, so the phone gets it together with
  // the order.
  order.form = formFor('Lights Out');
  await logIn(page, user);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  // "Complete Task" does not end this order yet. It leads to the form, and saving the form leads
  // to the questions, which share its heading. The test stops there, with the order still open.
  await tap(page, 'Save & Complete');
  await page.getByRole('textbox', { name: 'Comment' }).fill('New lamps');
  await tap(page, 'Complete Task');
  await look(page, 'Form Data Entry');
  await page.getByLabel('Lamps replaced').fill('4');
  await tap(page, 'Save');
  await page.getByRole('radio', { name: 'Yes' }).waitFor();
  await look(page, 'Form Data Entry', 'questions');
});

// The clock is seen paused, with its guide, and after it was stopped. Start, pause and stop have
// to come in this order, since each button depends on the state that the one before has left.
test('work clock', async ({ page, site }) => {
  const order = underWay(site.organization, TECH, 'Leak', 1204);
  await logIn(page);
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  await tap(page, 'Start Work');
  await tap(page, 'Pause');
  await look(page, order.building.name, 'paused clock');
  await page.locator('#btnWoHelpTimer').click();
  await look(page, order.building.name, 'guide to the clock');
  // The same button opens and closes the guide. It is closed again so that it does not cover the
  // last look.
  await page.locator('#btnWoHelpTimer').click();
  await tap(page, 'Stop');
  await look(page, order.building.name, 'recorded time');
});

test('preventive maintenance', async ({ page, site }) => {
  await logIn(page);
  const screens = new PMTaskScreens(page);
  // Takes the user's first task from the server, so its name can be expected as the heading. The
  // user must have at least one, which the `!` below takes for granted.
  const [task] = site.organization.pmTasksOf(TECH);
  await page.locator('#liPMs').click();
  await look(page, 'Preventive Maintenance');
  await tap(page, 'My PM Tasks');
  await screens.rows.first().waitFor();
  await look(page, 'My PM Tasks');
  await screens.open(task!);
  await look(page, task!.name, 'PM task');
  await tap(page, 'Save & Complete');
  await look(page, 'Complete Task');
});

// One known machine serves for all pages that hang on a record. Codes of two other kinds follow,
// one of a location and one unknown, and then the search.
test('equipment', async ({ page }) => {
  await logIn(page);
  const equipment = new EquipmentScreens(page);
  await equipment.scan('EQ-1201-3');
  await look(page, 'Equipment Record');
  await tap(page, 'Edit');
  await look(page, 'Edit Equipment');
  await page.goBack();
  await tap(page, 'Upcoming Tasks');
  const planned = page.locator('#upcomingTasksList button');
  await planned.first().waitFor();
  await look(page, 'Upcoming Tasks');
  await planned.first().click();
  await look(page, 'Weekly Churn Test', 'upcoming task');
  // Two steps: from the upcoming task to its list, and from there to the record.
  await page.goBack();
  await page.goBack();
  await tap(page, 'Open Tasks');
  await look(page, 'Open Tasks');
  await page.goBack();
  await tap(page, 'History');
  await look(page, 'Equipment History');
  await page.goBack();
  await tap(page, 'QR Codes');
  await look(page, 'Equipment QR Codes');
  await equipment.backToMenu();
  // The same way of scanning leads elsewhere depending on the code: this one belongs to a place
  // and opens a location record, while NEW-1 below belongs to nothing and brings up a question.
  await equipment.scan('DOOR-1201-LOBBY');
  await look(page, 'Location Record');
  await equipment.backToMenu();
  await equipment.scan('NEW-1');
  await answer(page, 'no record', 'Add Code to Location Record');
  await look(page, 'Add Code to Location Record');
  await equipment.backToMenu();
  await page.locator('#liPMs').click();
  await tap(page, 'Equipment Search');
  await look(page, 'Equipment Search');
  // The search is filled in with a building, a category and a status that are known to give
  // results, as the look afterwards needs rows.
  await equipment.choose('BUILDING', 'Harborview Tower');
  await equipment.choose('CATEGORY', 'Air Handling');
  await equipment.choose('STATUS', 'Operational');
  await tap(page, 'Search');
  await page.locator('#equipmentList button').first().waitFor();
  await look(page, 'Matching Equipment Records');
});

test('time cards', async ({ page }) => {
  await logIn(page);
  await new TimeCardScreen(page).open();
  await look(page, 'Time Cards');
  await tap(page, 'Add Other');
  await look(page, 'Add Other');
});

test('impairments', async ({ page }) => {
  await logIn(page);
  const screens = new ImpairmentScreens(page);
  await screens.openList();
  await screens.rows.first().waitFor();
  await look(page, 'Impairments');
  await screens.rows.first().click();
  await screens.details.waitFor();
  await look(page, 'The Foundry', 'impairment');
  await page.goBack();
  // Fills in what the form asks first, so that the look shows it in use and not empty.
  await screens.begin('Harborview Tower', 'Sprinkler System', 'Sprinklers');
  await look(page, 'Create Impairment');
});

test('incidents', async ({ page }) => {
  await logIn(page);
  const screens = new IncidentScreens(page);
  await screens.openList();
  await look(page, 'Incidents');
  await screens.rows.filter({ hasText: 'Vehicle Accident' }).click();
  await look(page, 'Vehicle Accident');
  // The three kinds of involved have forms of their own, whose heading is the bare word from the
  // button, such as "Person" after "Add Person".
  for (const involved of ['Person', 'Auto', 'Item']) {
    await tap(page, `Add ${involved}`);
    await look(page, involved);
    await screens.tap('Back');
    // The incident must be back before the next round. Otherwise the next "Add" would be looked
    // for on the form that is just closing.
    await expect(page.getByRole('heading', { name: 'Vehicle Accident' })).toBeVisible();
  }
  await screens.tap('Back');
  await screens.begin('One Commerce Plaza', 'Vehicle Accident');
  await look(page, 'New Incident');
});

test('inspections', async ({ page, site }) => {
  await logIn(page);
  const screens = new InspectionScreens(page);
  const own = site.organization.inspectionsOf(TECH);
  await screens.openList();
  await look(page, 'Inspections');
  // The order matters: the dynamic inspection comes last and is not left again, because "Start
  // Inspection" below is pressed on its page. An entry added after it would break that step.
  for (const kind of ['classic', 'equipment', 'dynamic']) {
    const inspection = own.find((one) => one.kind === kind)!;
    await screens.open(inspection);
    await look(page, inspection.name);
    if (kind !== 'dynamic') await page.goBack();
  }
  await tap(page, 'Start Inspection');
  // The sections of the dynamic inspection are grouped by floor, and the heading of the first
  // floor shows that they have arrived.
  await page.getByRole('heading', { name: 'Floor 1', exact: true }).waitFor();
  await look(page, 'Section Status');
  await page.getByRole('button', { name: 'Main Lobby' }).first().click();
  await look(page, 'Main Lobby');
  await goTo(page, 'Menu');
  await screens.openList();
  await tap(page, 'Create Inspection');
  await look(page, 'New Inspection');
  await page.goBack();
  // The inspection of equipment is opened a second time, now to be started. An unscheduled task is
  // created from among the questions of a section, so one has to be open first.
  const plant = own.find(({ kind }) => kind === 'equipment')!;
  await screens.open(plant);
  await tap(page, 'Start Work');
  await screens.openQuestions(plant.sections[0]!.name);
  await tap(page, 'Create Unscheduled Task');
  await look(page, 'Add Unscheduled Task');
});

// Needs the manager's account. The page is looked at before a building is chosen and again with
// its tenants.
test('tenants', async ({ page }) => {
  await logIn(page, 'manager@example.com');
  const screens = new TenantScreens(page);
  await tap(page, 'Tenant Center');
  await look(page, 'Tenant Center', 'buildings');
  await page.getByRole('combobox').selectOption({ label: 'Harborview Tower' });
  await screens.rows.first().waitFor();
  await look(page, 'Tenant Center');
  await screens.rows.filter({ hasText: 'COI' }).first().click();
  // The dashboard stands last because "Take a Note" is pressed there right after the loop. `as
  // const` keeps the names as literal types, so that `show` gets the names of tabs and not just
  // any text.
  for (const tab of ['Contacts', 'Work Orders', 'Notes', 'Dashboard'] as const) {
    await screens.show(tab);
    await look(page, '', `tenant, ${tab}`);
  }
  await tap(page, 'Take a Note');
  await look(page, 'Take a Note');
  await page.goBack();
  // Documents are kept out of the loop since their rows lead further: two kinds of abstract are
  // opened from here, with a step back to the list in between.
  await screens.show('Documents');
  await look(page, '', 'tenant, Documents');
  await page.locator('.row').filter({ hasText: 'Certificate' }).first().click();
  await look(page, 'COI Abstract');
  await page.goBack();
  await page.locator('.row').filter({ hasText: 'Suite' }).first().click();
  await look(page, 'Lease Abstract');
});

// The broadcast page is the starting point for two others, the message and the further addresses.
// Its text is filled in first, so that it is seen with content.
test('messages to tenants', async ({ page }) => {
  await logIn(page, 'manager@example.com');
  const screens = new TenantMessageScreens(page);
  await tap(page, 'Tenant Communications');
  await look(page, 'Tenant Communications');
  await tap(page, 'Send Broadcast Message');
  await screens.fill('Elevators stop at noon');
  await look(page, 'Send Broadcast Message');
  await tap(page, 'Edit a Message');
  await look(page, 'Create a Message');
  await page.goBack();
  await tap(page, 'Add More Emails');
  await look(page, 'Add Email Addresses');
  await goTo(page, 'Menu');
  await screens.open('Post Announcement');
  await look(page, 'Post Announcement');
  await goTo(page, 'Menu');
  await screens.open('Post Photo to Kelmira');
  await look(page, 'Post Photo to Kelmira');
});

test('newer data on the server, and lists without rows or network', async ({ page, site }) => {
  const user = 'ondemand@example.com';
  const { organization } = site;
  // Installed before the log-in, so that the client's minute timer runs by this clock and can be
  // moved on without a wait.
  await page.clock.install();
  await logIn(page, user);
  const [order] = organization.workOrdersOf(user);
  // The order changes on the server after the phone has loaded it, which makes the phone's copy
  // the older one. 70 seconds then pass on the clock, enough for one question to the server each
  // minute.
  organization.changeWorkOrder(order!.id, (one) => (one.details = 'Second floor too'));
  // The client asks every minute.
  await page.clock.runFor('01:10');
  await expect(page.locator('#refreshIndicatorMenu')).toHaveClass(/changes/);
  // With newer data waiting, the way to the work orders brings up a dialog first. The menu is
  // still behind it, hence the heading "Welcome".
  await page.locator('#liWorkOrders').click();
  await page.getByRole('dialog').waitFor();
  await look(page, 'Welcome', 'newer data');
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await goTo(page, 'Menu');

  const screens = new ImpairmentScreens(page);
  await screens.openList();
  // This list is expected to be empty, so its own words are waited for instead of a row.
  await screens.show('Restored');
  await page.getByText('None Found').waitFor();
  await look(page, 'Impairments', 'none');
  // The network goes last, as the rest of the pages had to load. What can't be opened without it
  // is marked on the page.
  await page.context().setOffline(true);
  await goTo(page, 'Menu');
  await page.locator('#liPMs').click();
  await page.locator('.offline').first().waitFor();
  await look(page, 'Preventive Maintenance', 'offline');
});

test('tasks, messages, settings, and what the server has refused', async ({ page, site }) => {
  const { organization } = site;
  const order = underWay(site.organization, TECH, 'Leak', 1202);
  // One update fails during the first log-in, so the client reports it by name. After `restore`
  // the second log-in goes through, and the logs looked at in the end have something to tell.
  const restore = organization.fail('GetBuildingUpdates', { status: 500 });
  const login = new LoginScreen(page);
  await login.logIn(TECH);
  await answer(page, 'Buildings Update');
  restore();
  await logIn(page);
  await goTo(page, 'Settings');
  await page.getByLabel('Debugging', { exact: true }).check();
  await goTo(page, 'Tasks');
  await page.locator('#myTasksList .row').first().waitFor();
  await look(page, 'My Tasks');
  await goTo(page, 'Messages');
  await page.locator('#myMessagesList .row').first().waitFor();
  await look(page, 'My Messages');
  await goTo(page, 'Menu');

  const refusal = JSON.stringify({ success: false, message: ['The work order is closed.'] });
  // The function that would lift this refusal is not kept: the comment stays refused to the end,
  // as the pages from here on are about it.
  organization.fail('submitComment', { page: refusal });
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(order).click();
  // Installed before the comment is made, so that timers set for sending it run by this clock.
  await page.clock.install();
  await screens.comment('Valve shut');
  await untilDialog(page);
  await look(page, order.building.name, 'refused');
  // Without a network nothing can be sent again while the queue is looked at, so the refused
  // comment stays in it.
  await page.context().setOffline(true);
  await answer(page, 'closed', 'Show');
  await look(page, 'Transaction Queue');
  await page.getByRole('button', { name: 'View' }).first().click();
  await look(page, 'Transaction details');
  // Two steps: from the details to the queue, and from there to the order, which now bears the
  // mark of the refused change.
  await page.goBack();
  await page.goBack();
  await look(page, order.building.name, 'with a refused change');
  await goTo(page, 'Settings');
  await look(page, 'My Settings');
  await tap(page, 'View Queue');
  await look(page, 'Activities');
  // The background actions are opened from the page with the activities, and one row of them leads
  // to its details. The two steps back end on the activities again, where the logs are opened.
  await tap(page, 'Background Actions');
  await page.locator('#baList .row').first().waitFor();
  await look(page, 'Background Actions');
  await page.locator('#baList .row').first().click();
  await look(page, 'Activity details');
  await page.goBack();
  await page.goBack();
  await tap(page, 'Initial Sync Logs');
  await look(page, 'Initial Sync Logs');
  await page.locator('.page .row').first().click();
  await look(page, 'Initial Sync Log');
});
