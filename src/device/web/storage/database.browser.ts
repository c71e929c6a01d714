import { openDB } from 'idb';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { StorageFailure } from '../../services.ts';
import { Database } from './database.ts';
import { useSmallDisk } from '../../../testing/disk.ts';

let name: string;
beforeEach(() => {
  name = crypto.randomUUID();
});

const put = (database: Database, table: string, value: unknown, key?: IDBValidKey) =>
  database.transact([table], 'readwrite', (transaction) =>
    transaction.objectStore(table).put(value, key),
  );
const get = (database: Database, table: string, key: IDBValidKey) =>
  database.transact([table], 'readonly', (transaction) => transaction.objectStore(table).get(key));

test('a new version adds its tables and indexes while an older one is in use', async () => {
  const older = new Database(name, { values: {}, calls: { numbered: 7 } });
  await put(older, 'values', 'kept', 'key');
  expect(await put(older, 'calls', { owner: 'ann' })).toBe(7);

  const newer = new Database(name, {
    values: {},
    calls: { numbered: 7, indexes: { owner: 'owner' } },
    files: {},
  });
  await put(newer, 'files', 'new', 'key');
  const calls = await newer.transact(['calls'], 'readonly', (transaction) =>
    transaction.objectStore('calls').index('owner').getAll('ann'),
  );
  expect(calls).toEqual([{ owner: 'ann' }]);
  expect(await get(older, 'values', 'key')).toBe('kept');
});

test('windows that start at once make the tables together', async () => {
  const windows = Array.from({ length: 4 }, () => new Database(name, { values: {} }));
  await Promise.all(windows.map((window, index) => put(window, 'values', index, index)));
  expect(await get(windows[0]!, 'values', 3)).toBe(3);
});

test('writes that change different tables have one in common, so that they never run at once', async () => {
  const database = new Database(name, { values: {}, files: {} });
  await database.connection();
  const begun = vi.spyOn(IDBDatabase.prototype, 'transaction');
  onTestFinished(() => begun.mockRestore());
  await put(database, 'values', 1, 'key');
  await put(database, 'files', 1, 'key');
  const [one, other] = begun.mock.calls.map(([tables]) => new Set(tables));
  expect([...one!].filter((table) => other!.has(table))).toHaveLength(1);
});

test('the connection comes back after the browser has closed it', async () => {
  const database = new Database(name, { values: {} });
  await put(database, 'values', 'kept', 'key');
  (await database.connection()).close();
  expect(await get(database, 'values', 'key')).toBe('kept');
});

test('a window that the browser freezes makes way for the others, and begins anew when it wakes up', async () => {
  const database = new Database(name, { values: {} });
  await put(database, 'values', 'mine', 'key');
  let runs = 0;
  const underWay = database.transact(['values'], 'readwrite', async (transaction) => {
    const values = transaction.objectStore('values');
    runs += 1;
    while (runs === 1) await values.get('key');
    await values.put(`${await values.get('key')}, then mine`, 'key');
  });
  await vi.waitUntil(() => runs === 1);
  document.dispatchEvent(new Event('freeze'));
  const begunFrozen = get(database, 'values', 'key');

  // Another window brings new tables.
  const other = await openDB(name, 9, { upgrade: (one) => void one.createObjectStore('new') });
  await other.put('values', 'theirs', 'key');
  other.close();
  document.dispatchEvent(new Event('resume'));
  await underWay;
  expect(await get(database, 'values', 'key')).toBe('theirs, then mine');
  expect(await begunFrozen).toContain('theirs');
});

test('work that throws leaves nothing behind and its error reaches the caller', async () => {
  const database = new Database(name, { values: {} });
  const refusal = new Error('refused');
  const work = database.transact(['values'], 'readwrite', async (transaction) => {
    await transaction.objectStore('values').put('half', 'key');
    throw refusal;
  });
  await expect(work).rejects.toBe(refusal);
  expect(await get(database, 'values', 'key')).toBeUndefined();
});

test('what the system has cleared is noticed at once and at the next start, a first start is not', async () => {
  const heard: string[] = [];
  async function start(run: string): Promise<Database> {
    const database = new Database(name, { values: {} });
    void database.whenCleared().then(() => heard.push(run));
    await get(database, 'values', 'key');
    return database;
  }
  const clear = () =>
    new Promise((resolve) => {
      indexedDB.deleteDatabase(name).addEventListener('success', resolve);
    });

  const first = await start('first');
  await start('second');
  expect(heard).toEqual([]);
  await clear();
  await start('third');
  expect(heard).toEqual(['third']);
  await clear();
  await get(first, 'values', 'key');
  expect(heard).toEqual(['third', 'first']);
});

test('a full disk fails the write with its reason, though it had reported success', async () => {
  await useSmallDisk(200_000);
  const database = new Database(name, { values: {} });
  await put(database, 'values', 'kept', 'key');
  const failure: unknown = await put(database, 'values', 'x'.repeat(1_000_000), 'key').catch(
    (error: unknown) => error,
  );
  expect(failure).toBeInstanceOf(StorageFailure);
  expect(failure).toHaveProperty('reason', 'full');
  expect(await get(database, 'values', 'key')).toBe('kept');
});

test('a write that the browser undoes without a reason has found no room, as on an iPhone', async () => {
  const database = new Database(name, { values: {} });
  const writing = database.transact(['values'], 'readwrite', (transaction) => transaction.abort());
  await expect(writing).rejects.toHaveProperty('reason', 'full');
});

test('another window that never makes way for new tables is a failure, not an endless wait', async () => {
  const frozen = indexedDB.open(name);
  await new Promise((resolve) => {
    frozen.addEventListener('success', resolve);
  });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const writing = put(new Database(name, { values: {} }), 'values', 'text', 'key');
  await vi.waitUntil(() => vi.getTimerCount() > 0);
  vi.runAllTimers();
  vi.useRealTimers();
  await expect(writing).rejects.toBeInstanceOf(StorageFailure);
  frozen.result.close();
});

test('where no database can be made, whoever needs it is told, and nobody else', async () => {
  await useSmallDisk(1);
  const writing = put(new Database(name, { calls: { numbered: 7 } }), 'calls', 'text');
  await expect(writing).rejects.toBeInstanceOf(StorageFailure);
});

test('a disk too full to open the database is a failure, not an endless wait for room', async () => {
  const open = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  onTestFinished(() => open.mockRestore());
  const database = new Database(name, { values: {} });
  // The copies that could be evicted are in this database, too.
  database.onFull(async () => !!(await get(database, 'values', 'copy')));
  await expect(get(database, 'values', 'key')).rejects.toHaveProperty('reason', 'full');
  await expect(put(database, 'values', 'kept', 'key')).rejects.toHaveProperty('reason', 'full');
});
