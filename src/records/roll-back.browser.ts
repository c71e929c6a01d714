import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  hasCalls,
  makeCall,
  sendAgain,
} from '../core/queue/queue.ts';
import { addition, CLOSE } from '../core/queue/touched-parts.ts';
import { setOnline } from '../core/requests/online.ts';
import type { Session } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { commit, type StoreOps } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { saveEquipment } from '../equipment/changes.ts';
import type { Equipment } from '../equipment/equipment.ts';
import { registerEquipment } from '../equipment/register.ts';
import { allEquipment } from '../equipment/repository.ts';
import { fire, plannedFor } from '../equipment/upcoming/upcoming.ts';
import { restore } from '../impairments/editor/changes.ts';
import { decodeImpairment } from '../impairments/impairment.ts';
import { registerImpairments } from '../impairments/register.ts';
import { impairments, impairmentsList } from '../impairments/repository.ts';
import { saveAnswers } from '../inspections/answering/changes.ts';
import { allSections } from '../inspections/answering/sections.ts';
import { registerInspections } from '../inspections/register.ts';
import { inspections, sectionQuestions } from '../inspections/repository.ts';
import { saveSteps } from '../pmtasks/editor/changes.ts';
import { registerPMTasks } from '../pmtasks/register.ts';
import { pmTasks } from '../pmtasks/repository.ts';
import { openNetwork, synchronize } from '../sync/on-demand/mode.ts';
import { changeReq } from '../testing/change.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { untilNoneWaits } from '../testing/refusals.ts';
import { registerTimeCards } from '../timecards/register.ts';
import { saveDay, timeCard } from '../timecards/repository.ts';
import { closeWork, putOnHold, reassign } from '../workorders/editor/changes.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { myWorkOrders, workOrders } from '../workorders/repository.ts';
import { decodeWorkOrder } from '../workorders/work-order.ts';
import { rollBack } from './roll-back.ts';
import { myTasks } from './my-tasks.ts';
import { SILENTLY } from './reassign/assignment.ts';
import { addMyTasksItem, removeMyTasksItem } from './stored-tasks.ts';
import { newPlaceholder } from './reference.ts';
import { create, save } from './save.ts';

const ORDER = { serviceRequestId: 17, buildingId: 40 };
const TASK = {
  serviceRequestId: '17',
  externalMapping: '',
  objectType: 'Work Order',
  buildingName: '',
  buildingId: '40',
  dateCreated: '',
  taskDescription: '',
} as const;

beforeAll(() => {
  registerWorkOrders();
  registerPMTasks();
  registerInspections();
  registerImpairments();
  registerTimeCards();
  registerEquipment();
});

const session = { username: 'Ann', mustAcknowledge: false } as Session;
const summary = { text: 'Dry', isBillable: false, formValues: [] };
const toColleague = {
  assignee: { id: '9', name: 'Bo' },
  channels: SILENTLY,
  comment: '',
  isInternal: false,
};
const CLOSING = [closeWork('closeTask', summary, false), { status: 'Closed' }] as const;

