import { beforeEach, expect, test } from 'vitest';
import { getReadReq } from '../../core/requests/builders.ts';
import { onChanged } from '../../core/store/store.ts';
import { id, record, type Fields } from '../../core/text/decode.ts';
import { startClient } from '../../testing/client.ts';
import { loadList, readList, type ListSource, type Row } from './lists.ts';
import { startRun } from './run.ts';

let reply: object;
beforeEach(() => startClient({ server: () => reply }));

const SOURCE: ListSource<Row & { whole: Fields }> = {
  request: () => getReadReq({ subTT: 'TaskList' }),
  subject: 'Tasks.',
  doing: 'Loading task',
  decodeRow: (row) => ({ id: id(record(row)['id']), code: '', whole: record(row) }),
  mayBeEmpty: ({ timestamp }) => timestamp !== '',
  code: async () => undefined,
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

test('rows may stand under a name of their own', async () => {
  reply = { impairmentData: [{ id: 1 }], timestamp: 1 };
  const source = { ...SOURCE, rowsIn: 'impairmentData' };
  const { rows } = await startRun('background', (run) => readList(run, source));
  expect(rows).toMatchObject([{ id: '1' }]);
});

test('an empty list counts only when the server means it', async () => {
  reply = { success: true, data: [] };
  await expect(load()).rejects.toMatchObject({ reason: 'unreadable' });
  reply = { success: true, data: [], timestamp: 3 };
  expect(await load()).toBe('stored');
});
