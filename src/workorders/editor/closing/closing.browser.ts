import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { getCalls, getRefusedCalls, hasCalls, sendAgain } from '../../../core/queue/queue.ts';
import { getPMO } from '../../../core/session/session.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { commit, delKV, getKV, setKV } from '../../../core/store/store.ts';
import { registerForms } from '../../../forms/register.ts';
import { storeKeyOf } from '../../../kit/drafts.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../../kit/pages.ts';
import { addHoursAsLabor } from '../../../records/labor/labor.ts';
import { myTasks } from '../../../records/my-tasks.ts';
import { save } from '../../../records/save.ts';
import { addMyTasksItem } from '../../../records/stored-tasks.ts';
import { startClient } from '../../../testing/client.ts';
import { untilNoneWaits } from '../../../testing/refusals.ts';
import { field, press, shows, type } from '../../../testing/screen.ts';
import { readClocks, setClockStatus } from '../../../timer/clocks.ts';
import { registerWorkOrders } from '../../register.ts';
import { workOrders } from '../../repository.ts';

const ORDER = {
  serviceRequestId: 17,
  categoryIssue: 'Leak',
  categoryIssueId: 5,
  buildingId: 40,
  status: 'Open',
  formData: {
    onStatus: 'close',
    questions: [
      { inputType: 'Text Input', label: 'Serial', fieldName: 'serial', isRequired: true },
    ],
  },
};
const TEMPLATE = {
  onStatus: 'Completed',
  questions: [{ inputId: 'q1', inputType: 'numericResponse', text: 'How long?', isRequired: true }],
};

registerForms();
registerWorkOrders();
registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });

let said: readonly string[] = [];
/** The button that the user presses in a question. */
let choice: number;

/** Each test begins on the summary page, with the menu and the work order below it. */
beforeEach(async () => {
  choice = 1;
  ({ said } = await startClient({
    session: { onCloseRequireTimeWO: false, showWO: true },
    press: () => choice,
  }));
  await commit([
    [workOrders.key('17'), JSON.stringify({ data: [ORDER] })],
    [getBuildingTag('40'), JSON.stringify({ data: [{ buildingId: 40, isCommentRequired: true }] })],
    [
      `incidentTemplates_${getPMO().id}`,
      JSON.stringify({ data: [{ templateId: 3, categoryIssueIds: [5] }] }),
    ],
    [`incidentTemplate_${getPMO().id}_3`, JSON.stringify({ data: [TEMPLATE] })],
    addMyTasksItem({
      externalMapping: '',
      serviceRequestId: '17',
      objectType: 'Work Order',
      buildingName: '',
      buildingId: '40',
      dateCreated: '',
      taskDescription: '',
    }),
  ]);
  await resetTo('pageMenu');
  await transition('pageWOEdit', { id: '17' });
  await type('txtHours', '1.5');
  await openSummary();
});

async function openSummary(): Promise<void> {
  const order = (await workOrders.read('17'))!;
  await transition('pageSaveCompleteWOSummary', { order, draftKey: 'wo_17', hasHours: true });
  await field(SUMMARY);
}

/** Nothing has to be answered before the end. */
const removeQuestions = () =>
  commit([
    [workOrders.key('17'), JSON.stringify({ data: [{ ...ORDER, formData: {} }] })],
    [`incidentTemplates_${getPMO().id}`, () => undefined],
  ]);

const SUMMARY = 'txtSaveCompleteWOSummaryPageField';
const arriveAt = (page: string) => vi.waitFor(() => expect(currentPage()).toBe(page));
const sent = async () => (await getCalls()).map(({ fsbmt }) => fsbmt);

test('Answers that are due, the close and its hours are kept together, in this order', async () => {
  await press('btnSaveCompleteWOSummary');
  await vi.waitFor(() => expect(said).toEqual(['Summary is required']));
  await type(SUMMARY, ' All dry again ');
  await press('btnSaveCompleteWOSummary');
  await field('frmEl_0');
  await press('btnSaveFormGlobal');
  await vi.waitFor(() => expect(said.at(-1)).toContain('Please fill in Serial'));
  await type('frmEl_0', 'A 17');
  await press('btnSaveFormGlobal');
  await type('q1', '20');
  expect(await sent(), 'nothing before the last answer').toEqual([]);
  await press('btnCQSave');

  await arriveAt('pageMenu');
  // The message names the order, since another one may be on screen by now.
  await shows('news', 'Closed: Leak, #17');
  expect(await sent()).toEqual([
    'submitForm',
    'submitUpdateForm',
    'submitCommentandClose',
    'submitHours',
  ]);
  const [, , close, hours] = await getCalls();
  expect(close!.write!.parameters).toMatchObject({
    qorsrstatus: 'Closed',
    workSummary: 'All dry again',
    is_billable_note: 0,
  });
  expect(hours!.write!.parameters).toMatchObject({ thrs: 1.5, qorsrstatus: 'Closed' });
  expect(await myTasks.read()).toEqual([]);
  expect(await workOrders.read('17')).toMatchObject({ status: 'Closed' });
});

