/** Equipment and scanned codes, in basements too. */
import type { Page } from '@playwright/test';
import { expect, test, type TestSite } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { EquipmentScreens } from './screens/equipment.ts';
import { LoginScreen } from './screens/login.ts';
import { untilStored } from './stored.ts';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

/**
 * Starts a test on a phone without earlier data and returns the screens bound to that page. A
 * second window needs its own `EquipmentScreens`, as the last test shows.
 */
async function logIn(page: Page): Promise<EquipmentScreens> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
  return new EquipmentScreens(page);
}

/**
 * Searches the server's equipment anew at each call and gives undefined while no machine carries
 * the code. Callers can therefore poll it until something made on the phone has arrived.
 */
const machineWith = ({ organization }: TestSite, code: string) =>
  [...organization.equipment.values()].find(({ codes }) => codes.some((one) => one.code === code));

test('equipment made in a basement arrives with its fields, code, photo and a task', async ({
  page,
  site,
}) => {
  const equipment = await logIn(page);
  // Once there with a network, all of the building's equipment is on the phone.
  await equipment.scan('EQ-1201-3');
  await expect(equipment.name).toHaveText('Fire Pump FP-1');
  // The scan shows one record, but the later steps need the whole list on the phone. Stopping the
  // server before the list is stored would leave the client unable to tell an unknown code from
  // one it has not loaded yet.
  await untilStored(page, 'FullEquipmentCache_', '"data":[');
  await equipment.backToMenu();
  // Everything from here to `returnTo` happens without a server: the record, its code, its photo
  // and its task exist on the phone alone.
  site.stop();

  await equipment.scan('NEW-1');
  await answer(page, 'There is no record for the code:', 'Add Code to Equipment Record');
  await equipment.choose('BUILDING', 'Harborview Tower');
  await equipment.tap('Add Equipment');
  await page.getByRole('textbox', { name: 'NAME', exact: true }).fill('Fire Pump FP-9');
  await equipment.choose('CATEGORY', 'Life Safety');
  await equipment.tap('Save');
  // The first Save leaves out a required field on purpose. The fault must name the question and
  // its section, and closing the dialog must put the focus into that field.
  await answer(page, 'Response for question Inspector in Fire Code section is required');
  // What is typed next must not end up in the field that the fault leads to.
  await expect(page.getByLabel('Inspector')).toBeFocused();
  await page.getByLabel('Inspector').fill('R. Diaz');
  await page.getByLabel('Rated Flow (gpm)').fill('1500');
  await page.getByLabel('Valve cabinet').check();
  await equipment.tap('Save');
  await expect(equipment.name).toHaveText('Fire Pump FP-9');
  await equipment.tap('Add This Code to Equipment Record');
  await expect(page.getByText('QR code has been added')).toBeVisible();
  await page.locator('#liPhotosEQ > summary').click();
  await page.locator('#btnAddPhotoEQ').click();
  // The wait for the file chooser begins before the click that opens it. Begun afterwards, it
  // could miss the event and hang.
  const opened = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Add From Gallery' }).click();
  await (await opened).setFiles('standin/data/pictures/pipe-small.jpg');
  await equipment.tap('Save');
  await expect(page.locator('#tblPhotosEQ > li')).toHaveCount(1);
  await equipment.tap('Open Tasks');
  await page.getByText('Add Unscheduled Task').first().click();
  await page.getByRole('textbox', { name: 'NAME' }).fill('First run');
  await equipment.choose('ASSIGNEE', 'Marcus Hale');
  await equipment.tap('Add Unscheduled Task');
  // Adding the task leads back to the machine's record, which still has no counterpart on the
  // server.
  await expect(equipment.name).toHaveText('Fire Pump FP-9');
  await equipment.backToMenu();
  // As people type it from a torn label.
  await equipment.scan('new-1');
  // The code was added as NEW-1 and is scanned as new-1, so the lookup on the phone must not
  // depend on upper and lower case. The server is still stopped, so it can't have helped.
  await expect(equipment.name).toHaveText('Fire Pump FP-9');

  await site.returnTo(page);
  // The photo belongs to a machine that the server first has to make, so one document there means
  // that both have arrived. While there is no machine, the optional chaining yields undefined and
  // the poll goes on.
  await expect.poll(() => machineWith(site, 'NEW-1')?.documents.length).toBe(1);
  const arrived = machineWith(site, 'NEW-1')!;
  expect(arrived).toMatchObject({ name: 'Fire Pump FP-9', category: { name: 'Life Safety' } });
  // Typed fields arrive as the text that was entered, while the ticked box arrives as the key of
  // its choice, `udf_306_1`. `toMatchObject` leaves room for fields that were not filled in.
  expect(Object.fromEntries(arrived.fields)).toMatchObject({
    udf_302: 'R. Diaz',
    udf_304: '1500',
    udf_306: 'udf_306_1',
  });
  const firstRun = () =>
    [...site.organization.pmTasks.values()].find(({ name }) => name === 'First run');
  // The task was made for a machine that the server did not know yet. Comparing by identity proves
  // that it ended up at the very record made from the phone, not at another of the same name. It
  // may arrive after the photo, hence the poll.
  await expect.poll(() => firstRun()?.equipment === arrived).toBe(true);
});

