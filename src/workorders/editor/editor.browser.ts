import { beforeEach, expect, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { delTransact, getCalls, hasCalls } from '../../core/queue/queue.ts';
import { allowSending } from '../../core/queue/user-switch.ts';
import { setMode } from '../../core/modes.ts';
import { updatePMO } from '../../core/session/session.ts';
import { commit, delKV, setKV } from '../../core/store/store.ts';
import { uploadPhotos } from '../../photos/upload.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { create, save } from '../../records/save.ts';
import { fillDisk, useSmallDisk } from '../../testing/disk.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, shows } from '../../testing/screen.ts';
import { readClocks, setClockStatus } from '../../timer/clocks.ts';
import { registerWorkOrders } from '../register.ts';
import { myWorkOrders, unassignedWorkOrders, workOrders } from '../repository.ts';
import { decodeWorkOrder, prepareWOforList, type WorkOrder } from '../work-order.ts';
import { WORK_ORDER } from './editor.ts';

registerWorkOrders();

const ME = 7501;
const ORDER = {
  serviceRequestId: 17,
  fcode: 1,
  categoryIssue: 'Leak',
  buildingId: 40,
  buildingName: 'Harbor Square',
  status: 'Open',
  details: 'Water below the sink',
  assignToSelected: ME,
  hasAcknowledged: true,
  hasArrived: true,
  isResourceRequest: false,
  history: [{ details: 'Request received', createdBy: 'Renee' }],
};

/** Another order of the user's, which the server always has. */
const OTHER = { ...ORDER, serviceRequestId: 18 };

/** What the server has of the work order; undefined while it can't be reached. */
let server: (() => object[] | Promise<object[]>) | undefined;
/** Whether the server refuses changes. */
let refuses: boolean;
/** The button that the user presses when asked. */
let pressed: number;
let said: readonly string[];
let leave = new AbortController();

beforeEach(async () => {
  leave.abort();
  await start();
});

async function start(): Promise<void> {
  server = undefined;
  refuses = false;
  pressed = 1;
  ({ said } = await startClient({
    session: {
      partyId: ME,
      isShowAcknowledge: true,
      isShowArrival: true,
      workOrderEdit: true,
      showFlags: true,
    },
    async server({ fsbmt, sr }) {
      if (fsbmt && refuses) return { success: false };
      const data = await server?.();
      return data && { success: true, data: sr === '18' ? [OTHER] : data };
    },
    press: () => pressed,
  }));
  await setKV(
    getBuildingTag('40'),
    JSON.stringify({ data: [{ buildingId: 40, flags: [{ id: 2, name: 'Follow Up' }] }] }),
  );
  await keep(ORDER);
}

async function keep(order: object): Promise<void> {
  const row = prepareWOforList(decodeWorkOrder(order));
  await commit([
    [workOrders.key(row.serviceRequestId), JSON.stringify({ data: [order] })],
    [myWorkOrders.key, JSON.stringify({ hashcode: 'a', data: [row, { serviceRequestId: 18 }] })],
  ]);
}

/** Opens a work order on a fresh screen. Resolves once the server was asked. */
function edit(id = '17'): Promise<void> {
  leave.abort();
  leave = new AbortController();
  const [title, signs, content, actions] = ['h1', 'div', 'div', 'footer'].map((tag) =>
    document.createElement(tag),
  ) as [HTMLElement, HTMLElement, HTMLElement, HTMLElement];
  title.tabIndex = -1;
  document.body.replaceChildren(title, signs, content, actions);
  const host = { title, signs, content, actions, leave: async () => {} };
  return editRecord(WORK_ORDER, host, id, leave.signal);
}

const isTold = (words: string) => vi.waitFor(() => expect(said.at(-1)).toContain(words));

test('A tap is kept with record, history and list row, and shown before the server knows', async () => {
  await keep({ ...ORDER, hasAcknowledged: false, hasArrived: false });
  await edit();
  find('btnSubmitAcknowledge')!.click();
  await shows('btnSubmitArrive', 'Arrive');
  await shows('historyList', 'ACKNOWLEDGEMENT PENDING');
  await shows('liMainInfoTop', 'Waiting to be sent');

  expect(await workOrders.read('17')).toMatchObject({ hasAcknowledged: true, hasArrived: false });
  expect(await myWorkOrders.read()).toMatchObject([
    { serviceRequestId: '17', hasAcknowledged: true },
    { serviceRequestId: '18' },
  ]);
  expect(await unassignedWorkOrders.read()).toBeUndefined();
  expect(await getCalls()).toMatchObject([{ fsbmt: 'acknowledgeTask' }]);
});

test('Who works without touching the screen goes on with the next step, and presses it only when meant', async () => {
  await keep({ ...ORDER, hasAcknowledged: false, hasArrived: false });
  await edit();
  find('btnSubmitAcknowledge')!.focus();
  find('btnSubmitAcknowledge')!.click();
  await shows('btnSubmitArrive');
  expect(document.activeElement?.id).toBe('liArrive');
  find('btnSubmitArrive')!.focus();
  find('btnSubmitArrive')!.click();
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('woEnd'));

  find('liUpdateStatus')!.setAttribute('open', '');
  find('btnStatusPlaceHold1')!.focus();
  await keep({ ...ORDER, isHeld: true });
  await shows('btnStatusResolveHold', 'Resolve Hold');
  expect(document.activeElement?.id).toBe('btnStatusResolveHold');
});