test.each([
  ['a closing', 'while the client runs', 7, ...CLOSING],
  // The user isn't the assignee, but the server lists the order as theirs.
  ['a closing', 'before the client ends', 8, ...CLOSING],
  [
    'a new assignee',
    'while the client runs',
    7,
    reassign(toColleague, session),
    { assignToSelected: '9' },
  ],
] as const)(
  '%s that is refused %s leaves a record with the user in ON-DEMAND mode, until it is accepted',
  async (_, when, assignToSelected, writes, change) => {
    let isAccepting = false;
    const before = { ...ORDER, assignToSelected: String(assignToSelected), status: 'Open' };
    let order = before;
    const server = ({ subTT, fsbmt, sr }: Asked) => {
      if (fsbmt && !isAccepting) return { success: false, message: ['It is locked.'] };
      if (fsbmt) order = { ...before, ...change };
      if (subTT === 'GetMyTasksList') return { timestamp: 1, data: order === before ? [TASK] : [] };
      return { data: sr === '17' ? [order] : [] };
    };
    await startClient({
      session: { showWO: true, partyId: 7, manualSyncEnabled: true },
      server,
    });
    synchronize();
    await commit([
      [workOrders.key('17'), JSON.stringify({ data: [order] })],
      [myWorkOrders.key, JSON.stringify({ data: [order] }), 'list'],
      addMyTasksItem(TASK),
    ]);
    const shown = async () => {
      const { status, assignToSelected: assignee } = (await workOrders.read('17'))!;
      const rows = await myWorkOrders.ids();
      return { status, assignee, rows, tasks: (await myTasks.read())!.length };
    };
    const here = await shown();
    const { assignToSelected: assignee, status } = { ...before, ...change };
    const gone = { status, assignee, rows: [], tasks: 0 };
    expect(here).toMatchObject({ rows: ['17'], tasks: 1 });

    if (when === 'while the client runs') await rollBack(stay());
    const shownOrder = (await workOrders.read('17'))!;
    await save(workOrders, shownOrder, writes, [removeMyTasksItem(shownOrder)]);
    expect(await shown()).toEqual(gone);
    const send = () => openNetwork(() => hasCalls());
    await send();
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    expect(await send()).toBe(false);
    later.mockRestore();
    const [refused] = await getRefusedCalls();
    if (when !== 'while the client runs') await rollBack(stay());
    await vi.waitFor(async () => expect(await shown()).toEqual(here));

    isAccepting = true;
    await sendAgain(refused!.reqId);
    expect(await send()).toBe(false);
    await vi.waitFor(async () => expect(await shown()).toEqual(gone));
  },
);

test('a change that is given up unsent is gone from its record in ON-DEMAND mode, too', async () => {
  const data = [{ ...ORDER, status: 'Open' }];
  await startClient({
    session: { showWO: true, manualSyncEnabled: true },
    server: () => ({ data }),
  });
  synchronize();
  await commit([[workOrders.key('17'), JSON.stringify({ data })]]);
  const isHeld = async () => (await workOrders.read('17'))!.isHeld;
  await rollBack(stay());
  const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
  await save(workOrders, (await workOrders.read('17'))!, hold);
  expect(await isHeld()).toBe(true);
  await delTransact((await getCalls())[0]!.reqId);
  await vi.waitFor(async () => expect(await isHeld()).toBe(false));
});

test('a new order that was closed before the server refused it is among the user’s own again', async () => {
  await startClient({
    session: { showWO: true, partyId: 7 },
    server: ({ fsbmt }) => ({ success: !fsbmt }),
  });
  await rollBack(stay());
  const id = newPlaceholder('VANTROwo');
  const placeholder = { serviceRequestId: id, externalMapping: id };
  const order = decodeWorkOrder({ ...ORDER, ...placeholder, assignToSelected: 7, status: 'New' });
  const creation = { parameters: { fsbmt: 'submitNew' }, touches: addition('record') } as const;
  await save(workOrders, await create(workOrders, order, creation), CLOSING[0]);
  const shown = async () => [
    (await workOrders.read(id))!.status,
    await myWorkOrders.shown().read(),
  ];
  expect(await shown()).toEqual(['Closed', undefined]);
  await untilNoneWaits();
  await vi.waitFor(async () =>
    expect(await shown()).toMatchObject(['New', [{ serviceRequestId: id }]]),
  );
});

