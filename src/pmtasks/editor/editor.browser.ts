import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { delKV, setKV } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { offerModuleLinks } from '../../records/module-links.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { queuedParameters } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press, shows } from '../../testing/screen.ts';
import { registerPMTasks } from '../register.ts';
import { myPMTasks, pmTasks } from '../repository.ts';

const ME = 7501;
const TASK = {
  serviceRequestId: 17,
  taskName: 'Boiler Check',
  buildingId: 40,
  status: 'Open',
  assignedToId: ME,
  stepsEditable: 'true',
  steps: [{ text: 'Test the cut-off' }, { text: 'Lift the valve', isStepDone: true }],
  meterReadings: [
    { id: 'Stack + temp', text: 'Stack', maxValue: 450, minValue: 10 },
    { id: 'fuel', text: 'Fuel', isLocation: true, locationId: 'qorloc2', locationValue: 'Dock' },
  ],
  onCloseRequireStepsPM: true,
  dueDate: '',
};

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerPMTasks();

let said: readonly string[];
/** The button that the user presses when asked. */
let pressed: number | Promise<number>;

beforeEach(() => resetTo('pageMenu'));

/** Opens the task on a phone without a network. */
async function open({
  session = {},
  building = {},
  task = {},
}: { session?: object; building?: object | null; task?: object } = {}): Promise<void> {
  pressed = 2;
  ({ said } = await startClient({
    session: { partyId: ME, showPM: true, canAssign: true, ...session },
    press: () => pressed,
  }));
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  await keep(task);
  if (building) await keepBuilding(building);
  await setKV(myPMTasks.key, JSON.stringify({ data: [TASK] }));
  const item = { serviceRequestId: 17, objectType: 'PM' };
  await setKV(`myTasks${getPMO().id}`, JSON.stringify({ data: [item] }));
  await transition('pagePMEdit', { id: '17' });
  await vi.waitFor(() => expect(find('pmTop')).not.toBeNull());
}

function keepBuilding(rules: object): Promise<void> {
  const here = { buildingId: 40, billable: 'N', assignees: [{ id: 9, name: 'Ann' }], ...rules };
  return setKV(getBuildingTag('40'), JSON.stringify({ data: [here] }));
}

const keep = (changes: object) =>
  setKV(pmTasks.key('17'), JSON.stringify({ data: [{ ...TASK, ...changes }] }));
const ticks = () =>
  ['steps_d0', 'steps_n0', 'steps_d1', 'steps_n1', 'steps_n2'].filter((id) => find(id)?.checked);

async function openSummary(): Promise<void> {
  await press('btnPMSaveCommentAndClose');
  await vi.waitFor(() => expect(find('txtSaveCompletePMSummaryPageField')).not.toBeNull());
}

test('steps and readings are saved, each by itself, and Save is there again at once', async () => {
  await open();
  find('steps_n0')!.click();
  enter('Stack_20_2B_20temp', '120');
  enter('qorloc2', 'Roof');
  await press('btnSaveStepsPM');
  expect(find('Stack_20_2B_20temp')!.value).toBe('120');
  await press('btnSaveReadingsPM');
  expect(find('btnSaveReadingsPM')!.checkVisibility()).toBe(true);
  const [steps, readings] = await queuedParameters();
  expect(steps).toMatchObject({ steps_1: 'qorrqstchecknappl', steps_2: 'qorrqstcheckbox' });
  expect(readings).toMatchObject({
    fsbmt: 'submitSaveReadings',
    'Stack%20%2B%20temp': '120',
    fuel: '',
    qorloc2: 'Roof',
  });
  expect(await pmTasks.read('17')).toMatchObject({
    steps: [{ isStepNA: true }, { isStepDone: true }],
    meterReadings: [{ value: '120' }, { locationValue: 'Roof' }],
    history: [{ details: 'Save readings pending' }, { details: 'Save steps pending' }],
    // It has no due date.
    dueDate: '',
  });
});