test('A held work order goes on where it stopped', async () => {
  await keep({ ...ORDER, hasArrived: false, isHeld: true, status: 'Open/On-Hold' });
  await edit();
  find('btnResolveHoldTop')!.click();
  await shows('btnSubmitArrive');
  expect(await workOrders.read('17')).toMatchObject({ isHeld: false, status: 'Open' });
});

test('The stored copy is there at once; a late answer takes back no change made meanwhile', async () => {
  const answer = Promise.withResolvers<object[]>();
  server = () => answer.promise;
  const asked = edit();
  await shows('liMainInfoTop', 'Water below the sink');
  server = undefined;
  enter('txtDetails', 'Water everywhere');
  find('btnSaveDetails')!.click();
  await shows('historyList', 'DETAILS CHANGES PENDING');
  answer.resolve([{ ...ORDER, fcode: 2, details: 'Old story' }]);
  await asked;
  expect(await workOrders.read('17')).toMatchObject({ details: 'Water everywhere' });
});

test('Once all was sent the server’s copy takes the place of the pending one', async () => {
  await edit();
  enter('txtCommentAddComment', 'Valve shut');
  find('btnAddCommentAddComment')!.click();
  await shows('historyList', 'COMMENT "VALVE SHUT" PENDING');
  const history = [{ details: 'Comment by Marcus' }, ...ORDER.history];
  server = () => [{ ...ORDER, fcode: 2, history }];
  allowSending();
  await shows('historyList', 'COMMENT BY MARCUS');
  expect(find('historyList')!.innerText).not.toContain('PENDING');
  await vi.waitFor(() => expect(find('liMainInfoTop')!.innerText).not.toContain('Waiting'));
});

test('What is half typed stays through other changes and a new opening, until it is saved', async () => {
  await edit();
  enter('txtCommentAddComment', 'Found the ');
  enter('txtDetails', 'Water below the sink, and');
  find('chkAlert')!.click();
  find('btnStatusSave')!.click();
  await shows('liMainInfoTop', 'Critical');
  await keep({ ...ORDER, categoryIssue: 'Flood' });
  await shows('liMainInfoTop', 'Flood');
  expect(find('txtCommentAddComment')!.value).toBe('Found the ');
  expect(find('txtDetails')!.value).toBe('Water below the sink, and');

  await edit();
  expect(find('txtCommentAddComment')!.value).toBe('Found the ');
  enter('txtCommentAddComment', 'Found the cause');
  find('btnAddCommentAddComment')!.click();
  await vi.waitFor(() => expect(find('txtCommentAddComment')!.value).toBe(''));
  expect(find('txtDetails')!.value).toBe('Water below the sink, and');
  await edit();
  expect(find('txtCommentAddComment')!.value).toBe('');
});