test('a new impairment that was restored before the server refused it is open again', async () => {
  await startClient({ server: ({ fsbmt }) => ({ success: !fsbmt }) });
  await rollBack(stay());
  const id = newPlaceholder('VANTROIDENTIMPID');
  const names = { id, serviceRequestId: id, externalMapping: id };
  const impairment = decodeImpairment({ ...names, site: 40, status: 'Open' });
  const creation = { parameters: { fsbmt: 'saveImpair' }, touches: addition('record') } as const;
  await save(impairments, await create(impairments, impairment, creation), restore);
  const shown = async () => {
    const { status, isRestored } = (await impairments.read(id))!;
    return [status, isRestored, (await impairmentsList.shown().read())![0]!.status];
  };
  expect(await shown()).toEqual(['Restored', true, 'Restored']);
  await untilNoneWaits();
  await vi.waitFor(async () => expect(await shown()).toEqual(['Open', false, 'Open']));
});

interface Refused {
  /** What the server has: its replies by the name of the request. */
  readonly replies: Readonly<Record<string, object>>;
  /** The same, as the device has stored it. */
  readonly stored: () => StoreOps;
  readonly change: () => Promise<void>;
  readonly shown: () => Promise<unknown>;
}

const RECORD = { ...ORDER, site: 40, status: 'Open' };
const TASK_WITH_STEPS = { ...RECORD, steps: [{ text: 'Oil it' }] };
const SECTION = { sectionId: 5, fcode: 3, savedQuestions: 0, allQuestions: 1 };
const WALK = { ...RECORD, isDynamicInspection: true, sections: [SECTION] };
const QUESTIONS = { sectionQuestions: [{ inputId: 'q_1', inputType: 'singleLineResponse' }] };
const HOURS = {
  id: '1',
  code: '',
  name: '',
  note: '',
  is_submitted: false,
  status: '',
  reason: '',
};
const DAY = { date: '2024-03-12', list: [{ ...HOURS, hours: 4 }] };
const PUMP = { id: 71, name: 'Pump', location: { buildingId: 40 } };

const MACHINE = { id: '71', buildingId: '40' };
const PLANNED = { data: [{ id: 9, taskName: 'Oil it' }] };
const planned = () => plannedFor(MACHINE);

const storedAs = (key: string, data: object) => [key, JSON.stringify({ data: [data] })] as const;

const REFUSED: Readonly<Record<string, Refused>> = {
  'the steps of a task': {
    replies: { TaskList: { data: [TASK_WITH_STEPS] } },
    stored: () => [storedAs(pmTasks.key('17'), TASK_WITH_STEPS)],
    async change() {
      const task = (await pmTasks.read('17'))!;
      await save(pmTasks, task, saveSteps(task, { '1 Oil it': true }));
    },
    shown: async () => (await pmTasks.read('17'))!.steps.map(({ isStepDone }) => isStepDone),
  },
  'an answer in a section of its own': {
    replies: { InspectionsList: { data: [WALK] }, GetSectionQuestions: QUESTIONS },
    stored: () => [
      storedAs(inspections.key('17'), WALK),
      [sectionQuestions.key('17', '5'), JSON.stringify(QUESTIONS), '3'],
    ],
    async change() {
      const walk = (await inspections.read('17'))!;
      const section = (await allSections(walk)).sections.at(-1)!;
      const { write, alongside } = saveAnswers(walk, [{ section, answers: { q_1: ['Dry'] } }]);
      await save(inspections, walk, write, alongside);
    },
    shown: async () => [
      (await inspections.read('17'))!.sections[0]!.savedQuestions,
      (await sectionQuestions.read('17', '5'))!.sectionQuestions[0]!.value,
    ],
  },
  'the hours of a day': {
    replies: { GetTimeCardDataByDate: { listTimeCards: [DAY], timestamp: 1 } },
    stored: () => timeCard.keep(JSON.stringify({ listTimeCards: [DAY] })),
    change: () => saveDay({ ...DAY, list: [{ ...HOURS, hours: 7 }] }, DAY, []),
    shown: async () => (await timeCard.read())!.map(({ list }) => list[0]!.hours),
  },
  'the end of an impairment': {
    replies: { GetImpairment: { impairmentData: [RECORD] } },
    stored: () => [storedAs(impairments.key('17'), RECORD), storedAs(impairmentsList.key, RECORD)],
    change: async () => save(impairments, (await impairments.read('17'))!, restore),
    shown: async () => (await impairmentsList.read())!.map(({ status }) => status),
  },
  'the name of a machine': {
    replies: { GetEquipmentById: { equipmentData: [PUMP] } },
    stored: () => [storedAs(allEquipment.key('71'), PUMP)],
    async change() {
      const rename = (stored: Equipment) => ({ ...stored, name: 'Big Pump' });
      await saveEquipment((await allEquipment.read('71'))!, rename, [], []);
    },
    shown: async () => (await allEquipment.read('71'))!.name,
  },
  'the mark of a fired task': {
    replies: { GetUpcomingTasks: PLANNED },
    stored: () => [[planned().keys[0]!, JSON.stringify(PLANNED)]],
    change: async () => fire(MACHINE, (await planned().read())![0]!),
    shown: async () => (await planned().read())!.map(({ isFired }) => isFired),
  },
};