test('a reading out of range is saved only when it is meant', async () => {
  await open();
  enter('Stack_20_2B_20temp', '900');
  pressed = 1;
  await press('btnSaveReadingsPM');
  expect(said).toEqual(['You have an out of range meter reading. Do you want to save?']);
  expect(await queuedParameters()).toEqual([]);
  pressed = 2;
  await press('btnSaveReadingsPM');
  expect(await queuedParameters()).toMatchObject([{ 'Stack%20%2B%20temp': '900' }]);
});

test('a reading that a colleague enters while the user is asked is not taken back', async () => {
  await open();
  enter('Stack_20_2B_20temp', '900');
  const { promise, resolve } = Promise.withResolvers<number>();
  pressed = promise;
  const saved = press('btnSaveReadingsPM');
  const [stack, fuel] = TASK.meterReadings;
  await keep({ meterReadings: [stack, { ...fuel, value: '12' }] });
  await vi.waitFor(() => expect(find('fuel')!.value).toBe('12'));
  resolve(2);
  await saved;
  const [call] = await getCalls();
  expect(call!.write).toMatchObject({ parameters: { fuel: '' }, base: { fuel: '' } });
});

test('a tick that isn’t saved outlasts the way back, but not another text of its step', async () => {
  await open();
  find('steps_d0')!.click();
  find('steps_n1')!.click();
  await goBackOne();
  await transition('pagePMEdit', { id: '17' });
  await vi.waitFor(() => expect(ticks()).toEqual(['steps_d0', 'steps_n1']));
  // The office has changed the first step, and inserted another before the second.
  const steps = ['Test the cut-off twice', 'Sweep the room', 'Lift the valve'];
  await keep({ steps: steps.map((text) => ({ text })) });
  await vi.waitFor(() => expect(ticks()).toEqual(['steps_n2']));
});

test('what was entered and taken back doesn’t hide what a colleague enters then', async () => {
  await open();
  find('steps_d0')!.click();
  find('steps_d0')!.click();
  for (const value of ['5', '']) enter('fuel', value);
  const [stack, fuel] = TASK.meterReadings;
  const steps = TASK.steps.map((step) => ({ ...step, isStepDone: true }));
  await keep({ steps, meterReadings: [stack, { ...fuel, value: '12' }] });
  await vi.waitFor(() => expect(find('fuel')!.value).toBe('12'));
  expect(ticks()).toEqual(['steps_d0', 'steps_d1']);
});

test('a second tap takes a tick back, and one on all steps what they were', async () => {
  await open();
  find('steps_d1')!.click();
  expect(ticks()).toEqual([]);
  find('steps_n1')!.click();
  const all = (answer: string) =>
    [...document.querySelectorAll<HTMLElement>('#tblStepsPM label')].find(({ innerText }) =>
      innerText.startsWith(answer),
    )!;
  all('Done').click();
  expect(ticks()).toEqual(['steps_d0', 'steps_d1']);
  all('N/A').click();
  expect(ticks()).toEqual(['steps_n0', 'steps_n1']);
  all('N/A').click();
  expect(ticks()).toEqual(['steps_n1']);
  find('steps_n1')!.click();
  await press('btnSaveStepsPM');
  expect(await pmTasks.read('17')).toMatchObject({ steps: [{}, { isStepDone: false }] });
  expect((await queuedParameters())[0]).not.toHaveProperty('steps_2');
});