// The fired task must leave the upcoming ones and turn up among the open ones: three are planned
// at first, two at the end.
test('an upcoming task is fired once, and is there to be worked on', async ({ page, site }) => {
  const equipment = await logIn(page);
  await equipment.scan('EQ-1201-3');
  await equipment.tap('Upcoming Tasks');
  const planned = page.locator('#upcomingTasksList > li');
  await expect(planned).toHaveCount(3);
  await planned.first().getByRole('button').click();
  await equipment.tap('Fire Now');
  await answer(page, 'Would you like to fire this task now?');
  await expect(page.getByRole('heading', { name: 'Open Tasks' })).toBeVisible();
  // Values come in the order in which they were added, so the last one is the task just fired. It
  // is read after the heading "Open Tasks" has appeared, when the client is done with firing.
  const fired = [...site.organization.pmTasks.values()].at(-1)!;
  await page
    .locator('#pmList > li')
    .filter({ hasText: fired.name })
    .last()
    .getByRole('button')
    .click();
  // From the task to its machine, and back to the record that all began with.
  await page.locator('#btnLoadEquip').click();
  await expect(equipment.name).toHaveText('Fire Pump FP-1');
  await equipment.tap('Upcoming Tasks');
  // `planned` is a locator and looks at the page afresh, so this counts the list as it is after
  // firing, not the three rows found before.
  await expect(planned).toHaveCount(2);
});

test('an unknown code is tied to a suite, leads to its work orders, and is taken down', async ({
  page,
  site,
}) => {
  const screens = await logIn(page);
  const { suites, floors } = site.organization.buildings.get(1201)!;
  // Suites refer to their floor by name, not by id. Taking one from the second floor makes the
  // choice of the floor count, since the form asks for the floor before the suite.
  const suite = suites.find(({ floor }) => floor === floors[1]!.name)!;
  await screens.scan('DOOR-NEW');
  await answer(page, 'There is no record for the code:', 'Add Code to Location Record');
  await screens.choose('BUILDING', 'Harborview Tower');
  await screens.choose('ASSOCIATE CODE WITH:', 'Suite');
  await screens.choose('FLOOR', suite.floor);
  await screens.choose('SUITE', suite.name);
  await screens.tap('Add This Code to Location Record');
  // Two dialogs follow one another, first the question and then the notice of success. Both must
  // be answered before the next scan.
  await answer(page, 'Would you like to associate this code with this suite?');
  await answer(page, 'The code has been associated with the suite');
  await expect
    .poll(() => site.organization.doorLabels.find(({ code }) => code === 'DOOR-NEW')?.suiteId)
    .toBe(suite.id);

  await screens.scan('DOOR-NEW');
  await expect(page.locator('#suiteLocationRecord')).toHaveText(suite.name);
  await screens.tap("Review location's work orders");
  await expect(page.getByRole('heading', { name: 'Work Orders by Location' })).toBeVisible();
  // It is enough here that some suite is preselected. Which one is settled below, by the id in the
  // request that the server received.
  await expect(page.getByRole('combobox', { name: 'Suite' })).toHaveValue(/./);
  const lists = () => site.organization.journal.filter(({ name }) => name === 'WOList');
  // The journal may hold earlier requests for lists, so the last one counts. Parameters are text,
  // hence the `String` around the id.
  await expect.poll(() => lists().at(-1)?.parameters.get('srchSuite')).toBe(String(suite.id));
  await screens.tap('Back');
  await screens.tap('Delete Code');
  await answer(page, 'Are you sure you want to delete this code ?');
  // The deletion is awaited on the server before the code is scanned again, so that the last
  // dialog speaks of a code that is gone there too.
  await expect
    .poll(() => site.organization.doorLabels.some(({ code }) => code === 'DOOR-NEW'))
    .toBe(false);
  await screens.scan('DOOR-NEW');
  await answer(page, 'There is no record for the code:', 'Cancel');
});

