import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setMode } from '../../core/modes.ts';
import { delTransact, getCalls, hasCalls, makeCall } from '../../core/queue/queue.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { getMyWorkOrders } from '../../core/requests/builders.ts';
import { getIsOnline, setOnline } from '../../core/requests/online.ts';
import { delKV, setKV } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { keepFresh, renewList, renewRecord, type RenewOptions } from './fresh.ts';
import { raceAbort } from '../../core/race-abort.ts';
import type { Run } from './run.ts';

let online: boolean;
let takesWrites: boolean;
let status: number;
let reads: number;
let writes: number;
let list: string;

beforeEach(async () => {
  [online, takesWrites, status, list] = [true, true, 200, crypto.randomUUID()];
  [reads, writes] = [0, 0];
  await startClient({
    session: { intervalAutoSync: 5 },
    server({ utoken, sr }) {
      if (!online) return undefined;
      if (utoken) writes += 1;
      if (utoken) return takesWrites ? {} : 500;
      if (!sr) reads += 1;
      return status === 200 ? { data: [] } : status;
    },
  });
  await setKV(list, '{"data":[]}');
});

const read = (run: Run) => run.read(getMyWorkOrders(true), 'Work Orders.', ({ data }) => data);
const open = (when?: RenewOptions) => renewList(list, read, when);
const change = () => makeCall(changeReq());
const keepBack = async () => {
  takesWrites = false;
  await change();
};
const onDemand = () => {
  setMode('chkSyncModeValue', 'ON-DEMAND');
  setMode('stopSync', true);
  onTestFinished(() => {
    setMode('chkSyncModeValue', '');
    setMode('stopSync', false);
  });
};
const isLater = (minutes: number) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
};

test.each<[string, () => unknown, number]>([
  ['for the first time', () => {}, 1],
  ['again soon after it was read', open, 1],
  ['once the polling interval is over', () => open().then(() => isLater(6)), 2],
  ['after it could not be read', () => ((online = false), open().then(() => (online = true))), 1],
  [
    'after an answer that said too little',
    () =>
      renewList(list, async (run) => {
        await read(run);
        run.doubt();
      }),
    2,
  ],
  ['after the network was gone', () => open().then(() => (setOnline(false), setOnline(true))), 2],
  [
    'after a change was given up',
    async () => {
      await open();
      takesWrites = false;
      await change();
      await hasCalls();
      const [given] = await getCalls();
      await delTransact(given!.reqId);
    },
    2,
  ],
  [
    'after the server has made a task of a change',
    async () => {
      await open();
      await makeCall(changeReq({}, { touches: addition('task') }));
      await hasCalls();
    },
    2,
  ],
  ['while a change waits to be sent', keepBack, 0],
  ['before the user asks for a refresh', onDemand, 0],
])('A list that is opened %s', async (_, before, times) => {
  await before();
  await open();
  expect(reads).toBe(times);
});

test.each<[string, RenewOptions, readonly [recent: number, waiting: number, onDemand: number]]>([
  ['the device lacks', { isStored: false }, [1, 1, 1]],
  ['hardly ever changes here', { always: true }, [0, 1, 1]],
  ['the user has asked for', { isAskedFor: true }, [1, 0, 1]],
])('A list that %s is read sooner', async (_, when, [recent, waiting, onDemandReads]) => {
  await open();
  reads = 0;
  await open(when);
  expect(reads).toBe(recent);

  isLater(6);
  reads = 0;
  onDemand();
  await open(when);
  expect(reads).toBe(onDemandReads);

  isLater(6);
  reads = 0;
  await keepBack();
  if (waiting) await open(when);
  else await expect(open(when)).rejects.toMatchObject({ reason: 'pending' });
  expect(reads).toBe(waiting);
});

test('A change that the server rejects isn’t sent again for each list that is opened, but when it is due', async () => {
  await keepBack();
  for (const _ of [1, 2, 3]) await Promise.all([open(), open(), open()]);
  expect([writes, reads]).toEqual([1, 0]);
  isLater(1);
  takesWrites = true;
  await open();
  expect([writes, reads]).toEqual([2, 1]);
});

