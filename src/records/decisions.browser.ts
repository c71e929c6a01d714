/** Decisions made without a network, after others have decided about the same record. */
import { beforeAll, expect, test } from 'vitest';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  getUnseenRefusals,
  hasCalls,
  hasCallsInstant,
  sendAgain,
} from '../core/queue/queue.ts';
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import type { Session } from '../core/session/session.ts';
import { commit } from '../core/store/store.ts';
import { messageOf } from '../core/requests/reply.ts';
import { extend, delinkTask, restore } from '../impairments/editor/changes.ts';
import { decodeImpairment } from '../impairments/impairment.ts';
import { rebaser as ofImpairments } from '../impairments/loaders.ts';
import { impairments } from '../impairments/repository.ts';
import { removeEntry } from '../incidents/editor/changes.ts';
import { PERSONS } from '../incidents/entries/kinds.ts';
import { decodeIncident } from '../incidents/incident.ts';
import { rebaser as ofIncidents } from '../incidents/loaders.ts';
import { incidents } from '../incidents/repository.ts';
import { asCompletion, saveAnswers } from '../inspections/answering/changes.ts';
import { rebaser as ofInspections } from '../inspections/answering/rebaser.ts';
import { decodeInspection } from '../inspections/inspection.ts';
import { inspections } from '../inspections/repository.ts';
import { closeWork as closeTask, reassign as reassignTask } from '../pmtasks/editor/changes.ts';
import { rebaser as ofTasks } from '../pmtasks/loaders.ts';
import { decodePMTask } from '../pmtasks/pm-task.ts';
import { pmTasks } from '../pmtasks/repository.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { untilNoneWaits } from '../testing/refusals.ts';
import {
  acknowledge,
  arrive,
  closeWork,
  putOnHold,
  reassign,
  resolveHold,
  saveDetails,
  setFlag,
} from '../workorders/editor/changes.ts';
import { rebaser as ofOrders } from '../workorders/loaders.ts';
import { workOrders } from '../workorders/repository.ts';
import { decodeWorkOrder } from '../workorders/work-order.ts';
import { addHours } from './labor/hours.ts';
import { SILENTLY } from './reassign/assignment.ts';
import { save, type Write } from './save.ts';

beforeAll(() => {
  registerRebaser('wo', async () => ofOrders);
  registerRebaser('pm', async () => ofTasks);
  registerRebaser('impairment', async () => ofImpairments);
  registerRebaser('insp', async () => ofInspections);
  registerRebaser('inc', async () => ofIncidents);
});

const MINE = { id: '7', name: 'Ann' };
const session = { username: 'Ann', lprty: '7', mustAcknowledge: true } as Session;
const to = (assignee: { id: string; name: string }) => ({
  assignee,
  channels: SILENTLY,
  comment: 'Please',
  isInternal: false,
});
const hold = { comment: 'Waits for a part', isInternal: false };
const summary = { text: 'New seal', isBillable: false, formValues: [] };
const closing = closeWork('closeTask', summary, true);
const closed = { status: 'Closed', workSummary: 'By the office' };
const cancelled = { status: 'Cancelled' };
const completed = { status: 'Completed', workSummary: summary.text };
const bosTask = { assignToSelected: 9, assignedToId: 9, assignedTo: 'Bo' };

/** A change of each kind of record, as the user saves it. */
const known = { serviceRequestId: 17, buildingId: 40, site: 40, status: 'Open' };
const mine = { ...known, assignToSelected: 7, assignedToId: 7, assignedTo: 'Ann' };
const order = (...writes: Write<ReturnType<typeof decodeWorkOrder>>[]) =>
  save(workOrders, decodeWorkOrder(mine), writes);
const unassigned = (...writes: Write<ReturnType<typeof decodeWorkOrder>>[]) =>
  save(workOrders, decodeWorkOrder(known), writes);
const task = (...writes: Write<ReturnType<typeof decodePMTask>>[]) =>
  save(pmTasks, decodePMTask(mine), writes);
const linked = { ...known, linkedTaskId: 5, linkedTaskName: 'Test' };
const impairment = (write: Write<ReturnType<typeof decodeImpairment>>) =>
  save(impairments, decodeImpairment(linked), write);
const inspection = decodeInspection(known);
const complete = () =>
  save(inspections, inspection, asCompletion(saveAnswers(inspection, [])).write);
const incident = decodeIncident({ ...known, persons: [{ person_id: 3, FV_P_NAME: 'Di' }] });
const removePerson = () => save(incidents, incident, removeEntry(PERSONS, incident.persons![0]!));

