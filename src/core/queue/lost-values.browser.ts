import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { device } from '../../device/bridge.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { getChangeCodes } from '../store/change-codes.ts';
import { transact } from '../store/database.ts';
import { commit, getKVs } from '../store/store.ts';
import { Stored } from '../store/stored.ts';
import { replaceLost } from './lost-values.ts';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  getUnseenRefusals,
  hasCalls,
  isRefusedRecord,
  makeCall,
  markRefusalsSeen,
  onQueue,
  refuseLostCalls,
  type QueueEvent,
} from './queue.ts';
import { openQueue } from './user-switch.ts';
import type { QueuedWrite } from './write.ts';

const INSPECTION = 'insp_7_VANTRO1';
const created = changeReq(
  { subTT: 'NewIns', comment: 'created' },
  { recordKey: INSPECTION, creates: 'VANTRO1', displayName: 'Walk' },
);
const onIt = changeReq({
  comment: 'on it',
  extMappingJSON: JSON.stringify([{ name: 'sr', externalMapping: 'VANTRO1' }]),
});
const other = changeReq({ comment: 'other' });

let online: boolean;
let received: string[];

beforeEach(async () => {
  online = false;
  received = [];
  await startClient({
    server({ comment }) {
      if (online && comment) received.push(comment);
      return online ? {} : undefined;
    },
  });
});

/** Answers the id of the first one. */
async function queue(...calls: readonly QueuedWrite[]): Promise<string> {
  await makeCall(calls);
  return (await getCalls())[0]!.reqId;
}

const lose = (table: 'calls' | 'refused', reqId: string) =>
  replaceLost([{ table, key: Number(reqId) }]);

async function send(): Promise<void> {
  online = true;
  expect(await hasCalls()).toBe(false);
}

test('a lost call is told in its place, what depends on it is kept, and the rest goes out', async () => {
  const reqId = await queue(created, onIt, other);
  await lose('calls', reqId);
  expect(await getCalls()).toMatchObject([
    { reqId, subject: 'inspection “Walk”', creates: 'VANTRO1', write: undefined },
    { write: { parameters: { comment: 'on it' } } },
    { write: { parameters: { comment: 'other' } } },
  ]);
  await send();
  expect(received).toEqual(['other']);
  expect(await getUnseenRefusals()).toMatchObject([
    { reqId, isLost: true, write: undefined },
    { dependsOnReqId: reqId, write: { parameters: { comment: 'on it' } } },
  ]);
  expect(await isRefusedRecord(INSPECTION)).toBe(true);

  const heard: QueueEvent[] = [];
  onQueue((news) => heard.push(news));
  await delTransact(reqId);
  // Whoever shows the record lets it go.
  expect(heard[0]).toMatchObject({ type: 'deleted', recordKey: INSPECTION, creates: 'VANTRO1' });
});

test('a lost call whose backup is lost, too, is told all the same', async () => {
  const reqId = await queue(created, other);
  await transact(['backups'], 'readwrite', (transaction) =>
    transaction.objectStore('backups').clear(),
  );
  await lose('calls', reqId);
  await send();
  expect(received).toEqual(['other']);
  expect(await getUnseenRefusals()).toMatchObject([{ reqId, isLost: true }]);
});

test('without a network, too, the user hears of a lost call, and of a photo that is gone', async () => {
  const photo = changeReq({ fsbmt: 'AddDocument' }, { enclosed: { photo: 'qordata/gone.jpg' } });
  const reqId = await queue(created, onIt, photo, other);
  await lose('calls', reqId);
  await refuseLostCalls();
  expect(await getUnseenRefusals()).toMatchObject([
    { reqId, isLost: true },
    { dependsOnReqId: reqId },
    { fsbmt: 'AddDocument', isLost: true },
  ]);
  expect(await getCalls()).toMatchObject([{ write: { parameters: { comment: 'other' } } }]);
});

test('a refused call that is lost is told again, and its record stays the user’s own', async () => {
  const reqId = await queue(created);
  await lose('calls', reqId);
  await send();
  await markRefusalsSeen(await getRefusedCalls());
  await lose('refused', reqId);
  expect(await getUnseenRefusals()).toMatchObject([{ reqId, subject: 'inspection “Walk”' }]);
  expect(await isRefusedRecord(INSPECTION)).toBe(true);
});

test('a lost call that was deleted meanwhile doesn’t come back, and its backup goes with the next log-in', async () => {
  const reqId = await queue(other);
  await delTransact(reqId);
  await lose('calls', reqId);
  expect(await getCalls()).toEqual([]);
  await openQueue({ login: 'ann@example.com', logIn: async () => true });
  const left = await transact(['backups'], 'readonly', (transaction) =>
    transaction.objectStore('backups').count(),
  );
  expect(left).toBe(0);
});

test('a lost value counts as absent, and the server is asked for all records anew', async () => {
  await commit([
    ['list', '["a"]', '1'],
    ['record', 'text', '2'],
  ]);
  const list = new Stored('list', (json) => json, 'empty' as unknown);
  expect(await list.read()).toEqual(['a']);
  await replaceLost([{ table: 'values', key: 'list' }]);
  expect(await list.read()).toBe('empty');
  expect(await getKVs(['record'])).toEqual(['text']);
  expect(await getChangeCodes(['list', 'record'])).toEqual([undefined, undefined]);
});

test('a value whose damaged file reads as nothing counts as absent, too', async () => {
  device.storage.onLost(['values'], replaceLost);
  await commit([['list', '["a"]', '1']]);
  await transact(['values'], 'readwrite', (transaction) =>
    transaction.objectStore('values').put(null as unknown as string, 'list'),
  );
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  expect(await getKVs(['list'])).toEqual([undefined]);
  expect(await getChangeCodes(['list'])).toEqual([undefined]);
});