test('What was never stored is known to be missing', async () => {
  await delKV(list);
  await open();
  await open();
  expect(reads).toBe(2);
});

test('Two screens that want the same list read it once', async () => {
  await Promise.all([open(), open()]);
  expect(reads).toBe(1);
});

test('A list says that the server doesn’t give it, and nothing of a missing network', async () => {
  online = false;
  await expect(open()).resolves.toBeUndefined();
  online = true;
  status = 500;
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  await expect(open()).rejects.toMatchObject({ reason: 'refused', subject: 'Work Orders.' });
});

test('While changes wait only a record is read that the device lacks', async () => {
  takesWrites = false;
  await change();
  await expect(renewRecord(read, { isStored: true })).rejects.toMatchObject({ reason: 'pending' });
  expect(reads).toBe(0);
  expect(await renewRecord(read, { isStored: false })).toMatchObject({ value: [] });
});

test('What is on screen is renewed when changes have arrived and when the network is back', async () => {
  const visit = new AbortController();
  onTestFinished(() => visit.abort());
  online = false;
  await getIsOnline(true);
  const renew = vi.fn(open);
  await keepFresh(renew, visit.signal);
  expect(reads).toBe(0);

  online = true;
  await getIsOnline(true);
  await vi.waitFor(() => expect(reads).toBe(1));
  renew.mockClear();
  await change();
  await hasCalls();
  await vi.waitFor(() => expect(renew).toHaveBeenCalled());
});

test('What is on screen is renewed when the user comes back to it, however often, once in a minute', async () => {
  const visit = new AbortController();
  onTestFinished(() => visit.abort());
  const renew = vi.fn(async () => {});
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));
  await keepFresh(renew, visit.signal);
  comeBack();
  expect(renew).toHaveBeenCalledTimes(1);
  isLater(3 * 24 * 60);
  comeBack();
  comeBack();
  expect(renew).toHaveBeenCalledTimes(2);
  // The phone's clock was wrong, and is set right.
  isLater(-24 * 60);
  comeBack();
  expect(renew).toHaveBeenCalledTimes(3);
});

test('What was being read when the phone fell asleep keeps nobody from a new list', async () => {
  const asleep = Promise.withResolvers<void>();
  void renewList(list, async (run) => {
    asleep.resolve();
    await raceAbort(new Promise(() => {}), run.signal);
  });
  await asleep.promise;
  isLater(3 * 24 * 60);
  document.dispatchEvent(new Event('visibilitychange'));
  await open();
  expect(reads).toBe(1);
});

test('In ON-DEMAND mode a refresh brings the lists, and a screen asks only for what it has looked up', async () => {
  const visit = new AbortController();
  onTestFinished(() => {
    visit.abort();
    setMode('chkSyncModeValue', '');
  });
  setMode('chkSyncModeValue', 'ON-DEMAND');
  const renewOwn = vi.fn(open);
  await keepFresh(renewOwn, visit.signal);
  await change();
  await hasCalls();
  await vi.waitFor(() => expect(renewOwn).toHaveBeenCalledTimes(2));
  expect(reads).toBe(0);

  await keepFresh(() => open({ isAskedFor: true }), visit.signal);
  expect(reads).toBe(1);
  await change();
  await hasCalls();
  await vi.waitFor(() => expect(reads).toBe(2));

  const address = await device.files.write(new File(['...'], 'a.jpg'));
  await makeCall(changeReq({}, { enclosed: { photo: address } }));
  expect(await hasCalls(true)).toBe(false);
  expect(renewOwn).toHaveBeenCalledTimes(3);
});

test('a list that was being read when the network came back is read once more', async () => {
  const gate = Promise.withResolvers<void>();
  const slow = renewList(list, async (run) => {
    await read(run);
    await gate.promise;
  });
  await vi.waitFor(() => expect(reads).toBe(1));
  setOnline(false);
  setOnline(true);
  const again = open();
  gate.resolve();
  await Promise.all([slow, again]);
  expect(reads).toBe(2);
});