interface Outcome {
  /** What the server is told, by parameter. */
  readonly sent?: readonly object[];
  /** What the author reads. */
  readonly told?: string;
}

const nothing: Outcome = {};

test.each<[string, () => Promise<void>, object, Outcome]>([
  [
    'an order is taken that a colleague has by now',
    () => unassigned(...reassign(to(MINE), session)),
    bosTask,
    { told: 'Bo has it now.' },
  ],
  [
    'an order is taken and put on hold that a colleague has by now',
    () => unassigned(...reassign(to(MINE), session), arrive(), putOnHold(hold, false)),
    bosTask,
    { told: 'Bo has it now.' },
  ],
  [
    'an order is handed on that was closed',
    () => order(...reassign(to({ id: '8', name: 'Cy' }), session)),
    closed,
    { told: 'It is closed already.' },
  ],
  [
    'an order is taken that the office has given to the user',
    () => unassigned(...reassign(to(MINE), session)),
    mine,
    { sent: [{ fsbmt: 'submitReassignTask' }, { fsbmt: 'acknowledgeTask' }] },
  ],
  [
    'an order is acknowledged that a colleague has by now',
    () => order(acknowledge(session)),
    bosTask,
    nothing,
  ],
  [
    'an order is taken that is nobody’s again before it is acknowledged',
    () => unassigned(...reassign(to(MINE), session)),
    { assignToSelected: 0, assignedTo: '' },
    { sent: [{ fsbmt: 'submitReassignTask' }] },
  ],
  [
    'the user arrives for an order that a colleague has by now',
    () => order(arrive()),
    bosTask,
    nothing,
  ],
  [
    'a cancelled order is put on hold',
    () => order(putOnHold(hold, false)),
    cancelled,
    { told: 'It is cancelled already.' },
  ],
  [
    'the hold of a completed order ends',
    () => order(resolveHold()),
    { status: 'Completed' },
    { told: 'It is completed already.' },
  ],
  [
    'a closed order is closed',
    () => order(closing, addHours('2', 'Closed')),
    closed,
    {
      sent: [
        { fsbmt: 'submitComment', comment: 'New seal', commentPMO: 'true', qorsrstatus: 'Closed' },
        { fsbmt: 'submitHours', thrs: '2', qorsrstatus: 'Closed' },
      ],
    },
  ],
  [
    'a closing has arrived whose answer was lost',
    () => order(closing),
    { status: 'Closed', workSummary: 'New seal ' },
    nothing,
  ],
  [
    'a cancelled order is completed without a word',
    () => order(closeWork('submitCommentandComplete', { ...summary, text: ' ' }, true)),
    cancelled,
    nothing,
  ],
  [
    'an order is closed that the user has completed, and the office has cancelled',
    () => save(workOrders, decodeWorkOrder({ ...mine, status: 'Completed' }), closing),
    cancelled,
    { sent: [{ fsbmt: 'submitComment', qorsrstatus: 'Cancelled' }] },
  ],
  [
    'a completed order is closed',
    () => order(closing),
    { status: 'Completed', workSummary: 'Dry again' },
    { sent: [{ fsbmt: 'closeTask', qorsrstatus: 'Closed', workSummary: 'Dry again\nNew seal' }] },
  ],
  [
    'a completed order is closed with what its summary says, and more',
    () => order(closeWork('closeTask', { ...summary, text: 'New seal, tested' }, true)),
    completed,
    { sent: [{ fsbmt: 'closeTask', workSummary: 'New seal, tested' }] },
  ],
  [
    'a completed order is closed whose summary leaves no room for another',
    () => order(closing),
    { status: 'Completed', workSummary: 'Dry again '.repeat(40) },
    { sent: [{ fsbmt: 'submitComment', comment: 'New seal', qorsrstatus: 'Completed' }] },
  ],
  [
    'the summary of a completed order is written anew, and at length, before the user closes it',
    () => save(workOrders, decodeWorkOrder({ ...mine, status: 'Completed' }), closing),
    { status: 'Completed', workSummary: 'Dry again '.repeat(40) },
    { sent: [{ fsbmt: 'submitComment', comment: 'New seal' }] },
  ],
  [
    'an order is completed and closed that the office has cancelled',
    async () => {
      await order(closeWork('submitCommentandComplete', summary, true));
      await save(workOrders, decodeWorkOrder({ ...mine, ...completed }), closing);
    },
    cancelled,
    { sent: [{ fsbmt: 'submitComment', comment: 'New seal' }] },
  ],
  [
    'a PM task is handed on that a colleague has by now',
    () => task(reassignTask(to({ id: '8', name: 'Cy' }))),
    bosTask,
    { told: 'Bo has it now.' },
  ],
  [
    'a PM task is assigned that nobody has',
    () => save(pmTasks, decodePMTask(known), reassignTask(to({ id: '8', name: 'Cy' }))),
    { assignedToId: undefined, assignedTo: undefined },
    { sent: [{ fsbmt: 'submitReassignTask', prm_assign_to: '8' }] },
  ],
  [
    'a cancelled PM task is closed',
    () => task(closeTask(undefined, summary)),
    cancelled,
    { sent: [{ fsbmt: 'submitComment', comment: 'New seal', qorsrstatus: 'Cancelled' }] },
  ],
  ['a cancelled inspection is completed', complete, cancelled, nothing],
  [
    'an impairment is extended that was restored',
    () => impairment(extend(60, Date.now())),
    { status: 'Restored' },
    { told: 'It is restored already.' },
  ],
  ['a restored impairment is restored', () => impairment(restore), { status: 'Restored' }, nothing],
  [
    'a task is removed from an impairment that has another one by now',
    () => impairment(delinkTask(decodeImpairment(linked))),
    { linkedTaskId: 6, linkedTaskName: 'Refill' },
    { told: 'The task #6 Refill is linked now.' },
  ],
  [
    'a task is removed that the office has removed',
    () => impairment(delinkTask(decodeImpairment(linked))),
    { linkedTaskId: 0, linkedTaskName: '' },
    nothing,
  ],
  [
    'a person is removed from an incident whom a colleague has removed',
    removePerson,
    { persons: [] },
    nothing,
  ],
  [
    'a person is removed, and the server leaves out who else there is',
    removePerson,
    {},
    { sent: [{ fsbmt: 'deletePersons' }] },
  ],
])('if %s, nobody is overruled', async (_, decide, since, { sent = [], told }) => {
  const asked: Asked[] = [];
  await startClient({
    session: { partyId: 7 },
    server(now) {
      if (now['fsbmt']) asked.push(now);
      const data = [{ ...linked, ...mine, ...since }];
      return { data, impairmentData: data };
    },
  });
  await decide();
  expect(await hasCalls()).toBe(false);
  expect(asked).toMatchObject(sent);
  expect(asked).toHaveLength(sent.length);
  // The server answers with a page to a call without these.
  for (const one of asked) expect(one).toMatchObject({ qorBT: 'OB', json: 'T' });
  const refused = await getRefusedCalls();
  expect(refused.map(({ serverResponse = '' }) => messageOf(serverResponse))[0]).toBe(told);
  if (!told) return;

  // Its author decides once more, knowing that.
  expect(refused[0]).toMatchObject({ isConflict: true });
  await sendAgain(refused[0]!.reqId);
  await hasCalls();
  expect(asked.length).toBeGreaterThan(0);
  // If only the first answer was lost, the server knows that number, and would do nothing.
  expect(asked[0]!['utoken']).not.toBe(refused[0]!.reqId);
  expect(await hasCallsInstant()).toBe(false);
  expect(await getRefusedCalls()).toEqual([]);
});