test('Details that are typed back to what they were don’t hide those of colleagues', async () => {
  const lines = 'Water below the sink\r\nKey at the desk';
  await keep({ ...ORDER, details: lines });
  await edit();
  enter('txtDetails', `${lines}.`);
  enter('txtDetails', lines);
  await keep({ ...ORDER, details: 'Water everywhere' });
  await vi.waitFor(() => expect(find('txtDetails')!.value).toBe('Water everywhere'));
});

test('What is typed on while a comment or the details are saved is not lost with them', async () => {
  await edit();
  for (const [field, button] of [
    ['txtCommentAddComment', 'btnAddCommentAddComment'],
    ['txtDetails', 'btnSaveDetails'],
  ] as const) {
    enter(field, 'Valve shut');
    find(button)!.click();
    enter(field, 'Valve shut, pump off');
  }
  await shows('historyList', 'COMMENT "VALVE SHUT" PENDING');
  await shows('historyList', 'DETAILS CHANGES PENDING');
  await edit();
  expect(find('txtCommentAddComment')!.value).toBe('Valve shut, pump off');
  expect(find('txtDetails')!.value).toBe('Valve shut, pump off');
});

test('On a full disk nothing has changed, the text stays, and the user is told', async () => {
  await useSmallDisk(300_000);
  await start();
  await edit();
  enter('txtDetails', 'x'.repeat(4000));
  await fillDisk();
  find('btnSaveDetails')!.click();
  await isTold('no room left');
  expect(find('txtDetails')!.value).toHaveLength(4000);
  expect(await workOrders.read('17')).toMatchObject({ details: ORDER.details });
  expect(await getCalls()).toEqual([]);
});

test('Critical shows the work order on screen, and what was ticked there alone', async () => {
  await keep({ ...ORDER, serviceRequestId: 18 });
  await keep(ORDER);
  await edit();
  find('chkAlert')!.click();
  await edit('18');
  expect(find('chkAlert')!.checked).toBe(false);
  await edit();
  expect(find('chkAlert')!.checked).toBe(true);
});

test('Nothing is sent that the organization no longer offers, and the screen doesn’t show', async () => {
  await keep({ ...ORDER, flagSelected: 9 });
  await setKV('draft_7_wo_17_comment', JSON.stringify({ quickReply: 'On my way' }));
  await edit();
  find('btnStatusSave')!.click();
  await shows('historyList', 'SET FLAG TO -- NO FLAG --');
  find('btnAddCommentAddComment')!.click();
  await isTold('Please enter a comment');
  expect(await getCalls()).toHaveLength(1);
});

test('A work order that has left the device stays readable, and so does what is done with it', async () => {
  await edit();
  await delKV(workOrders.key('17'));
  enter('txtCommentAddComment', 'All dry again');
  find('btnAddCommentAddComment')!.click();
  await shows('historyList', 'ALL DRY AGAIN');
  expect(await getCalls()).toHaveLength(1);
});

test('A work order that the office has removed offers nothing more, and says what came to nothing', async () => {
  const order = (await workOrders.read('17'))!;
  // The photo's file is missing, so the change is refused without asking the server.
  const photo = { address: 'lost.jpg', comment: 'Wet', isPublic: false };
  const { writes, alongside } = await uploadPhotos<WorkOrder>(order, [photo]);
  await save(workOrders, order, writes, alongside);
  await edit();
  find('liPhotosWO')!.setAttribute('open', '');
  await shows('tblPhotosWO', 'Refused');
  enter('txtCommentAddComment', 'Pending parts');
  find('btnAddCommentAddComment')!.click();
  await shows('historyList', 'COMMENT "PENDING PARTS" PENDING');

  server = () => [];
  refuses = true;
  allowSending();
  await hasCalls();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  await hasCalls();
  now.mockRestore();
  await shows('historyList', 'COMMENT "PENDING PARTS" REFUSED');
  await vi.waitFor(() => expect(document.body.innerText).toContain('no longer there'));
  expect(find('btnAddCommentAddComment')!.matches(':disabled')).toBe(true);
  expect(find('woEnd')).toBeNull();

  // The office has restored the order.
  server = () => [{ ...ORDER, fcode: 2 }];
  await delKV(workOrders.key('17'));
  await shows('woEnd');
  expect(find('btnAddCommentAddComment')!.matches(':disabled')).toBe(false);
});