test('what was entered and not saved goes along with the close, before it', async () => {
  // The server lists a crew's tasks among the user's own, too.
  await open({ task: { onCloseRequireStepsPM: false, assignedToId: 7600 } });
  find('steps_d0')!.click();
  enter('Stack_20_2B_20temp', '900');
  enter('txtPMHours', '1.5');
  await openSummary();
  enter('txtSaveCompletePMSummaryPageField', 'All well ');
  pressed = 1;
  await press('btnSaveCompletePMSummary');
  expect(await queuedParameters()).toEqual([]);
  pressed = 2;
  await press('btnSaveCompletePMSummary');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitSaveSteps', steps_1: 'qorrqstcheckbox' },
    { fsbmt: 'submitSaveReadings' },
    { fsbmt: 'submitHours', thrs: 1.5, qorsrstatus: 'Open' },
    { fsbmt: 'submitCommentandClose', workSummary: 'All well ', qorsrstatus: 'Closed' },
  ]);
  expect([await myPMTasks.ids(), await myTasks.read()]).toEqual([[], []]);
});

test('who has typed a comment and not saved it is asked before the task ends', async () => {
  await open({ task: { onCloseRequireStepsPM: false } });
  enter('txtCommentAddCommentPMEdit', 'Valve drips');
  await openSummary();
  pressed = 1;
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([STRINGS.PREV_DATA_LOST]);
  expect(await queuedParameters()).toEqual([]);
  await goBackOne();
  expect(find('txtCommentAddCommentPMEdit')!.value).toBe('Valve drips');
});

test('who ends what somebody else has cancelled meanwhile is asked whether to send their words', async () => {
  await open({ task: { onCloseRequireStepsPM: false } });
  await openSummary();
  await keep({ status: 'Cancelled', onCloseRequireStepsPM: false });
  pressed = 1;
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([`This PM task is cancelled already. ${STRINGS.SEND_TO_CLOSED}`]);
  expect(await queuedParameters()).toEqual([]);
  await goBackOne();
  await vi.waitFor(() => expect(find('pmTop')!.innerText).toContain('Cancelled'));
});

/** The task can be closed without its steps. */
const EASY = { onCloseRequireStepsPM: false };

test.each([
  ['Ann has this PM task now.', () => keep({ ...EASY, assignedToId: 9, assignedTo: 'Ann' })],
  ['Nobody has this PM task now.', () => keep({ ...EASY, assignedToId: undefined })],
  ['This PM task is no longer there, or no longer yours.', () => delKV(pmTasks.key('17'))],
])('who ends a task hears first: %s', async (words, change) => {
  await open({ task: EASY });
  await openSummary();
  await change();
  pressed = 1;
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([`${words} Do you want to close it all the same?`]);
  expect(await queuedParameters()).toEqual([]);
  pressed = 2;
  await press('btnSaveCompletePMSummary');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await queuedParameters()).toMatchObject([{ fsbmt: 'submitCommentandClose' }]);
});

test('a task lacks what its organization asks for until that is saved', async () => {
  const timed = { hasMobileTimeTracking: true, hasPMMobileComplete: true, isCommentRequired: true };
  await open({ session: { onCloseRequireTimePM: true }, building: timed });
  expect(find('liPMSteps')).toBeNull();
  // The button looks disabled, and a tap says why.
  expect(find('btnPMSaveCommentAndClose')!.ariaDisabled).toBe('true');
  await press('btnPMSaveCommentAndClose');
  await press('btnPMStartWork');
  await vi.waitFor(() => expect(find('liPMSteps')).not.toBeNull());
  expect(find('liPMAssign')).toBeNull();
  await press('btnPMStopTimer');
  await vi.waitFor(() => expect(find('txtRecordedTimePM')).not.toBeNull());
  const minutes =
    find('txtRecordedTimePM')!.querySelector<HTMLInputElement>('[aria-label=Minutes]')!;
  minutes.value = '40';
  minutes.dispatchEvent(new Event('input', { bubbles: true }));
  await press('btnPMCommitTimer');
  await vi.waitFor(() => expect(find('btnPMSaveCommentAndClose')!.ariaDisabled).toBe('false'));

  await openSummary();
  await press('btnSaveCompletePMSummary');
  enter('txtSaveCompletePMSummaryPageField', 'All well');
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([
    expect.stringContaining('once the time of your work is committed'),
    'Summary is required',
    'You must complete all steps to close this PM',
  ]);
  await goBackOne();
  find('steps_d0')!.click();
  await openSummary();
  await press('btnSaveCompletePMSummary');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect((await queuedParameters()).map(({ fsbmt }) => fsbmt)).toEqual([
    'submitAddLabor',
    'submitSaveSteps',
    'submitCommentandComplete',
  ]);
});

