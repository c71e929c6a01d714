import { expect, onTestFinished, test, vi } from 'vitest';
import { delTransact, getRefusedCalls, hasCalls } from '../../core/queue/queue.ts';
import { transact } from '../../core/store/database.ts';
import { applyOps, commit, getKV, VALUES } from '../../core/store/store.ts';
import { startRun, type Run } from '../../sync/engine/run.ts';
import { aChange } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import type { Identified } from '../reference.ts';
import { create, type Editable } from '../save.ts';
import { createRecordCache } from './record-cache.ts';
import { filesOfAll } from './record-files.ts';
import { storedList } from './stored-list.ts';

/** Records of one kind, with their list. */
function cache() {
  const rows = storedList({
    key: () => 'ones',
    decodeRow: (json) => json as Identified,
    toRow: (one: Editable): Identified => one,
    holds: ({ buildingId }) => buildingId !== '',
  });
  const ones = createRecordCache({
    key: (id) => `one_${id}`,
    decode: (json) => json as Editable,
    documentsOf: () => [],
    lists: [rows],
    subTT: 'UpdateWO',
    bucket: () => 'global',
  });
  return { rows, ones };
}

test('the files of a record are known although no list names it, among many other values', async () => {
  await startClient();
  const one = { serviceRequestId: '17', externalMapping: '', fcode: '', buildingId: '' };
  const { add } = createRecordCache({
    key: (id) => `one_${id}`,
    decode: () => one,
    documentsOf: () => ['photo'],
    lists: [],
    subTT: 'UpdateWO',
    bucket: () => 'global',
  });
  await commit(Array.from({ length: 250 }, (_, index) => [`other_${index}`, '{}']));
  await commit(add(one));
  const found: unknown[] = [];
  for await (const files of filesOfAll()) found.push(...files);
  expect(found).toEqual(['photo']);
});

test('a record made here is found although another window has just heard of its number', async () => {
  await startClient();
  const placeholder = 'VANTRO1VANTRO';
  const made = {
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    fcode: '',
    buildingId: '',
  };
  const { add, read, keepSingle } = createRecordCache({
    key: (id) => `one_${id}`,
    decode: (json) => json as typeof made,
    documentsOf: () => [],
    lists: [],
    subTT: 'UpdateWO',
    bucket: () => 'global',
  });
  await commit(add(made));
  expect(await read(placeholder)).toEqual(made);
  const sent = { ...made, serviceRequestId: '17' };
  const steps = (await keepSingle(sent)).flatMap((group) =>
    typeof group === 'function' ? group(() => false) : group,
  );
  // Without an announcement, as if another window had stored it and its event hadn't arrived yet.
  await transact(VALUES, 'readwrite', (transaction) => applyOps(transaction, steps));
  expect(await read(placeholder)).toEqual(sent);
});

test('a record whose creation has arrived, but not the answer, is listed once', async () => {
  await startClient();
  const id = 'VANTRO3VANTRO';
  const made = { serviceRequestId: id, externalMapping: id, fcode: '', buildingId: '40' };
  const numbered = { ...made, serviceRequestId: '17' };
  const { rows, ones } = cache();
  await commit([['ones', JSON.stringify({ data: [numbered] })]]);
  await commit(ones.add(made));
  expect(await rows.ids()).toEqual([id]);
  await commit(await ones.change(made, (one) => ({ ...one, buildingId: '' })));
  expect(await rows.ids(), 'closed here, which the server hears after its photos').toEqual([]);
  await commit(await ones.change(made, () => made));
  for (const group of await ones.keepSingle(numbered)) {
    await commit(typeof group === 'function' ? group(() => false) : group);
  }
  expect(await rows.ids()).toEqual(['17']);
});

test('a refused new record stays in its list, and linked, until the user deletes it', async () => {
  await startClient({ server: ({ sr }) => (sr ? {} : { success: false }) });
  const { rows, ones } = cache();
  const id = 'VANTRO2VANTRO';
  const made = { serviceRequestId: id, externalMapping: id, fcode: '', buildingId: '40' };
  await commit([['ones', '{"data":[]}']]);
  const opener = (...links: unknown[]) => JSON.stringify({ data: [{ answer: 'Fail', links }] });
  await create(ones, made, aChange({ subTT: 'NewOne' }), () => [['opener', opener(made)]]);
  await hasCalls();
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => later.mockRestore());
  expect(await hasCalls()).toBe(false);

  const other = { ...made, serviceRequestId: '17', externalMapping: '' };
  await startRun('list', async (run) => {
    const fresh = {
      rows: [{ id: '17', code: '' }],
      reply: JSON.stringify({ data: [other] }),
      code: '',
    };
    await run.store(...(await ones.keepList(rows, fresh)));
  });
  expect(await rows.ids()).toEqual([id, '17']);
  expect(await ones.read(id)).toEqual(made);

  const [creation] = await getRefusedCalls();
  await delTransact(creation!.reqId);
  await vi.waitFor(async () => expect(await rows.ids()).toEqual(['17']));
  expect(await ones.read(id)).toBeUndefined();
  expect(await getKV('opener')).toBe(opener());
});

test('a new record that has its number stays when a list arrives from before it was made', async () => {
  await startClient({ server: () => ({}) });
  const { rows, ones } = cache();
  const id = 'VANTRO4VANTRO';
  const made = { serviceRequestId: id, externalMapping: id, fcode: '', buildingId: '40' };
  const numbered = { ...made, serviceRequestId: '17' };
  const empty = { rows: [], reply: '{"data":[]}', code: '' };
  const keepEmpty = async (run: Run) => run.store(...(await ones.keepList(rows, empty)));
  await startRun('list', async (run) => {
    await keepEmpty(run);
    await create(ones, made, aChange({ subTT: 'NewOne' }));
    await hasCalls();
    await startRun('record', async (single) => single.store(...(await ones.keepSingle(numbered))));
    await keepEmpty(run);
  });
  expect(await rows.ids()).toEqual(['17']);
  expect(await ones.read(id)).toEqual(numbered);

  await startRun('list', keepEmpty);
  expect(await rows.ids()).toEqual([]);
  expect(await ones.read(id)).toBeUndefined();
});