test('A new work order that its author deletes before it is sent is gone without a network, too', async () => {
  const id = 'VANTRO1';
  const order = { ...decodeWorkOrder(ORDER), serviceRequestId: id, externalMapping: id };
  await create(workOrders, order, { parameters: { fsbmt: 'submitNew' }, touches: 'details' });
  await edit(id);
  await shows('liMainInfoTop', 'Waiting to be sent');
  await delTransact((await getCalls())[0]!.reqId);
  await vi.waitFor(() => expect(document.body.innerText).toContain('no longer there'));
});

test('The clock of one that the office has removed can be stopped, and its time given up', async () => {
  await trackTime();
  await commit(setClockStatus({ id: '17', module: 'workorders' }, 'running'));
  await edit();
  server = () => [];
  await delKV(workOrders.key('17'));
  await shows('liWoTimeTracking', 'can’t be committed any more');
  find('btnWoPauseTimer')!.click();
  await vi.waitFor(() => expect(find('btnWoPauseTimer')).toBeNull());
  expect(await readClocks()).toMatchObject([{ id: '17', status: 'paused' }]);

  pressed = 2;
  find('btnWoDiscardTimer')!.click();
  await vi.waitFor(() => expect(find('liWoTimeTracking')).toBeNull());
  expect(said.at(-1)).toContain('00:00 on this timer will be lost');
  expect(await readClocks()).toEqual([]);
  expect(await getCalls()).toEqual([]);
});

test('Without its building a work order is shown, less what needs it, and can end', async () => {
  await delKV(getBuildingTag('40'));
  await edit();
  await shows('liMainInfoTop', 'Leak');
  expect(find('ddFlag')).toBeNull();
  find('btnStatusSave')!.click();
  await shows('historyList', 'SET FLAG TO');
  for (const id of ['txtHours', 'btnAddWOSignature', 'btnSaveCommentAndComplete']) {
    expect(find(id), id).not.toBeNull();
  }
  // Without the building, a comment is internal.
  enter('txtCommentAddComment', 'Cheap pipes');
  find('btnAddCommentAddComment')!.click();
  await shows('historyList', 'CHEAP PIPES');
  expect((await getCalls()).at(-1)!.url).toContain('commentPMO=true');
  // Time on the work clock has to be committed first.
  await commit(setClockStatus({ id: '17', module: 'workorders' }, 'running'));
  await shows('liWoTimeTracking', 'Logging time');
  expect(find('btnSaveCommentAndComplete')).toBeNull();
});

test('Only a work order that neither the device nor the server has is missing', async () => {
  await keep({ ...ORDER, serviceRequestId: 0 });
  await edit('0');
  await shows('woError', 'Reload Data');
  await keep(ORDER);
  await edit('99');
  await shows('woError', 'Reload Data');
  find('btnReloadWOData')!.click();
  await isTold('You must be online');
  server = () => [];
  await edit('99');
  await shows('woError', 'no longer there');
  server = undefined;
  await edit();
  enter('txtCommentAddComment', 'Still wet');
  find('btnAddCommentAddComment')!.click();
  await shows('historyList', 'STILL WET');

  // It is read although other changes wait, and although ON-DEMAND mode fetches nothing by itself.
  await updatePMO({ syncMode: 'ON-DEMAND' });
  setMode('stopSync', true);
  server = () => [{ ...ORDER, serviceRequestId: 99, categoryIssue: 'Noise' }];
  await edit('99');
  setMode('stopSync', false);
  expect(find('liMainInfoTop')!.innerText).toContain('Noise');
});

