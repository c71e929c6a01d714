import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls, makeCall } from '../core/queue/queue.ts';
import type { RequestFailure } from '../core/requests/failure.ts';
import { getPMO, setPMO } from '../core/session/session.ts';
import { transact } from '../core/store/database.ts';
import { onChanged } from '../core/store/store.ts';
import { refreshCounters } from '../sync/counters.ts';
import { startRun, type RunKind } from '../sync/engine/run.ts';
import { stamps } from '../sync/on-demand/stamps.ts';
import { isProbe, startClient, type Asked } from '../testing/client.ts';
import { loadWorkOrders, loadWorkOrders2, updateSingleWO } from './loaders.ts';
import { myWorkOrders, unassignedWorkOrders, workOrders } from './repository.ts';
import { changeReq } from '../testing/change.ts';

interface Order {
  code: number;
  details: string;
  /** The party whom it is assigned to. */
  assignToSelected: number;
  externalMapping?: string;
}

const [ME, NOBODY, ANN] = [70, 0, 71];
/** The client's probe for a network. */
const PROBE = 1;
const IDS = Array.from({ length: 40 }, (_, index) => 101 + index);

let orders: Map<number, Order>;
/** The records that were read, in their order. */
let reads: number[];
let isLost: (id: number) => boolean;
/** Whether the server accepts writes. */
let isOpen: boolean;
let during: () => Promise<unknown>;
/** An odd reply that the server sends instead of a list. */
let odd: unknown;

beforeEach(async () => {
  orders = new Map();
  for (const id of IDS) orders.set(id, { code: 1, details: 'Leak', assignToSelected: ME });
  reads = [];
  isLost = () => false;
  isOpen = true;
  during = async () => {};
  odd = undefined;
  await startClient({ session: { showWO: true, partyId: ME }, server: answer });
});

async function answer(asked: Asked): Promise<unknown> {
  const { utoken, ids_only: isList, qt, sr } = asked;
  if (utoken) return isOpen ? {} : undefined;
  const record = (id: number) => ({ serviceRequestId: id, fcode: orders.get(id)!.code });
  if (isList) {
    if (odd) return odd;
    const party = qt === 'qtua' ? NOBODY : ME;
    const ids = [...orders.keys()].filter((id) => orders.get(id)!.assignToSelected === party);
    const rows = ids.map(record);
    return { data: rows, hashcode: JSON.stringify(rows), timestamp: 1700 };
  }
  const id = isProbe(asked) ? PROBE : Number(sr);
  await during();
  if (isLost(id)) return undefined;
  const order = orders.get(id);
  if (order) reads.push(id);
  return { data: order?.details ? [{ ...record(id), ...order, unknown: 'kept' }] : [] };
}

const load = (kind: RunKind = 'background') => startRun(kind, loadWorkOrders);

test('a first load reads every work order once and says when the list was true', async () => {
  expect(await load()).toBe('stored');
  expect(reads.toSorted((a, b) => a - b)).toEqual(IDS);
  expect(await myWorkOrders.read()).toHaveLength(40);
  expect(await workOrders.read('140')).toMatchObject({ details: 'Leak', unknown: 'kept' });
  expect(await stamps.read()).toEqual({ workorders: '1700' });
});

test('an unchanged list costs one request and writes nothing', async () => {
  await load();
  reads = [];
  const written: string[] = [];
  const over = new AbortController();
  onChanged((keys) => written.push(...keys), over.signal);
  expect(await load()).toBe('unchanged');
  over.abort();
  expect([reads, written]).toEqual([[], []]);
});

test('of a changed list only the changed work order is read; a full resync reads all', async () => {
  await load();
  reads = [];
  Object.assign(orders.get(105)!, { code: 2, details: 'Flood' });
  expect(await load()).toBe('stored');
  expect(reads).toEqual([105]);
  expect(await workOrders.read('105')).toMatchObject({ details: 'Flood' });
  reads = [];
  await load('resync');
  expect(reads).toHaveLength(40);
});

test.each([
  ['an empty list without a code', { success: true, data: [] }, 'unchanged'],
  ['a list of blanks', { hashcode: 'b', data: [{}, null] }, 'unreadable'],
  ['no list', { hashcode: 'b' }, 'unchanged'],
  ['a page', '<html>Back soon</html>', 'unreadable'],
])('%s takes no work order from the device', async (_, reply, outcome) => {
  await load();
  odd = reply;
  const reading = load('poll').catch(({ reason }: RequestFailure) => reason);
  expect(await reading).toBe(outcome);
  expect(await myWorkOrders.read()).toHaveLength(40);
  expect(await workOrders.read('101')).toBeDefined();
});

test('a new version of the client reads anew what the last has stored', async () => {
  await load();
  reads = [];
  await transact(['codes'], 'readwrite', async (transaction) => {
    const codes = transaction.objectStore('codes');
    for (const key of await codes.getAllKeys()) await codes.put('1.0 1', key);
  });
  expect(await load('upgrade')).toBe('stored');
  expect(reads).toHaveLength(40);
});

test('a load that was cut off goes on where it stopped', async () => {
  isLost = (id) => id === PROBE || id >= 130;
  await expect(load('ondemand')).rejects.toMatchObject({ subject: 'Work Orders.' });
  expect(await myWorkOrders.read()).toBeUndefined();
  expect(reads.length).toBeGreaterThanOrEqual(29);
  isLost = () => false;
  await load('ondemand');
  expect(reads.toSorted((a, b) => a - b)).toEqual(IDS);
});

