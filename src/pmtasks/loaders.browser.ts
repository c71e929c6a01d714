import { beforeEach, expect, test, vi } from 'vitest';
import { getKV } from '../core/store/store.ts';
import { save } from '../records/save.ts';
import { startRun } from '../sync/engine/run.ts';
import { isProbe, startClient, type Asked } from '../testing/client.ts';
import { addComment, closeWork, reassign, saveSteps } from './editor/changes.ts';
import { loadPMs, lookUpPMTasks, rebaser, updateSinglePM } from './loaders.ts';
import { extrasKey, myPMTasks, pmTasks } from './repository.ts';
import { getCalls } from '../core/queue/queue.ts';
import { prepareRebase, registerRebaser } from '../core/queue/sending/rebase.ts';
registerRebaser('pm', async () => rebaser);

const [ME, ANN] = [70, 71];
const criticalIn = (site: number) =>
  lookUpPMTasks('critical', { subTT: 'TaskList', qt: 'qtc', id_site: site });
const foundIn = async (site: number) =>
  (await criticalIn(site).rows.read())?.map((task) => task.serviceRequestId);

interface Task {
  readonly serviceRequestId: number;
  readonly buildingId: number;
  assignedToId: number;
}

let tasks: Task[];
/** An odd reply that the server sends instead of its list. */
let odd: object | undefined;
let asked: Asked[];

beforeEach(async () => {
  tasks = [
    { serviceRequestId: 1, buildingId: 40, assignedToId: ME },
    { serviceRequestId: 2, buildingId: 40, assignedToId: ANN },
    { serviceRequestId: 3, buildingId: 41, assignedToId: ANN },
  ];
  odd = undefined;
  asked = [];
  await startClient({
    session: { showPM: true, partyId: ME, intervalAutoSync: 5 },
    server(call) {
      if (call['utoken']) return undefined;
      // A probe may still be that of the test before.
      if (!isProbe(call)) asked.push(call);
      const { qt, id_site: site, sr } = call;
      const data = tasks
        .filter((task) => (sr ? task.serviceRequestId === Number(sr) : true))
        .filter((task) => (qt ? task.buildingId === Number(site) : sr || task.assignedToId === ME))
        .map((task) => ({ ...task, status: 'Open', steps: [{ text: 'Oil' }], unknown: 'kept' }));
      return odd ?? { data, timestamp: 1700, extras: { equipment: [{ id: 9 }] } };
    },
  });
});

const load = () => startRun('background', loadPMs);

test('a list that comes whole is taken apart: short rows, and each task by itself', async () => {
  await load();
  expect(await getKV(myPMTasks.key)).not.toContain('Oil');
  expect(await myPMTasks.read()).toMatchObject([{ serviceRequestId: '1' }]);
  expect(await pmTasks.read('1')).toMatchObject({ steps: [{ text: 'Oil' }], unknown: 'kept' });
  expect(JSON.parse(await getKV(extrasKey(myPMTasks.key)))).toEqual({ equipment: [{ id: 9 }] });
});

test.each([
  ['an empty list without a word of when it was made', { data: [] }],
  ['no list', { timestamp: 1700 }],
  ['a list of blanks', { data: [{}], timestamp: 1700 }],
])('%s takes nothing off the phone', async (_, reply) => {
  await load();
  odd = reply;
  await startRun('record', loadPMs).catch(() => {});
  expect(await myPMTasks.ids()).toEqual(['1']);
  odd = { data: [], timestamp: 1701 };
  await load();
  expect(await myPMTasks.ids()).toEqual([]);
  expect(await pmTasks.read('1')).toBeUndefined();
});

test('what was found is shown for what was looked up, and for nothing else', async () => {
  await load();
  await criticalIn(40).renew();
  expect(await foundIn(40)).toEqual(['1', '2']);
  expect(await foundIn(41)).toBeUndefined();
  await criticalIn(41).renew();
  expect(await foundIn(40)).toBeUndefined();
  // A lookup removes none of the user's own tasks.
  expect(await myPMTasks.ids()).toEqual(['1']);
  expect([await pmTasks.read('1'), await pmTasks.read('2')]).toMatchObject([{}, undefined]);
  // What the phone doesn't have is fetched again, however soon.
  await criticalIn(40).renew();
  expect(await foundIn(40)).toHaveLength(2);
  // An empty result is accepted.
  odd = { data: [] };
  await criticalIn(42).renew();
  expect(await foundIn(42)).toEqual([]);
});

