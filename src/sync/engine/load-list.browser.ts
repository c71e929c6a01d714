import { beforeEach, expect, test, vi } from 'vitest';
import { setMode } from '../../core/modes.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import { getKV, onChanged } from '../../core/store/store.ts';
import { id, record, type Fields } from '../../core/text/decode.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { loadList, readList, type ListSource, type Outcome, type Row } from './load-list.ts';
import { startRun } from './run.ts';

let reply: object;
/** What the device has of the list. */
let here: readonly string[];
beforeEach(() => {
  here = ['1'];
  return startClient({ server: () => reply });
});

const SOURCE: ListSource<Row & { whole: Fields }> = {
  request: () => getReadReq({ subTT: 'TaskList' }),
  subject: 'Tasks.',
  doing: 'Loading task',
  decodeRow: (row) => ({ id: id(record(row)['id']), code: '', whole: record(row) }),
  rows: { ids: async () => here },
  code: async () => '0',
  keep: ({ rows }) => [[['list', JSON.stringify(rows.map((row) => row.id))]]],
  recordKey: (one) => `task_${one}`,
  load: ({ id: one, whole }) => [[`task_${one}`, JSON.stringify(whole)]],
};
const load = () => startRun('background', (run) => loadList(run, SOURCE));

test('of records that come whole in their list, without codes, only the changed one is written', async () => {
  const tasks = [1, 2, 3].map((one) => ({ id: one, name: 'Filter' }));
  reply = { data: tasks, timestamp: 1 };
  await load();
  const written: string[] = [];
  onChanged((keys) => written.push(...keys));
  tasks[1]!.name = 'Pump';
  reply = { data: tasks, timestamp: 2 };
  await load();
  expect(written).toEqual(['task_2']);
});

test('a record whose change waits isn’t counted as missing, but its list is read again', async () => {
  setMode('emulatedOffline', true);
  await makeCall(changeReq({}, { recordKey: 'task_1' }), [['task_1', 'mine']]);
  setMode('emulatedOffline', false);
  reply = { data: [{ id: 1 }, { id: 2 }], hashcode: 'a', timestamp: 1 };
  const decodeRow: typeof SOURCE.decodeRow = (row) => ({ ...SOURCE.decodeRow(row), code: 'b' });
  const keep = vi.fn(() => []);
  const seen = vi.fn(() => []);
  // The server no longer has the second record.
  const load: typeof SOURCE.load = ({ id: one }) => (one === '1' ? [['task_1', 'theirs']] : []);
  const source = { ...SOURCE, decodeRow, keep, seen, load };
  await startRun('background', (run) => loadList(run, source));
  expect(keep).toHaveBeenCalledWith(expect.objectContaining({ code: '' }));
  expect(seen).toHaveBeenCalledWith(expect.anything(), 1);
  expect(await getKV('task_1')).toBe('mine');
});

test('rows may stand under a name of their own', async () => {
  reply = { impairmentData: [{ id: 1 }], timestamp: 1 };
  const source = { ...SOURCE, rowsIn: 'impairmentData' };
  const { rows } = await startRun('background', (run) => readList(run, source));
  expect(rows).toMatchObject([{ id: '1' }]);
});

test.each<[string, object, readonly string[], Outcome | 'failed', boolean]>([
  ['an empty one with a time stamp', { data: [], timestamp: 3 }, ['1'], 'stored', true],
  ['an empty one with a change code', { data: [], hashcode: 'a' }, ['1'], 'stored', true],
  ['an empty one without either', { success: true, data: [] }, ['1'], 'unchanged', false],
  ['the same where the device has none', { success: true, data: [] }, [], 'stored', false],
  ['none', { success: true, timestamp: 3, hashcode: 'a' }, ['1'], 'unchanged', false],
  ['none, and says that it is empty', { listSize: 0, timestamp: 3 }, ['1'], 'stored', true],
  ['none where the device has none', { data: null, timestamp: 3 }, [], 'stored', false],
  ['an empty text there', { data: '' }, [], 'stored', false],
  ['none of the rows that it counts', { listSize: 2, timestamp: 3 }, [], 'unchanged', false],
  ['0 for no change code', { data: [{ id: 1 }], hashcode: 0 }, ['1'], 'stored', true],
  ['an empty one with 0 for that', { data: [], hashcode: 0 }, ['1'], 'unchanged', false],
  ['a text', { data: 'Error' }, [], 'failed', true],
  ['a list of blanks', { data: [{}], timestamp: 3 }, [], 'failed', true],
])('what becomes of a list where the server sends %s', async (_, sent, ids, expected, isSure) => {
  reply = sent;
  here = ids;
  const doubted = vi.fn();
  const loading = startRun('record', (run) => loadList(run, SOURCE), { watcher: { doubted } });
  expect(await loading.catch(() => 'failed')).toBe(expected);
  expect(doubted).toHaveBeenCalledTimes(isSure ? 0 : 1);
});

test.each([
  ['list', ['auto', 'low', 'low']],
  ['background', ['low', 'low', 'low']],
] as const)(
  'on a slow network, the records of a %s make nobody wait who asks for something else',
  async (kind, expected) => {
    reply = { data: [{ id: 1 }, { id: 2 }], timestamp: 1 };
    const sent = vi.spyOn(globalThis, 'fetch');
    const load: typeof SOURCE.load = async ({ id: one }, run) => {
      const request = getReadReq({ subTT: 'TaskList', sr: one });
      const { text } = await run.read(request, 'Task.', (fields) => fields);
      return [[`task_${one}`, text]];
    };
    await startRun(kind, (run) => loadList(run, { ...SOURCE, load }));
    expect(sent.mock.calls.map(([, request]) => request?.priority)).toEqual(expected);
  },
);
