import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { modes, setMode } from '../../core/modes.ts';
import {
  getRefusedCalls,
  hasCalls,
  makeCall,
  countUnsentCalls,
  sendAgain,
} from '../../core/queue/queue.ts';
import { getMyWorkOrders } from '../../core/requests/builders.ts';
import { setOnline } from '../../core/requests/online.ts';
import { getPMO, updatePMO } from '../../core/session/session.ts';
import { beginStay, endStay } from '../../core/session/stay.ts';
import { commit } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { turn } from '../../kit/turns.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { countDownloads, refreshCounters } from '../counters.ts';
import { registerData, registerDataModule, type Loader } from '../modules.ts';
import { checkForServerUpdates, type Checked } from './check.ts';
import { openNetwork, synchronize } from './mode.ts';
import { getServerUpdates, poll } from './poll.ts';
import { upToDate } from './stamps.ts';
import { changeReq } from '../../testing/change.ts';

let online: boolean;
let loaded: string[];
let load: Loader;
let answer: (asked: Asked, url: string) => unknown;
let said: readonly string[];

registerDataModule({
  name: 'workorders',
  allowed: () => true,
  loaders: {
    loadWorkOrders: (run) => {
      loaded.push('work orders');
      return load(run);
    },
  },
  refresh: { text: 'Work Orders', loaders: ['loadWorkOrders'] },
  lists: { workorders: async () => ['7', '8'] },
});
registerDataModule({
  name: 'pms',
  allowed: () => true,
  loaders: { loadPMs: async () => loaded.push('PM tasks') },
  refresh: { text: 'PM Tasks', loaders: ['loadPMs'] },
  records: { key: (id) => `pm_7_${id}` },
});
registerData({ loaders: {}, lists: { buildings: async () => ['11', '12'] } });

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => {
    vi.useRealTimers();
    setMode('chkSyncModeValue', '');
  });
  online = true;
  loaded = [];
  load = async () => {};
  answer = () => ({});
  ({ said } = await startClient({
    session: { manualSyncEnabled: true, showWO: true, showPM: true },
    server: (asked, url) => (online ? answer(asked, url) : undefined),
  }));
  synchronize();
});

const changeOnServer = (counts: Record<string, number>) =>
  commit([countDownloads(getPMO().id, counts)]);
const changeHere = () => makeCall(changeReq());
const press = async (id: string) => {
  const button = () => document.getElementById(id);
  await vi.waitFor(() => expect(button()?.checkVisibility()).toBe(true));
  button()!.click();
};
const indicator = { upAndDown: true };
const untilEnded: Loader = ({ signal }) =>
  new Promise((_, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason as Error)),
  );

test.each<[string, () => Promise<unknown>, () => Promise<Checked>, string[]]>([
  ['nothing changed', async () => {}, () => checkForServerUpdates('workorders'), []],
  ['only this device has changes', changeHere, () => checkForServerUpdates('workorders'), []],
  [
    'the user synchronizes automatically',
    async () => setMode('chkSyncModeValue', 'AUTO'),
    () => checkForServerUpdates('all', indicator),
    [],
  ],
  [
    'the indicator of a list is tapped',
    async () => {},
    () => checkForServerUpdates('pms', { ...indicator, forceSyncModule: true }),
    ['PM tasks'],
  ],
  [
    'the indicator of a list is tapped, with changes of other records',
    changeHere,
    () => checkForServerUpdates('pms', { ...indicator, forceSyncModule: true }),
    ['work orders', 'PM tasks'],
  ],
  [
    'the menu’s indicator is tapped, with changes',
    () => changeOnServer({ pms: 2 }),
    () => checkForServerUpdates('all', indicator),
    ['PM tasks'],
  ],
  [
    'the menu’s indicator is tapped, with a work order that came of a task',
    () => makeCall(changeReq({}, { recordKey: 'wo_7_VANTRO1', referencedBy: ['pm_7_12'] })),
    () => checkForServerUpdates('all', indicator),
    ['work orders', 'PM tasks'],
  ],
  [
    'the menu’s indicator is tapped, without any',
    async () => {},
    () => checkForServerUpdates('all', indicator),
    ['work orders', 'PM tasks'],
  ],
])('what is loaded when %s', async (_, before, check, expected) => {
  await before();
  expect(await check()).toBe(expected.length > 0 ? 'refreshed' : 'unchanged');
  expect(loaded).toEqual(expected);
});

