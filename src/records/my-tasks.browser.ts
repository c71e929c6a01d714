import { beforeAll, expect, test, vi } from 'vitest';
import { hasCalls, makeCall } from '../core/queue/queue.ts';
import { commit } from '../core/store/store.ts';
import { startRun } from '../sync/engine/run.ts';
import { changeReq } from '../testing/change.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { aModule } from '../testing/module.ts';
import { registerModule } from './modules.ts';
import { loadMyTasks, myTasks } from './my-tasks.ts';
import { addMyTasksItem, removeMyTasksItem, type MyTask } from './stored-tasks.ts';

const task = (
  serviceRequestId: string,
  objectType: MyTask['objectType'] = 'Work Order',
  externalMapping = '',
) => ({
  serviceRequestId,
  externalMapping,
  objectType,
  buildingName: 'Harbor Square',
  buildingId: '40',
  dateCreated: '2026-03-02 08:00:00',
  taskDescription: '',
});
const numbered = (serviceRequestId: string, externalMapping = '') => ({
  serviceRequestId,
  externalMapping,
});
const ids = async () => (await myTasks.read())?.map(({ serviceRequestId }) => serviceRequestId);
const load = () => startRun('list', loadMyTasks);

beforeAll(() => registerModule(aModule('workorders')));

test('changes of the list go in order, and a record has one row', async () => {
  const data = [task('1'), task('2', 'PM'), { ...task('3'), objectType: 'Picnic' }];
  await startClient({ server: () => ({ data }) });
  expect(await ids()).toBeUndefined();
  await load();
  expect(await ids(), 'what no module can open is not there').toEqual(['1']);
  await Promise.all([
    commit([addMyTasksItem(task('4'))]),
    commit([addMyTasksItem(task('VANTRO5'))]),
    commit([addMyTasksItem(task('4'))]),
    commit([removeMyTasksItem(numbered('1'))]),
    commit([removeMyTasksItem(numbered('99'))]),
  ]);
  expect(await ids()).toEqual(['VANTRO5', '4']);
  await commit([addMyTasksItem(task('5', 'Work Order', 'VANTRO5'))]);
  expect(await ids(), 'given again under its number').toEqual(['4', '5']);
  await commit([removeMyTasksItem(numbered('5', 'VANTRO5'))]);
  expect(await ids(), 'known by its number since').toEqual(['4']);
});

test('a list that was asked for before a task was done brings what is new, but not that task', async () => {
  const answered = Promise.withResolvers<object>();
  const server = vi.fn(() => answered.promise);
  await startClient({ server });
  await commit([addMyTasksItem(task('1')), addMyTasksItem(task('2'))]);
  const loaded = load();
  await vi.waitFor(() => expect(server).toHaveBeenCalled());
  const close = changeReq({ subTT: 'UpdateWO', fsbmt: 'closeTask' }, { module_name: 'workorders' });
  await makeCall(close, [['1', 'closed'], removeMyTasksItem(numbered('1'))]);
  answered.resolve({ data: [task('1'), task('2'), task('3')] });
  await loaded;
  expect(await ids()).toEqual(['2', '3']);
});

test('a new record is listed once, though the server had it before it sent the list', async () => {
  const answered = Promise.withResolvers<object>();
  const server = vi.fn(({ utoken }: Asked) => (utoken ? {} : answered.promise));
  await startClient({ server });
  await commit([addMyTasksItem(task('1'))]);
  const loaded = load();
  await vi.waitFor(() => expect(server).toHaveBeenCalled());
  const creation = changeReq({}, { recordKey: 'VANTRO5', creates: 'VANTRO5' });
  await makeCall(creation, [['VANTRO5', 'new'], addMyTasksItem(task('VANTRO5'))]);
  expect(await hasCalls()).toBe(false);
  answered.resolve({ data: [task('1'), task('5')] });
  await loaded;
  expect(await ids()).toEqual(['1', 'VANTRO5']);
  await load();
  expect(await ids()).toEqual(['1', '5']);
});

test('a new record that was done here is no task again while its signature is on its way', async () => {
  const isSignature = ({ comment }: Asked) => comment === 'signature';
  const data = [task('5')];
  await startClient({ server: (asked) => (isSignature(asked) ? undefined : { data }) });
  await commit([addMyTasksItem(task('VANTRO5')), addMyTasksItem(task('2'))]);
  const enclosed = { signature: 'iVBORw0KGgo=' };
  const sign = changeReq({ comment: 'signature' }, { recordKey: 'VANTRO5', enclosed });
  await makeCall(sign, [removeMyTasksItem(numbered('VANTRO5', 'VANTRO5'))]);
  await load();
  expect(await ids()).toEqual(['2']);
});

test('the last task goes when the server has none any more', async () => {
  await startClient({ server: () => ({ data: [], timestamp: 1700 }) });
  await commit([addMyTasksItem(task('1'))]);
  await load();
  expect(await ids()).toEqual([]);
});

test('a reply without a list does not replace a good one', async () => {
  await startClient({ server: () => ({ success: true }) });
  await commit([addMyTasksItem(task('1'))]);
  await load();
  expect(await ids()).toEqual(['1']);
});