test.each<[string, Write<ReturnType<typeof decodeWorkOrder>>[], object, string]>([
  ['takes an order that a colleague has by now', reassign(to(MINE), session), bosTask, 'closeTask'],
  ['puts a closed order on hold', [putOnHold(hold, false), resolveHold()], closed, 'submitComment'],
])('who %s, and has closed it since, needn’t decide again', async (_, decide, since, sent) => {
  const asked: Asked[] = [];
  await startClient({
    session: { partyId: 7 },
    server(now) {
      if (now['fsbmt']) asked.push(now);
      return { data: [{ ...known, ...since }] };
    },
  });
  await order(...decide, closing);
  expect(await hasCalls()).toBe(false);
  expect(asked).toMatchObject([{ fsbmt: sent }]);
  expect(await getUnseenRefusals()).toEqual([]);
  expect((await getRefusedCalls()).every(({ isSuperseded }) => isSuperseded)).toBe(true);
});

const stored = async <T>(kind: { readonly read: (id: string) => Promise<T | undefined> }) =>
  (await kind.read('17'))!;

test.each<[string, () => Promise<void>, object]>([
  [
    'an impairment is extended twice',
    async () => {
      await impairment(extend(60, Date.now()));
      await save(impairments, await stored(impairments), extend(30, Date.now()));
    },
    { impDurationHours: '1', impDurationMins: '30' },
  ],
  [
    'a PM task is taken and handed on',
    async () => {
      await save(pmTasks, decodePMTask({ ...known, ...bosTask }), reassignTask(to(MINE)));
      await save(pmTasks, await stored(pmTasks), reassignTask(to({ id: '8', name: 'Cy' })));
    },
    { prm_assign_to: '8' },
  ],
])('if %s, and the first is refused, the second says it all', async (_, decide, told) => {
  const asked = new Map<string, Asked>();
  await startClient({
    session: { partyId: 7 },
    server(now) {
      const { fsbmt, utoken = '' } = now;
      if (fsbmt) asked.set(utoken, now);
      const data = [{ ...linked, ...bosTask }];
      return { success: !fsbmt || asked.size > 1, data, impairmentData: data };
    },
  });
  await decide();
  await untilNoneWaits();
  expect([...asked.values()].at(-1)).toMatchObject(told);
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: true }]);
});