test('a late answer takes nothing from what the user has looked up since', async () => {
  let send!: (reply: object) => void;
  odd = new Promise<object>((resolve) => (send = resolve));
  const early = criticalIn(40).renew();
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  odd = undefined;
  await criticalIn(41).renew();
  send({ data: tasks, timestamp: 1700 });
  await early;
  expect(await foundIn(41)).toHaveLength(1);
});

test('a list on screen stays when another window looks for something else', async () => {
  const shown = criticalIn(40);
  await shown.renew();
  await shown.rows.read();
  await criticalIn(41).renew();
  expect(await shown.rows.read()).toHaveLength(2);
});

const give = async (id: string, to: number) => {
  const task = (await pmTasks.read(id))!;
  const assignee = { id: String(to), name: 'Ann' };
  const channels = { email: false, text: false, fax: false };
  await save(pmTasks, task, reassign({ assignee, channels, comment: '', isInternal: false }));
};

test('a task that is handed over is in the lists of who has it now, once, and no longer where it was found', async () => {
  await load();
  await criticalIn(40).renew();
  await give('2', ME);
  await give('2', ME);
  expect((await myPMTasks.ids()).toSorted()).toEqual(['1', '2']);
  expect(await foundIn(40)).toEqual(['1']);
  await give('1', ANN);
  await give('2', ANN);
  expect(await myPMTasks.ids()).toEqual([]);
  await give('1', ME);
  expect(await myPMTasks.ids()).toEqual(['1']);
});

test('a task that has ended here is not found again while the server doesn’t know of it', async () => {
  await load();
  await criticalIn(40).renew();
  const task = (await pmTasks.read('1'))!;
  await save(pmTasks, task, closeWork(undefined, { text: 'Done', formValues: [] }));
  expect(await foundIn(40)).toEqual(['2']);
  // What the phone doesn't have is read even while changes wait.
  await criticalIn(41).renew();
  expect(await foundIn(41)).toEqual(['3']);
  await criticalIn(40).renew();
  expect(await foundIn(40)).toEqual(['2']);
});

test('what the user has changed meanwhile is not taken back by a list', async () => {
  await load();
  const task = (await pmTasks.read('1'))!;
  await save(pmTasks, task, addComment('Belt worn'));
  await load();
  expect((await pmTasks.read('1'))!.history).toMatchObject([{ isPending: true }]);
});

test('a task is read by itself, by its number or its placeholder', async () => {
  expect(await updateSinglePM('2')).toMatchObject({ assignedToId: String(ANN) });
  expect(await updateSinglePM('VANTROIDENTUT1x2x3VANTROIDENTUT')).toBeUndefined();
  expect(asked.map(({ sr, extMappingJSON }) => sr ?? JSON.parse(extMappingJSON!))).toEqual([
    '2',
    [
      {
        name: 'sr',
        objectType: 'SERVICE_REQUEST',
        externalMapping: 'VANTROIDENTUT1x2x3VANTROIDENTUT',
      },
    ],
  ]);
});

test('a tick waits while the server’s copy has no steps: without them it would remove all ticks', async () => {
  await load();
  const task = (await pmTasks.read('1'))!;
  await save(pmTasks, task, saveSteps(task, { '1 Oil': true }));
  const [call] = await getCalls();
  const rebase = (await prepareRebase(call!.write!))!;
  const reply = (steps?: readonly object[]) => JSON.stringify({ data: [{ ...tasks[0], steps }] });
  expect(await rebase.complete(reply())).toEqual({ isMissing: true });
  expect(await rebase.complete(reply([{ text: 'Sweep' }, { text: 'Oil' }]))).toMatchObject({
    write: { parameters: { steps_2: 'qorrqstcheckbox' } },
  });
});