test.each(Object.keys(REFUSED))(
  'after a restart, %s that the server has refused is what the server has',
  async (name) => {
    const { replies, stored, change, shown } = REFUSED[name]!;
    await startClient({
      session: { manualSyncEnabled: true },
      server: ({ subTT, fsbmt }) => (fsbmt ? { success: false } : (replies[subTT!] ?? {})),
    });
    synchronize();
    await commit(stored());
    const before = await shown();
    await change();
    expect(await shown()).not.toEqual(before);
    await openNetwork(untilNoneWaits);
    expect(await shown()).not.toEqual(before);
    await rollBack(stay());
    expect(await shown()).toEqual(before);
  },
);

test('a refused change is rolled back as soon as no older closing waits for its photo', async () => {
  const data = [{ ...ORDER, status: 'Open' }];
  let takesPhotos = false;
  await startClient({
    server({ subTT, fsbmt }) {
      if (fsbmt === 'AddDocument') return takesPhotos ? {} : undefined;
      return fsbmt === 'submitStartHold' ? { success: false } : subTT === 'WOList' ? { data } : {};
    },
  });
  await rollBack(stay());
  await commit([storedAs(workOrders.key('17'), data[0]!)]);
  const photo = await device.files.write(new File(['.'], 'photo'));
  const elsewhere = { recordKey: workOrders.key('18') };
  await makeCall([
    changeReq(
      { fsbmt: 'AddDocument' },
      { ...elsewhere, touches: addition('photo'), enclosed: { photo } },
    ),
    changeReq({}, { ...elsewhere, touches: CLOSE, dependsOn: ['photo'] }),
  ]);
  const isHeld = async () => (await workOrders.read('17'))!.isHeld;
  const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
  await save(workOrders, (await workOrders.read('17'))!, hold);
  await untilNoneWaits();
  expect(await isHeld()).toBe(true);
  takesPhotos = true;
  for (const isOnline of [false, true]) setOnline(isOnline);
  await vi.waitFor(async () => expect(await hasCalls(true)).toBe(false));
  await vi.waitFor(async () => expect(await isHeld()).toBe(false));
});

test('a refused change is rolled back while other calls are still being tried', async () => {
  const data = [{ ...ORDER, status: 'Open' }];
  await startClient({ server: ({ fsbmt }) => (fsbmt ? { success: false } : { data }) });
  await rollBack(stay());
  await commit([storedAs(workOrders.key('17'), data[0]!)]);
  const isHeld = async () => (await workOrders.read('17'))!.isHeld;
  const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
  await save(workOrders, (await workOrders.read('17'))!, hold);
  await makeCall(changeReq({}, { recordKey: workOrders.key('18') }));
  await hasCalls();
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => later.mockRestore());
  expect(await hasCalls()).toBe(true);
  expect(await getRefusedCalls()).toHaveLength(1);
  await vi.waitFor(async () => expect(await isHeld()).toBe(false));
});