test('Who turns back on the way has sent nothing, and finds summary and answers again', async () => {
  await type(SUMMARY, 'All dry again');
  await press('btnSaveCompleteWOSummary');
  await type('frmEl_0', 'A 17');
  await press('btnSaveFormGlobal');
  await type('q1', '20');
  await press('btnCQCancel');
  await arriveAt('pageSaveCompleteWOSummary');
  await goBackOne();
  await arriveAt('pageWOEdit');
  expect(await sent()).toEqual([]);

  await openSummary();
  expect((await field(SUMMARY)).value).toBe('All dry again');
  await press('btnSaveCompleteWOSummary');
  expect((await field('frmEl_0')).value).toBe('A 17');
  await press('btnSaveFormGlobal');
  expect((await field('q1')).value).toBe('20');
});

test('Hours that are corrected on the last page are so on the work order, too', async () => {
  const HOURS = 'txtSaveCompleteWOHours';
  expect((await field(HOURS)).value).toBe('1.5');
  await type(HOURS, '2');
  await goBackOne();
  expect((await field('txtHours')).value).toBe('2');
  await press('btnSaveComment');
  await vi.waitFor(async () => expect(await getCalls()).toHaveLength(1));
  expect((await getCalls())[0]!.write!.parameters).toMatchObject({ thrs: 2 });
  await type('txtHours', '1.5');
  await openSummary();
  expect((await field(HOURS)).value).toBe('1.5');
});

test('Who closes a work order before the time of its clock is committed is asked, and no clock is left behind', async () => {
  await commit(setClockStatus({ id: '17', module: 'workorders' }, 'running'));
  await removeQuestions();
  await type(SUMMARY, 'All dry again');
  await press('btnSaveCompleteWOSummary');
  expect(said).toEqual(['The 00:00 on this timer will be lost.']);
  expect([await sent(), await readClocks()]).toMatchObject([[], [{ status: 'running' }]]);

  choice = 2;
  await press('btnSaveCompleteWOSummary');
  await arriveAt('pageMenu');
  expect(await readClocks()).toEqual([]);
});

test('Labor that was refused and waits to be sent again isn’t asked for a second time', async () => {
  let now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  let isOnline = true;
  ({ said } = await startClient({
    session: { onCloseRequireTimeWO: true, showWO: true },
    server: ({ fsbmt }) => (isOnline ? { success: !fsbmt } : undefined),
  }));
  await removeQuestions();
  await save(
    workOrders,
    (await workOrders.read('17'))!,
    addHoursAsLabor({ hours: '2' }, undefined),
  );
  for (let tries = 0; tries < 4; tries += 1) {
    now += 30_000;
    await hasCalls();
  }
  // The order is read again, and lacks them.
  await removeQuestions();
  isOnline = false;
  await sendAgain((await getRefusedCalls())[0]!.reqId);

  await resetTo('pageMenu');
  await openSummary();
  await type(SUMMARY, 'All dry again');
  await type('txtSaveCompleteWOHours', '');
  await press('btnSaveCompleteWOSummary');
  await shows('news', 'Closed: Leak, #17');
  expect(said).toEqual([]);
  expect(await sent()).toEqual(['submitAddLabor', 'submitCommentandClose', 'submitHours']);
});

test('Who closes a refused work order anew isn’t asked about hours that they never entered', async () => {
  await type('txtSaveCompleteWOHours', '');
  let isRefused = true;
  const accepted: string[] = [];
  ({ said } = await startClient({
    session: { onCloseRequireTimeWO: false, showWO: true },
    server({ fsbmt }) {
      if (fsbmt && !isRefused) accepted.push(fsbmt);
      return { success: !fsbmt || !isRefused };
    },
  }));
  async function close(): Promise<void> {
    await removeQuestions();
    await resetTo('pageMenu');
    await openSummary();
    await type(SUMMARY, 'All dry again');
    await press('btnSaveCompleteWOSummary');
  }
  const calls = ['submitCommentandClose', 'submitHours'];
  await close();
  await vi.waitFor(async () => expect(await sent()).toEqual(calls));
  await untilNoneWaits();
  expect((await getRefusedCalls()).map(({ fsbmt }) => fsbmt)).toEqual(calls);
  isRefused = false;
  await close();
  await vi.waitFor(async () => expect([...said, ...(await sent()), ...accepted]).toEqual(calls));
});