test('what colleagues have entered and put up meanwhile is not taken back', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const screens = await logIn(page);
  const machine = machineWith(site, 'EQ-1202-1')!;
  // Plays a colleague who changes one field on the server. The details are replaced by a new
  // object that keeps the other fields.
  const enter = (field: string, value: string) =>
    (machine.details = { ...machine.details, [field]: value });
  await screens.scan('EQ-1202-1');
  await expect(screens.name).toHaveText(machine.name);
  await screens.backToMenu();
  // The machine has been seen once, so the phone may hold its older state. The second scan has to
  // bring the newer make, and the edit form has to start from it.
  enter('make', 'Wells');
  await screens.scan('EQ-1202-1');
  await expect(page.locator('#liEqDetails')).toContainText('Wells');
  await screens.tap('Edit');
  await expect(page.getByLabel('MAKE', { exact: true })).toHaveValue('Wells');
  // The edit is saved without a network and waits on the phone. Meanwhile the model, the building
  // and the suite change on the server, which makes the edit older than the record it will meet.
  await context.setOffline(true);
  await page.getByLabel('SUPPLIER').fill('Pumps & Co');
  await screens.tap('Save');
  await expect(page.getByText('Changes saved')).toBeVisible();
  enter('model', 'W-7');
  machine.building = organization.buildings.get(1203)!;
  const suite = machine.building.suites[0]!;
  machine.suite = suite;
  await context.setOffline(false);
  // All three must stand side by side: the make from before the edit, the model from during it,
  // and the supplier, which the server keeps as `eqdealer`. Sending the whole form back would have
  // wiped out the model.
  await expect
    .poll(() => machine.details)
    .toMatchObject({ make: 'Wells', model: 'W-7', eqdealer: 'Pumps & Co' });
  // The form was opened while the machine was still in its former building. Had it sent that
  // along, the move would be undone.
  expect([machine.building.id, machine.suite.id]).toEqual([1203, suite.id]);
  await screens.backToMenu();

  const { floors } = organization.buildings.get(1201)!;
  await screens.scan('DOOR-NEW');
  const door = { buildingId: 1201, floorId: floors[1]!.id, suiteId: undefined, roomId: undefined };
  // The floor gets its label after DOOR-NEW was scanned, so the client can't have known of it when
  // the dialog came up. With suite and room undefined, the label belongs to the floor itself.
  organization.labelDoor({ code: 'DOOR-OLD', by: 'Ann Lee', at: Date.now(), ...door });
  await answer(page, 'There is no record for the code:', 'Add Code to Location Record');
  // The refusal below depends on the phone's own list of codes. Without this wait the form could
  // be sent before DOOR-OLD is in it.
  await untilStored(page, 'GeneralPurposeQRCodes', 'DOOR-OLD');
  await screens.choose('BUILDING', 'Harborview Tower');
  await screens.choose('ASSOCIATE CODE WITH:', 'Floor');
  await screens.choose('FLOOR', floors[1]!.name);
  await screens.tap('Add This Code to Location Record');
  await answer(page, 'This floor already has an associated code.', 'Cancel');
});

test('a code that is newer than the equipment on the phone is offered to no other machine', async ({
  page,
  site,
}) => {
  const equipment = await logIn(page);
  // The server stops right after the log-in, before any equipment was asked for. The client must
  // then say that it can't know the code, rather than offer to add it to some machine.
  site.stop();
  await equipment.scan('EQ-1202-1');
  await answer(page, 'You must be online to download equipment records');
  await site.returnTo(page);
  // Back at the network, the download takes a while, and a scan in the meantime may still get the
  // "online" dialog. That dialog is closed and the whole attempt repeated until the scan leads to
  // the machine.
  await expect(async () => {
    await equipment.scan('EQ-1202-1');
    await expect(equipment.name.or(page.getByRole('alertdialog'))).toBeVisible();
    if (await page.getByRole('alertdialog').isVisible()) await answer(page, 'online');
    await expect(equipment.name).toHaveText('Air Handler AHU-1');
  }).toPass();
});