test('who opens what has changed is asked first, and nothing is sent before they agree', async () => {
  await changeHere();
  await changeOnServer({ workorders: 3 });
  const declined = checkForServerUpdates('workorders');
  await press('btnPendingTransactionCancel');
  expect(await declined).toBe('declined');
  expect(loaded).toEqual([]);
  expect(await countUnsentCalls()).toMatchObject({ workorders: 1 });

  const agreed = checkForServerUpdates('workorders');
  await press('btnPendingTransactionRefresh');
  expect(await agreed).toBe('refreshed');
  expect(loaded).toEqual(['work orders']);
  expect(await countUnsentCalls()).toMatchObject({ workorders: 0 });
  expect(modes.stopSync).toBe(true);
});

test('what has not changed opens without a word to the server, and so does all without a network', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  const asked = vi.fn(answer);
  answer = asked;
  expect(await checkForServerUpdates('workorders')).toBe('unchanged');

  await changeOnServer({ workorders: 1 });
  setOnline(false);
  vi.setSystemTime(Date.now() + 60_000);
  expect(await checkForServerUpdates('workorders')).toBe('offline');
  expect(asked).not.toHaveBeenCalled();
});

test('who opens what has changed is asked without a word to the server, and the refresh says if it is gone', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  await changeOnServer({ workorders: 1 });
  const asked = vi.fn(() => undefined);
  answer = asked;
  const opening = checkForServerUpdates('workorders');
  await vi.waitFor(() => expect(document.querySelector('dialog:modal')).not.toBeNull());
  expect(asked).not.toHaveBeenCalled();
  await press('btnPendingTransactionRefresh');
  expect(await opening).toBe('failed');
  expect(said).toEqual(['You are in offline mode. Please go online to refresh your data.']);
});

test('a photo goes out by itself, and holds no refresh up when it can’t', async () => {
  const address = await device.files.write(new File(['...'], 'a.jpg'));
  const photo = changeReq({}, { module_name: 'workorders', enclosed: { photo: address } });
  await makeCall(photo);
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  await vi.waitFor(async () => expect(await countUnsentCalls()).toMatchObject({ workorders: 0 }));

  answer = ({ utoken }) => (utoken ? 500 : {});
  await makeCall(photo);
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  expect(await countUnsentCalls()).toMatchObject({ workorders: 1 });
});

test('a photo that takes long keeps nobody from their data, and goes on behind the screen', async () => {
  const address = await device.files.write(new File(['...'], 'a.jpg'));
  const arrived = Promise.withResolvers<object>();
  answer = ({ utoken }) => (utoken ? arrived.promise : {});
  await makeCall(changeReq({}, { enclosed: { photo: address } }));
  for (const _ of ['now', 'once more']) {
    expect(await checkForServerUpdates('workorders', indicator)).toBe('refreshed');
    expect(modes.stopSync).toBe(true);
  }
  expect(loaded).toEqual(['work orders', 'work orders']);
  // Made since, it waits for the next refresh.
  await makeCall(changeReq({}, { module_name: 'pms' }));
  expect(await hasCalls()).toBe(true);
  arrived.resolve({});
  await vi.waitFor(async () =>
    expect(await countUnsentCalls()).toMatchObject({ workorders: 0, pms: 1 }),
  );
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  expect(await countUnsentCalls()).toMatchObject({ pms: 0 });
});

test('lists are read once more after a photo that has arrived later than they', async () => {
  const address = await device.files.write(new File(['...'], 'a.jpg'));
  const arrived = Promise.withResolvers<object>();
  answer = ({ utoken }) => (utoken ? arrived.promise : {});
  await makeCall(changeReq({}, { enclosed: { photo: address } }));
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  expect(loaded).toEqual(['work orders']);
  // Made since, it waits for the next refresh.
  await makeCall(changeReq({}, { module_name: 'pms' }));
  arrived.resolve({});
  await vi.waitFor(() => expect(loaded).toEqual(['work orders', 'work orders']));
});

test('a photo whose upload fails behind the screen is tried again without another refresh', async () => {
  const address = await device.files.write(new File(['...'], 'a.jpg'));
  await makeCall(changeReq({}, { enclosed: { photo: address } }));
  answer = ({ utoken }) => (utoken ? undefined : {});
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  await makeCall(changeReq({}, { module_name: 'pms' }));
  answer = () => ({});
  await vi.waitFor(async () => {
    expect(await hasCalls(true)).toBe(true);
    expect(await countUnsentCalls()).toMatchObject({ workorders: 0, pms: 1 });
  });
});