test('who may not mark the steps is told that somebody else has to, and sent back for nothing', async () => {
  await open({ task: { stepsEditable: false } });
  await openSummary();
  await shows('saveCompletePMSummaryFields', 'Somebody who may has to complete them first');
  expect(find('saveCompletePMSummaryFields')!.innerText).not.toContain('go back');
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([STRINGS.OTHERS_COMPLETE_STEPS]);
  expect(await queuedParameters()).toEqual([]);
});

test('hours that a task lacks are booked on the way to its end, as they were typed before', async () => {
  await open({
    session: { onCloseRequireTimePM: true, isMobileSplitBillingEnabled: true },
    // The building asks for a payer, but not for maintenance.
    building: { isSplitBillingEnabled: true },
    task: { onCloseRequireStepsPM: false },
  });
  await openSummary();
  await press('btnSaveCompletePMSummary');
  expect(said).toEqual([STRINGS.ADD_LABOR_BEFORE_CLOSE_PM]);
  expect(document.activeElement).toBe(find('txtSaveCompletePMHours'));
  await goBackOne();
  enter('txtPMHours', '1.5');
  await openSummary();
  expect(find('txtSaveCompletePMHours')!.value).toBe('1.5');
  await press('btnSaveCompletePMSummary');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitAddLabor', lhrs: '1.5', billable: 'N' },
    { fsbmt: 'submitCommentandClose' },
  ]);
});

test('hours are saved as the labor that closing asks for, until there is some', async () => {
  await open({ session: { onCloseRequireTimePM: true } });
  for (const hours of ['0', '2', '1']) {
    enter('txtPMHours', hours);
    await press('btnPMSaveComment');
    await shows('historyListPM', `${hours} HOURS`);
  }
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitHours', thrs: 0 },
    { fsbmt: 'submitAddLabor', lhrs: '2', billable: 'N' },
    { fsbmt: 'submitHours', thrs: 1 },
  ]);
});

test('hours that are still being saved don’t go along with the end once more', async () => {
  await open({ session: { onCloseRequireTimePM: true } });
  enter('txtPMHours', '2');
  find('btnPMSaveComment')!.click();
  await openSummary();
  expect(find('txtSaveCompletePMHours')).toBeNull();
});

test('a task whose building is not on the device is worked on, and ends once that is there', async () => {
  await open({ building: null });
  expect(find('pmEnd')!.innerText).toContain('as soon as there is a network');
  find('steps_d0')!.click();
  await press('btnSaveStepsPM');
  expect(await queuedParameters()).toMatchObject([{ steps_1: 'qorrqstcheckbox' }]);
  await keepBuilding({ hasPMMobileComplete: true });
  await vi.waitFor(() => expect(find('pmEnd')!.innerText).toBe('Save & Complete'));
});

test('the name of a machine leads to it where the task has no details', async () => {
  const opened = vi.fn(async () => {});
  offerModuleLinks({ equipment: opened });
  await open({ task: { equipment: 'Boiler B-1', equipmentId: 5, details: '' } });
  await shows('btnLoadEquip', 'Boiler B-1');
  await press('btnLoadEquip');
  expect(opened).toHaveBeenCalledWith({ id: '5', buildingId: '40' }, undefined);
});

test('labor is billed as the building says, in the server’s own word', async () => {
  await open();
  enter('txtLaborHoursPM', '2');
  await press('btnAddLaborPM');
  expect(find('chkLaborBillablePM')).toBeNull();
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitAddLabor', lhrs: '2', billable: 'N' },
  ]);
});