test('the way back shows neither what was deleted, nor a code that has found its machine', async ({
  page,
}) => {
  const equipment = await logIn(page);
  await equipment.scan('NEW-2');
  await answer(page, 'There is no record for the code:', 'Add Code to Equipment Record');
  await equipment.choose('BUILDING', 'Harborview Tower');
  await equipment.choose('CATEGORY', 'Air Handling');
  await equipment.choose('STATUS', 'Operational');
  await equipment.tap('Search');
  // Both locators are evaluated at each use, so after every way back they show the list as it is
  // then. The last two checks rely on that.
  const found = page.locator('#equipmentList > li');
  const first = found.filter({ hasText: 'Air Handler AHU-1' });
  await first.getByRole('button').click();
  await equipment.tap('Add This Code to Equipment Record');
  await expect(page.getByText('QR code has been added')).toBeVisible();
  await equipment.tap('Back');
  await found.filter({ hasText: 'Air Handler AHU-2' }).getByRole('button').click();
  await expect(equipment.name).toHaveText('Air Handler AHU-2');
  // NEW-2 was given to AHU-1 just before. The search that began with this code must not offer it
  // to AHU-2 as well.
  await expect(page.locator('#btnAddQRCode2')).toBeHidden();
  await equipment.tap('Back');

  // Builds a long way back: list, machine, its open tasks, one task, and the machine again, which
  // is then deleted. Several of these pages still refer to it.
  await first.getByRole('button').click();
  await equipment.tap('Open Tasks');
  await page.locator('#pmList > li').first().getByRole('button').click();
  await page.locator('#btnLoadEquip').click();
  await equipment.tap('Delete');
  await answer(page, 'Are you sure you want to delete this equipment record?', 'Delete');
  // After the deletion the task is on the screen again, and its button still points to the deleted
  // machine. It must answer with a notice, not with an old copy of the record.
  await page.locator('#btnLoadEquip').click();
  await answer(page, 'Equipment record deleted.');
  await equipment.tap('Back');
  await expect(page.getByRole('heading', { name: 'Open Tasks' })).toBeVisible();
  await equipment.tap('Back');
  // The list has to have rows before the absence of AHU-1 means anything: on a page that is still
  // empty, the next check would pass at once.
  await expect(found).not.toHaveCount(0);
  await expect(first).toHaveCount(0);
});

test('equipment that is entered in two windows is made once', async ({ page, context, site }) => {
  // The window is passed next to its screens because the dialog is answered on the page itself.
  // Both windows take the same way to the form, from the same code.
  const open = async (screens: EquipmentScreens, window: Page) => {
    await screens.scan('NEW-3');
    await answer(window, 'There is no record for the code:', 'Add Code to Equipment Record');
    await screens.choose('BUILDING', 'Harborview Tower');
    await screens.tap('Add Equipment');
  };
  const one = await logIn(page);
  await open(one, page);
  await page.getByRole('textbox', { name: 'NAME', exact: true }).fill('Sump Pump');
  // A page of the same context shares the storage of the first, so this window needs no log-in and
  // can find what was typed in the other.
  const window = await context.newPage();
  await window.goto('/');
  const other = new EquipmentScreens(window);
  // What was typed in the first window may not be stored yet when the second one opens the form.
  // Each attempt starts again from the menu until the name shows up there.
  await expect(async () => {
    await other.backToMenu();
    await open(other, window);
    await expect(window.getByRole('textbox', { name: 'NAME', exact: true })).toHaveValue(
      'Sump Pump',
    );
  }).toPass();

  // The make is typed in the second window alone, and the first one then saves without it. The
  // second must move on to the record just made, instead of making another.
  await window.getByLabel('MAKE', { exact: true }).fill('Wells');
  await one.tap('Save');
  await expect(one.name).toHaveText('Sump Pump');
  // What was typed in the other window isn't lost: it waits in the form of the record.
  await expect(other.name).toHaveText('Sump Pump');
  await other.tap('Edit');
  await expect(window.getByLabel('MAKE', { exact: true })).toHaveValue('Wells');
  await other.tap('Save');
  await expect(other.name).toHaveText('Sump Pump');
  const made = () =>
    [...site.organization.equipment.values()].filter(({ name }) => name === 'Sump Pump');
  // One comparison checks two things: a second record would add an entry to the list, and a lost
  // make would change the one that is there.
  await expect.poll(() => made().map(({ details }) => details['make'])).toEqual(['Wells']);
});
