import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TABLES, transact } from '../core/store/database.ts';
import { hasCalls, makeCall } from '../core/queue/queue.ts';
import { letIn } from '../core/queue/users.ts';
import { getPropsReq } from '../core/queue/write.ts';
import { setPMO } from '../core/session/session.ts';
import { beginStay } from '../core/session/stay.ts';
import { onChanged } from '../core/store/store.ts';
import { provide } from '../device/bridge.ts';
import { webServices } from '../device/web/services.ts';
import { startRun, type RunKind } from '../sync/engine/run.ts';
import { stamps } from '../sync/on-demand/stamps.ts';
import { loadWorkOrders, loadWorkOrders2, updateSingleWO } from './loaders.ts';
import { myWorkOrders, workOrders } from './repository.ts';

interface Order {
  code: number;
  details: string;
  list: 'mine' | 'unassigned' | 'none';
  externalMapping?: string;
}

/** What the client asks for to see whether there is a network. */
const PROBE = 1;
const IDS = Array.from({ length: 40 }, (_, index) => 101 + index);

let orders: Map<number, Order>;
/** The records that were read, in their order. */
let reads: number[];
let broken: (id: number) => boolean;
/** Whether the server takes writes. */
let open: boolean;
let during: () => Promise<unknown>;

beforeEach(async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  orders = new Map();
  for (const id of IDS) orders.set(id, { code: 1, details: 'Leak', list: 'mine' });
  reads = [];
  broken = () => false;
  open = true;
  during = async () => {};
  vi.stubGlobal('fetch', serve);
  await logIn('7');
});

afterEach(() => {
  vi.unstubAllGlobals();
});

async function logIn(userId: string): Promise<void> {
  await setPMO({ userId, endpoint: 'server.example', showWO: true });
  await letIn({ login: userId, logIn: async () => true });
  beginStay();
}

async function serve(url: string, { method }: RequestInit): Promise<Response> {
  if (method === 'POST' && !open) throw new TypeError('connection lost');
  const asked = new URL(url).searchParams;
  const reply = (data: object[], rest = {}) =>
    Object.defineProperty(
      Response.json({ success: true, listSize: data.length, data, ...rest }),
      'url',
      { value: url },
    );
  const record = (id: number) => ({ serviceRequestId: id, fcode: orders.get(id)!.code });
  if (asked.get('ids_only')) {
    const name = asked.get('qt') === 'qtua' ? 'unassigned' : 'mine';
    const ids = [...orders.keys()].filter((id) => orders.get(id)!.list === name);
    const rows = ids.map(record);
    return reply(rows, { hashcode: JSON.stringify(rows), timestamp: 1700 });
  }
  const id = Number(asked.get('sr'));
  await during();
  if (broken(id)) throw new TypeError('connection lost');
  const order = orders.get(id);
  if (order) reads.push(id);
  return reply(order && order.details ? [{ ...record(id), ...order, unknown: 'kept' }] : []);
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
  broken = (id) => id === PROBE || id >= 130;
  await expect(load('ondemand')).rejects.toMatchObject({ subject: 'Work Orders.' });
  expect(await myWorkOrders.read()).toBeUndefined();
  expect(reads.length).toBeGreaterThanOrEqual(29);
  broken = () => false;
  await load('ondemand');
  expect(reads.toSorted((a, b) => a - b)).toEqual(IDS);
});

test('a work order goes from the device when neither list names it any more', async () => {
  orders.set(141, { code: 1, details: 'Noise', list: 'unassigned' });
  await startRun('background', async (run) => {
    await loadWorkOrders(run);
    await loadWorkOrders2(run);
  });
  orders.get(101)!.list = 'none';
  orders.get(141)!.list = 'mine';
  orders.get(102)!.list = 'unassigned';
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

test('a change made while the list loads stays, and is read back once it was sent', async () => {
  await load();
  for (const order of orders.values()) order.code = 2;
  during = async () => {
    during = async () => {};
    open = false;
    const held = await workOrders.change('108', (order) => ({ ...order, isHeld: true }));
    await makeCall(getPropsReq({ sr: '108' }, { module_name: 'workorders' }), held);
    open = true;
  };
  expect(await load()).toBe('kept');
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
    await logIn('8');
  };
  await expect(load()).rejects.toMatchObject({ name: 'AbortError' });
  expect(await workOrders.read('101')).toBeUndefined();
  expect(await myWorkOrders.read()).toBeUndefined();
});

test('a work order created here is found under its placeholder once the server has it', async () => {
  const placeholder = 'VANTROIDENTWOID1';
  orders.set(141, { code: 1, details: 'Noise', list: 'mine', externalMapping: placeholder });
  await load();
  expect(await workOrders.read(placeholder)).toMatchObject({ serviceRequestId: '141' });
});