test('a work order goes from the device when neither list names it any more', async () => {
  orders.set(141, { code: 1, details: 'Noise', assignToSelected: NOBODY });
  await startRun('background', async (run) => {
    await loadWorkOrders(run);
    await loadWorkOrders2(run);
  });
  orders.get(101)!.assignToSelected = ANN;
  orders.get(141)!.assignToSelected = ME;
  orders.get(102)!.assignToSelected = NOBODY;
  await startRun('background', loadWorkOrders2);
  await load();
  const stored = await Promise.all(['101', '102', '141'].map((id) => workOrders.read(id)));
  expect(stored.map(Boolean)).toEqual([false, true, true]);
});

test('a listed work order that is gone keeps its row, and is asked for when it is opened', async () => {
  orders.get(103)!.details = '';
  expect(await load()).toBe('stored');
  orders.get(109)!.code = 2;
  reads = [];
  await load();
  expect(reads).toEqual([103, 109]);
  expect(await myWorkOrders.read()).toHaveLength(40);
  expect(await workOrders.read('103')).toBeUndefined();
  orders.get(103)!.details = 'Back again';
  expect(await updateSingleWO('103')).toMatchObject({ details: 'Back again' });
  expect(await workOrders.read('103')).toMatchObject({ details: 'Back again' });
});

test('a work order is gone when the server still has others, not when it has none at all', async () => {
  await load();
  orders.get(103)!.details = '';
  expect(await updateSingleWO('103')).toBeUndefined();
  for (const order of orders.values()) order.details = '';
  await expect(updateSingleWO('103')).rejects.toMatchObject({ reason: 'unreadable' });
});

test('on a slow network a work order that somebody waits for may take half a minute', async () => {
  const patience = vi.spyOn(AbortSignal, 'timeout');
  onTestFinished(() => patience.mockRestore());
  await updateSingleWO('103');
  await updateSingleWO('103');
  expect(patience.mock.calls).toEqual([[30_000], [5000]]);
});

test('a change made while the list loads stays, and is read back once it was sent', async () => {
  await load();
  for (const order of orders.values()) order.code = 2;
  during = async () => {
    during = async () => {};
    isOpen = false;
    const held = await workOrders.change((await workOrders.read('108'))!, (order) => ({
      ...order,
      isHeld: true,
    }));
    await makeCall(changeReq({ sr: '108' }), held);
    isOpen = true;
  };
  expect(await load()).toBe('stored');
  expect(await workOrders.read('108')).toMatchObject({ isHeld: true });
  const row = (await myWorkOrders.read())?.find((one) => one.serviceRequestId === '108');
  expect(row).toMatchObject({ isHeld: true });

  expect(await hasCalls()).toBe(false);
  reads = [];
  expect(await load()).toBe('stored');
  expect(reads).toEqual([108]);
  expect(await workOrders.read('108')).toMatchObject({ isHeld: false });
});

test('another user who logs in ends the load, and finds nothing of it', async () => {
  during = async () => {
    during = async () => {};
    await setPMO({ userId: 8, endpoint: 'server.example' });
  };
  await expect(load()).rejects.toMatchObject({ name: 'AbortError' });
  expect(await workOrders.read('101')).toBeUndefined();
  expect(await myWorkOrders.read()).toBeUndefined();
});

test('a work order created here is found under its placeholder once the server has it', async () => {
  const placeholder = 'VANTROIDENTWOID1';
  orders.set(141, {
    code: 1,
    details: 'Noise',
    assignToSelected: ME,
    externalMapping: placeholder,
  });
  await load();
  expect(await workOrders.read(placeholder)).toMatchObject({ serviceRequestId: '141' });
});

test('a new work order isn’t counted as missing while its signature is on the way', async () => {
  const placeholder = 'VANTROIDENTWOID1';
  const key = workOrders.key(placeholder);
  const enclosed = { signature: 'iVBORw0KGgo=' };
  isOpen = false;
  await makeCall(changeReq({}, { recordKey: key, enclosed }), [[key, 'new']]);
  const created = { code: 1, details: 'Noise', assignToSelected: ME, externalMapping: placeholder };
  orders.set(141, created);
  await load('ondemand');
  expect((await refreshCounters()).downloads).toEqual({ workorders: 0 });
});

const listed = async (id: string) => {
  const lists = await Promise.all([myWorkOrders, unassignedWorkOrders].map((one) => one.ids()));
  return lists.map((ids) => ids.filter((one) => one === id).length);
};

test.each([
  ['taken by the user', NOBODY, ME, [1, 0]],
  ['given back', ME, NOBODY, [0, 1]],
  ['given to somebody else', ME, ANN, [0, 0]],
])('a work order that is %s changes its list at once, here or in the office', async (...row) => {
  const [, from, to, expected] = row;
  orders.get(105)!.assignToSelected = from;
  await startRun('background', async (run) => {
    await loadWorkOrders(run);
    await loadWorkOrders2(run);
  });
  const assign = await workOrders.change((await workOrders.read('105'))!, (order) => ({
    ...order,
    assignToSelected: String(to),
  }));
  isOpen = false;
  await makeCall(changeReq({ sr: '105' }), assign);
  expect(await listed('105')).toEqual(expected);
  // A list from before the change doesn't undo it.
  await load();
  expect(await listed('105')).toEqual(expected);

  Object.assign(orders.get(106)!, { code: 2, assignToSelected: to });
  isOpen = true;
  await hasCalls();
  await updateSingleWO('106');
  expect(await listed('106')).toEqual(to === ME ? [1, 0] : [0, to === NOBODY ? 1 : 0]);
});

test('what the server lists as the user’s stays there, whoever it is assigned to', async () => {
  await setPMO({ userId: getPMO().id, partyId: 72, endpoint: 'server.example' });
  await load();
  orders.get(105)!.code = 2;
  expect(await updateSingleWO('105')).toBeDefined();
  expect(await listed('105')).toEqual([1, 0]);
});
