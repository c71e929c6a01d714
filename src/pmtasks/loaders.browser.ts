import { beforeEach, expect, test, vi } from 'vitest';
import { setMode } from '../core/modes.ts';
import { makeCall } from '../core/queue/queue.ts';
import { getPropsReq } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV } from '../core/store/store.ts';
import { save } from '../records/save.ts';
import { startRun } from '../sync/engine/run.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { addComment, reassign } from './editor/changes.ts';
import { loadPMs, renewAnswer, updateSinglePM } from './loaders.ts';
import { answers, extrasKey, leaveAnswers, myPMTasks, pmTasks } from './repository.ts';

const [ME, ANN] = [70, 71];
const critical = (site: number) =>
  ({ list: 'critical', parameters: { subTT: 'TaskList', qt: 'qtc', id_site: site } }) as const;
const answerIn = (site: number) =>
  answers.critical.to(`subTT=TaskList&qt=qtc&id_site=${site}`).read();

interface Task {
  readonly serviceRequestId: number;
  readonly buildingId: number;
  assignedToId: number;
}

let tasks: Task[];
/** In the place of the server's list. */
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
      asked.push(call);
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

test('an answer is shown for what was asked, and for nothing else', async () => {
  await load();
  await renewAnswer(critical(40));
  expect((await answerIn(40))!.map((task) => task.serviceRequestId)).toEqual(['1', '2']);
  expect(await answerIn(41)).toBeUndefined();
  await renewAnswer(critical(41));
  expect(await answerIn(40)).toBeUndefined();
  // Who looks for something else loses none of their own.
  expect(await myPMTasks.ids()).toEqual(['1']);
  expect([await pmTasks.read('1'), await pmTasks.read('2')]).toMatchObject([{}, undefined]);
  // What the phone lacks is asked for again, however soon.
  await renewAnswer(critical(40));
  expect(await answerIn(40)).toHaveLength(2);
});

test('a late answer takes nothing from what the user has asked since', async () => {
  let send!: (reply: object) => void;
  odd = new Promise<object>((resolve) => (send = resolve));
  const early = renewAnswer(critical(40));
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  odd = undefined;
  await renewAnswer(critical(41));
  send({ data: tasks, timestamp: 1700 });
  await early;
  expect(await answerIn(41)).toHaveLength(1);
});

test('a list on screen stays when another window looks for something else', async () => {
  await renewAnswer(critical(40));
  const shown = answers.critical.to('subTT=TaskList&qt=qtc&id_site=40');
  await shown.read();
  await renewAnswer(critical(41));
  expect(await shown.read()).toHaveLength(2);
});

test('before the user asks for a refresh, the server hears only of what the phone lacks', async () => {
  setMode('chkSyncModeValue', 'ON-DEMAND');
  setMode('stopSync', true);
  try {
    await renewAnswer(critical(40));
    await renewAnswer(critical(40));
    expect(asked).toHaveLength(1);
    await renewAnswer(critical(40), true);
    expect(asked).toHaveLength(2);
    await makeCall(getPropsReq({}, { module_name: 'pms' }));
    await expect(renewAnswer(critical(41))).rejects.toMatchObject({ reason: 'pending' });
  } finally {
    setMode('chkSyncModeValue', '');
    setMode('stopSync', false);
  }
});

test('a task that is handed over is in the lists of who has it now, once, and in no answer', async () => {
  await load();
  await renewAnswer(critical(40));
  const give = async (id: string, to: number) => {
    const task = (await pmTasks.read(id))!;
    const assignee = { id: String(to), name: 'Ann' };
    const ways = { email: false, text: false, fax: false };
    const write = reassign({ assignee, ways, comment: '', isInternal: false });
    await save(pmTasks, task, write, leaveAnswers(task, to === Number(getPMO().lprty)));
  };
  await give('2', ME);
  await give('2', ME);
  expect((await myPMTasks.ids()).toSorted()).toEqual(['1', '2']);
  expect((await answerIn(40))!.map((task) => task.serviceRequestId)).toEqual(['1']);
  await give('1', ANN);
  await give('2', ANN);
  expect(await myPMTasks.ids()).toEqual([]);
  await give('1', ME);
  expect(await myPMTasks.ids()).toEqual(['1']);
});

test('what the user has changed meanwhile is not taken back by a list', async () => {
  await load();
  const task = (await pmTasks.read('1'))!;
  await save(pmTasks, task, addComment('Belt worn', task));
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
