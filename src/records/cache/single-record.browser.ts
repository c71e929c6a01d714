import { expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls } from '../../core/queue/queue.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import { commit } from '../../core/store/store.ts';
import { loadList, type ListSource } from '../../sync/engine/load-list.ts';
import { startRun, type Run } from '../../sync/engine/run.ts';
import { aChange } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import type { Identified } from '../reference.ts';
import { create, type Editable } from '../save.ts';
import { createRecordCache } from './record-cache.ts';
import { readRecord, renewerOf } from './single-record.ts';
import { storedList } from './stored-list.ts';
import { listWithRecords, type RowWithRecord } from './with-records.ts';

const decode = (json: unknown) => json as Editable;
const decodeRow = (json: unknown) => json as Identified;
const rows = storedList({
  key: () => 'ones',
  decodeRow,
  toRow: (one: Editable): Identified => one,
  holds: () => true,
});
const ones = createRecordCache({
  key: (id) => `one_${id}`,
  decode,
  documentsOf: () => [],
  lists: [rows],
  subTT: 'UpdateWO',
  bucket: () => 'global',
});
const readOne = (run: Run, id: string, timeout = 1000) =>
  readRecord(run, id, { parameters: { subTT: 'One' }, decode, subject: 'One', timeout });
const renew = renewerOf(ones, readOne);

const WITH_RECORDS = {
  request: () => getReadReq({ subTT: 'All' }),
  subject: 'Ones.',
  doing: 'Loading one',
  ...listWithRecords(ones, rows, { decode, decodeRow }),
};
const IDS_ONLY: ListSource<RowWithRecord<Identified>> = {
  ...WITH_RECORDS,
  load: async ({ id }, run) => ones.keep((await readOne(run, id))[0]!),
};
const load = (source: typeof IDS_ONLY) => startRun('list', (run) => loadList(run, source));

test.each([
  ['by itself', 'One', () => renew('17')],
  ['with its list', 'All', () => load(WITH_RECORDS)],
  ['for its list', 'One', () => load(IDS_ONLY)],
])(
  'what a record was when it was read %s doesn’t replace a later answer that came first',
  async (...row) => {
    const [, held, read] = row;
    const asked = Promise.withResolvers<void>();
    const late = Promise.withResolvers<void>();
    let fcode = 'earlier';
    await startClient({
      async server({ subTT }) {
        const data = [{ serviceRequestId: '17', externalMapping: '', fcode, buildingId: '' }];
        if (subTT === held && fcode === 'earlier') {
          asked.resolve();
          await late.promise;
        }
        return { data, hashcode: data[0]!.fcode };
      },
    });
    const reading = read();
    await asked.promise;
    fcode = 'later';
    await renew('17');
    late.resolve();
    await reading;
    expect(await ones.read('17')).toMatchObject({ fcode: 'later' });
  },
);

test('a new record is found by its number while its signature is on the way', async () => {
  const id = 'VANTRO5VANTRO';
  const made = { serviceRequestId: id, externalMapping: id, fcode: '', buildingId: '40' };
  const data = [{ ...made, serviceRequestId: '17', fcode: '1' }];
  await startClient({ server: ({ comment }) => (comment === 'signature' ? undefined : { data }) });
  const enclosed = { signature: 'iVBORw0KGgo=' };
  await create(ones, made, [aChange(), { ...aChange({ comment: 'signature' }), enclosed }]);
  expect(await hasCalls()).toBe(false);
  expect(await renew('17')).toEqual(made);
});

test.each([
  [{ data: [], listSize: 0 }, 'none'],
  [{ listSize: 0 }, 'none'],
  [{ data: null }, 'none'],
  [{ listSize: 1 }, 'a failure'],
  [{ data: 'Error' }, 'a failure'],
])('a reply of %o about a record that isn’t here means %s', async (reply, expected) => {
  await startClient({ server: () => reply });
  const found = await renew('17').catch(() => 'a failure');
  expect(found ?? 'none').toBe(expected);
});

test('an answer gets half a minute, unless the server’s own copy is stored', async () => {
  const data = [{ serviceRequestId: '17', externalMapping: '', fcode: '1', buildingId: '' }];
  await startClient({ server: () => ({ data }) });
  const timeout = vi.spyOn(AbortSignal, 'timeout');
  onTestFinished(() => timeout.mockRestore());
  await renew('17');
  await renew('17');
  const stored = (await ones.read('17'))!;
  await commit(await ones.change(stored, (one) => ({ ...one, buildingId: '5' })));
  await renew('17');
  expect(timeout.mock.calls.flat()).toEqual([30_000, 5000, 30_000]);
});