test('Who has typed something in the work order and not saved it is asked before it ends', async () => {
  await goBackOne();
  await type('divSendMsgText', 'The pump leaks, too');
  await openSummary();
  await type(SUMMARY, 'All dry again');
  await press('btnSaveCompleteWOSummary');
  await vi.waitFor(() => expect(said).toEqual([STRINGS.PREV_DATA_LOST]));
  await goBackOne();
  expect((await field('divSendMsgText')).value).toBe('The pump leaks, too');
  expect(await sent()).toEqual([]);
});

test('Hours saved where the order is open a second time no longer wait where it was first', async () => {
  await goBackOne();
  await type('txtHours', '2');
  await transition('pageWOList', { list: 'mine' });
  await transition('pageWOEdit', { id: '17' });
  expect((await field('txtHours')).value).toBe('2');
  await press('btnSaveComment');
  await vi.waitFor(async () => expect(await sent()).toEqual(['submitHours']));
  await goBackOne();
  await goBackOne();
  expect((await field('txtHours')).value).toBe('');
  expect(said).toEqual([]);
});

test('Hours that another window has saved are booked once more only if the user wants that', async () => {
  await removeQuestions();
  await goBackOne();
  await type('txtHours', '2');
  await vi.waitFor(async () => expect(await getKV(storeKeyOf('wo_17_hours'))).toContain('2'));
  await openSummary();
  await type(SUMMARY, 'All dry again');
  await delKV(storeKeyOf('wo_17_hours'));
  await press('btnSaveCompleteWOSummary');
  await vi.waitFor(() => expect(said).toEqual([STRINGS.HOURS_ONCE_MORE]));
  expect(await sent()).toEqual([]);
  // Without them, there is nothing to ask.
  await type('txtSaveCompleteWOHours', '');
  await press('btnSaveCompleteWOSummary');
  await arriveAt('pageMenu');
  expect(said).toHaveLength(1);
});

test('Who ends what somebody else has cancelled meanwhile is asked whether to send their words', async () => {
  await type(SUMMARY, 'All dry again');
  await commit([
    [workOrders.key('17'), JSON.stringify({ data: [{ ...ORDER, status: 'Cancelled' }] })],
  ]);
  await press('btnSaveCompleteWOSummary');
  const question = `This work order is cancelled already. ${STRINGS.SEND_TO_CLOSED}`;
  await vi.waitFor(() => expect(said).toEqual([question]));
  expect(await sent()).toEqual([]);
});

test('A hold that another window has saved is saved once more only if the user wants that', async () => {
  const key = storeKeyOf('wo_17_hold');
  await goBackOne();
  await press('btnStatusPlaceHold1');
  await type('txtStatusComment', 'Part ordered');
  await vi.waitFor(async () => expect(await getKV(key)).toContain('Part'));
  await delKV(key);
  await press('btnAddCommentForHoldPageAction');
  await vi.waitFor(() => expect(said).toEqual([STRINGS.SAVE_ONCE_MORE]));
  expect(await sent()).toEqual([]);
});

test.each([
  ['hours are', 'hours', ['txtHours', '2', 'btnSaveComment']],
  ['a hold is', 'hold', ['txtStatusComment', 'Part', 'btnAddCommentForHoldPageAction']],
] as const)(
  'Once %s saved here, another window asks before it saves its own',
  async (_, name, [field, typed, button]) => {
    const key = storeKeyOf(`wo_17_${name}`);
    await goBackOne();
    if (name !== 'hours') await press('btnStatusPlaceHold1');
    await type(field, typed);
    await vi.waitFor(async () => expect(await getKV(key)).toContain(typed));
    await setKV(key, '{"hours":"3","text":"Another part"}');
    await press(button);
    await vi.waitFor(async () => expect(await sent()).toHaveLength(1));
    // It asks if its draft is gone.
    expect(await getKV(key)).toBe('');
  },
);

test('What somebody else has closed meanwhile is not opened again by a hold', async () => {
  await goBackOne();
  await press('btnStatusPlaceHold1');
  await type('txtStatusComment', 'Part ordered');
  await commit([
    [workOrders.key('17'), JSON.stringify({ data: [{ ...ORDER, status: 'Closed' }] })],
  ]);
  await press('btnAddCommentForHoldPageAction');
  await vi.waitFor(() => expect(said).toEqual(['This work order is closed already.']));
  expect(await sent()).toEqual([]);
});