/** From now on the building tracks time; an hour at least is billed, and quarters above it. */
async function trackTime(): Promise<void> {
  const building = {
    buildingId: 40,
    hasMobileTimeTracking: true,
    mobileTimeTrackingMinHrs: '1',
    mobileTimeTrackingIncrHrs: 0.25,
  };
  await setKV(getBuildingTag('40'), JSON.stringify({ data: [building] }));
}

test('A full disk doesn’t keep a work order that can’t be stored waiting', async () => {
  await useSmallDisk(300_000);
  await start();
  await delKV(workOrders.key('17'));
  server = () => [{ ...ORDER, details: 'x'.repeat(400_000) }];
  await edit();
  await shows('woError', 'Reload Data');
});

test('Who starts the clock has arrived; whoever puts the order on hold stops it', async () => {
  await trackTime();
  const targetThresholdArray = [
    { requirement: 'Acknowledge', dueDate: '2024-03-04 08:00:00', hasBeenMet: true },
    { requirement: 'Arrive', dueDate: '2024-03-04 09:00:00' },
    { requirement: 'Complete', dueDate: '2024-03-04 10:00:00' },
  ];
  await keep({ ...ORDER, hasArrived: false, targetThresholdArray });
  await edit();
  expect(find('woTimerCaptionMsg')!.innerText.trim()).toMatch(/^Arrive overdue \d+ days$/);
  expect(find('btnSubmitArrive')).toBeNull();
  find('btnWoStartWork')!.click();
  await shows('liWoTimeTracking', 'Logging time');
  expect(await workOrders.read('17')).toMatchObject({ hasArrived: true });
  expect(await getCalls()).toMatchObject([{ fsbmt: 'submitArrival' }]);

  await keep({ ...ORDER, isHeld: true });
  await shows('liWoTimeTracking', 'On Hold');
  await keep(ORDER);
  await shows('liWoTimeTracking', 'Paused');
});

test('The time of a stopped clock becomes labor as the user corrects it', async () => {
  const clock = { id: '17', module: 'workorders' } as const;
  await trackTime();
  await commit(setClockStatus(clock, 'running'));
  await edit();
  expect(find('liLabor')).toBeNull();
  find('btnWoStopTimer')!.click();
  await shows('divStoppedState', 'RECORDED TIME');
  find('btnWoCommitTimer')!.click();
  await isTold('Time cannot be equal');
  await vi.waitFor(() => expect(find('btnWoCommitTimer')!.ariaBusy).toBeNull());

  const minutes = (id: string) => find(id)!.querySelectorAll('input')[1]!;
  minutes('txtRecordedTime').value = '80';
  minutes('txtRecordedTime').dispatchEvent(new Event('input', { bubbles: true }));
  expect(minutes('txtBillableTime').value).toBe('30');
  find('btnWoCommitTimer')!.click();
  await shows('historyList', 'COMMITING RECORDED TIME "1.33" PENDING');
  expect(find('liWoTimeTracking')).toBeNull();
  // Labor added by hand comes on top: its field isn't filled with the committed hours.
  expect(find('txtLaborHours')!.value).toBe('1');
  const [call] = await getCalls();
  expect(call!.url).toMatch(
    /isTimeTracking=true&billable=true.*&lhrs=1.5&timeTrackingOrigHrs=1.33/,
  );
});

test('A work order made on the phone keeps its running clock when it gets its number', async () => {
  const placeholder = 'VANTROIDENTWOID1';
  await trackTime();
  await keep({ ...ORDER, serviceRequestId: placeholder });
  await edit(placeholder);
  find('btnWoStartWork')!.click();
  await shows('liWoTimeTracking', 'Logging time');

  server = () => [{ ...ORDER, serviceRequestId: 17, externalMapping: placeholder, fcode: 2 }];
  await edit(placeholder);
  await vi.waitFor(() => expect(find('liDetails')!.textContent).toContain('#17'));
  await shows('liWoTimeTracking', 'Logging time');
  find('btnWoPauseTimer')!.click();
  await shows('liWoTimeTracking', 'Paused');
  expect(await readClocks()).toMatchObject([{ status: 'paused' }]);
});