test.each<[string, Write<ReturnType<typeof decodeWorkOrder>>[], typeof closing]>([
  ['puts an order on hold, and closes it', [putOnHold(hold, false)], closing],
  [
    'assigns an order to one colleague, and to another',
    reassign(to({ id: '8', name: 'Cy' }), session),
    reassign(to({ id: '9', name: 'Bo' }), session)[0]!,
  ],
])(
  'who %s, and sends the first once more that was refused, overrules only themselves',
  async (_, first, second) => {
    const present = { ...mine };
    let refuses = true;
    await startClient({
      session: { partyId: 7 },
      server({ fsbmt, qorsrstatus: status, prm_assign_to: assignee }) {
        if (fsbmt && refuses) return { success: false };
        if (fsbmt && status) present.status = status;
        if (assignee) present.assignToSelected = Number(assignee);
        return { data: [present] };
      },
    });
    await order(...first);
    await untilNoneWaits();
    refuses = false;
    await order(second);
    await hasCalls();
    const [refused] = await getRefusedCalls();
    expect(refused).toMatchObject({ isSuperseded: true });
    await sendAgain(refused!.reqId);
    await hasCalls();
    expect(await getRefusedCalls()).toEqual([]);
  },
);

test.each<[string, () => Promise<void>, object]>([
  [
    'an order is assigned to the wrong colleague, and to the right one',
    async () => {
      await order(...reassign(to({ id: '8', name: 'Cy' }), session));
      await save(
        workOrders,
        await stored(workOrders),
        reassign(to({ id: '9', name: 'Bo' }), session),
      );
    },
    { prm_assign_to: '9' },
  ],
  [
    'an order is completed, and closed with the same summary',
    async () => {
      await order(closeWork('submitCommentandComplete', summary, true));
      await save(workOrders, await stored(workOrders), closing);
    },
    { fsbmt: 'closeTask', workSummary: 'New seal' },
  ],
  [
    'the details of an order are saved, and the same once more',
    async () => {
      await order(saveDetails('Pump 2 leaks'));
      await save(workOrders, await stored(workOrders), saveDetails('Pump 2 leaks'));
    },
    { prm_details: 'Pump 2 leaks' },
  ],
  [
    'an order is made critical, and gets a flag',
    async () => {
      await order(setFlag({ id: '0', name: '' }, true));
      await save(workOrders, await stored(workOrders), setFlag({ id: '2', name: 'Quote' }, true));
    },
    { flag: '2', prm_alert: '' },
  ],
  [
    'an impairment is extended by an hour, and by half an hour',
    async () => {
      await impairment(extend(60, Date.now()));
      await save(impairments, await stored(impairments), extend(30, Date.now()));
    },
    { impDurationHours: '0', impDurationMins: '30' },
  ],
])(
  'if %s, and the first is deleted before it is sent, the second stays',
  async (_, decide, told) => {
    const asked: Asked[] = [];
    let hasNetwork = false;
    await startClient({
      session: { partyId: 7 },
      server(now) {
        if (!hasNetwork) return undefined;
        if (now['fsbmt']) asked.push(now);
        const data = [{ ...mine, flagSelected: 0 }];
        return { data, impairmentData: data };
      },
    });
    await commit([
      [workOrders.key('17'), JSON.stringify({ data: [{ ...mine, flagSelected: 0 }] })],
    ]);
    await decide();
    await delTransact((await getCalls())[0]!.reqId);
    hasNetwork = true;
    expect(await hasCalls()).toBe(false);
    expect(asked).toMatchObject([told]);
    expect(await getRefusedCalls()).toEqual([]);
  },
);