test('a list that the server can’t give is named, keeps no other from coming, and is fetched again by itself', async () => {
  load = (run) => run.read(getMyWorkOrders(true), 'Work Orders.', () => undefined);
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  expect(said).toEqual([
    expect.stringMatching(/^Problem accessing Work Orders\.\n.*comes by itself/),
  ]);
  await vi.waitFor(() => expect(loaded).toEqual(['work orders', 'PM tasks', 'work orders']));
  expect(document.querySelector('dialog:modal')).toBeNull();
});

test('a refresh in which the server gives nothing any more ends at once', async () => {
  load = (run) => {
    answer = () => 500;
    return run.read(getMyWorkOrders(true), 'Work Orders.', () => undefined);
  };
  expect(await checkForServerUpdates('all', indicator)).toBe('failed');
  expect(loaded).toEqual(['work orders']);
  expect(said).toEqual(['Cannot access Work Orders.']);
});

test('without a network the indicator says so, and a record simply opens', async () => {
  await changeOnServer({ workorders: 1 });
  online = false;
  setOnline(false);
  expect(await checkForServerUpdates('workorders')).toBe('offline');
  expect(said).toEqual([]);
  expect(await checkForServerUpdates('workorders', indicator)).toBe('failed');
  expect(said).toEqual(['You are in offline mode. Please go online to refresh your data.']);
  online = true;
  expect(await checkForServerUpdates('workorders', indicator)).toBe('refreshed');
});

test('what waits behind a change that the server refuses is sent before the lists are read', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  await changeHere();
  await makeCall(changeReq({ comment: 'good' }));
  let whenLoaded: unknown;
  load = async () => void (whenLoaded = await countUnsentCalls());
  const no = { success: false, message: ['It is locked.'] };
  answer = ({ utoken, comment }) => (utoken && !comment ? no : {});
  expect(await checkForServerUpdates('workorders', indicator)).toBe('refreshed');
  expect(whenLoaded).toMatchObject({ workorders: 0 });
  expect(await getRefusedCalls()).toHaveLength(1);
  expect(said).toEqual([]);
});

test('a refused change that is sent again while a photo goes out waits for the next refresh', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  await changeHere();
  const address = await device.files.write(new File(['...'], 'a.jpg'));
  await makeCall(changeReq({ comment: 'photo' }, { enclosed: { photo: address } }));
  const arrived = Promise.withResolvers<object>();
  const no = { success: false, message: ['It is locked.'] };
  answer = ({ utoken, comment }) => (comment ? arrived.promise : utoken ? no : {});
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  const [refused] = await getRefusedCalls();
  answer = () => ({});
  await sendAgain(refused!.reqId);
  arrived.resolve({});
  await vi.waitFor(async () => expect(await countUnsentCalls()).toMatchObject({ workorders: 1 }));
  expect(await checkForServerUpdates('all', indicator)).toBe('refreshed');
  expect(await countUnsentCalls()).toMatchObject({ workorders: 0 });
});

test('who refreshes while the server takes no changes hears of it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  await changeHere();
  answer = ({ utoken }) => (utoken ? 500 : {});
  expect(await checkForServerUpdates('workorders', indicator)).toBe('refreshed');
  expect(loaded).toEqual(['work orders']);
  expect(said).toEqual([expect.stringContaining('has not taken all of your changes')]);
  expect(await countUnsentCalls()).toMatchObject({ workorders: 1 });
});

test('the network stays open until the last of those who need it is done, or the user has left', async () => {
  const [first, second, left] = [1, 2, 3].map(() => Promise.withResolvers<void>());
  const opened = [first!, second!].map(({ promise }) => openNetwork(() => promise));
  first!.resolve();
  await opened[0];
  expect(modes.stopSync).toBe(false);
  second!.resolve();
  await opened[1];
  expect(modes.stopSync).toBe(true);

  void openNetwork(() => left!.promise);
  endStay();
  expect(modes.stopSync).toBe(true);
});

test('what a user has kept back isn’t sent behind them', async () => {
  await changeHere();
  endStay();
  expect(await hasCalls()).toBe(true);
});

test('a refresh shows from the tap on, and can be left while it looks for the server, loads, or sends', async () => {
  setOnline(false);
  const reply = Promise.withResolvers<object>();
  answer = () => reply.promise;
  const looking = checkForServerUpdates('all', indicator);
  await press('btnPendingTransactionRefreshCancel');
  expect(await looking).toBe('cancelled');
  reply.resolve({});

  answer = () => ({});
  // Between two tries, a load looks for the server and hears of nothing else.
  load = () => new Promise(() => {});
  const loading = checkForServerUpdates('all', indicator);
  await vi.waitFor(() => expect(loaded).toEqual(['work orders']));
  await press('btnPendingTransactionRefreshCancel');
  expect(await loading).toBe('cancelled');

  await changeHere();
  answer = () => new Promise(() => {});
  const sending = checkForServerUpdates('all', indicator);
  await press('btnPendingTransactionRefreshCancel');
  expect(await sending).toBe('cancelled');
  expect(modes.stopSync).toBe(true);
});

test('nothing is opened over what the user has turned to during a refresh', async () => {
  await changeOnServer({ workorders: 1 });
  load = async () => turn();
  const checked = checkForServerUpdates('workorders');
  await press('btnPendingTransactionRefresh');
  await expect(checked).rejects.toThrow('abort');
  expect(document.querySelector('dialog:modal')).toBeNull();
});

test('nothing is opened for a user who is logged out meanwhile', async () => {
  await changeOnServer({ workorders: 1 });
  const asking = checkForServerUpdates('workorders');
  await vi.waitFor(() => expect(document.querySelector('dialog:modal')).not.toBeNull());
  endStay();
  await expect(asking).rejects.toThrow('abort');
  expect(document.querySelector('dialog:modal')).toBeNull();

  beginStay();
  synchronize();
  load = untilEnded;
  const refreshing = checkForServerUpdates('workorders', indicator);
  await vi.waitFor(() => expect(loaded).toEqual(['work orders']));
  endStay();
  await expect(refreshing).rejects.toThrow('abort');
  expect(said).toEqual([]);
});

const others = Object.fromEntries(
  ['PMTask', 'Incidents', 'Inspections', 'TimeCards', 'Impairment'].map((name) => [
    name,
    { list: [] },
  ]),
);

test('the server’s counts are kept, but not over a list that was stored meanwhile', async () => {
  let asked = '';
  answer = async (_, url) => {
    asked = url;
    await commit(upToDate('workorders_unassigned', '1800'));
    return {
      data: { ...others, WorkOrders: { list: [{}, {}] }, UnassignedWorkOrders: { list: [{}] } },
    };
  };
  await commit(upToDate('workorders', '1700'));
  // This time it came without.
  await commit(upToDate('workorders', ''));
  await getServerUpdates();
  expect(asked).toContain('&subTT=GetUpdates&siteIds=11,12&wo_ts=1700&unwo_ts=0&insp_ts=0');
  expect(asked).toContain('&tc_ts=0&impair_ts=0');
  const { downloads } = await refreshCounters();
  expect(downloads).toMatchObject({ workorders: 2, workorders_unassigned: 0, pms: 0 });
});

test('a list that the server says nothing of keeps its count', async () => {
  await changeOnServer({ pms: 4, incidents: 1 });
  const { PMTask: _, ...rest } = others;
  answer = () => ({ data: { ...rest, WorkOrders: { list: { id: 7 } } } });
  await getServerUpdates();
  const { downloads } = await refreshCounters();
  expect(downloads).toMatchObject({ workorders: 1, pms: 4, incidents: 0 });
});

test('a new interval holds from the next login on', async () => {
  const asked = vi.fn(() => ({}));
  answer = asked;
  await updatePMO({ pollingInterval: 1 });
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
});

test('a vendor hears of changes, too: the server says nothing of unassigned work orders', async () => {
  await updatePMO({ vendorEmployee: true });
  answer = () => ({ data: { ...others, WorkOrders: { list: [{}] } } });
  await getServerUpdates();
  expect((await refreshCounters()).downloads).toMatchObject({ workorders: 1 });
});

test('the server is asked again after every interval, also when the device has failed', async () => {
  const failed = vi.spyOn(console, 'error').mockReturnValue();
  const over = new AbortController();
  const readIds = vi
    .fn(async () => ['7'])
    .mockRejectedValueOnce(new Error('The disk is gone'))
    .mockResolvedValueOnce(['7'])
    .mockImplementationOnce(async () => {
      over.abort();
      return [];
    });
  registerData({ loaders: {}, lists: { incidents: readIds } });
  await poll(over.signal);
  expect(readIds).toHaveBeenCalledTimes(3);
  expect(failed).toHaveBeenCalledOnce();
});
