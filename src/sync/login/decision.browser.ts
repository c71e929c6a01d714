import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { VERSION } from '../../core/constants.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { LoadFailure } from '../../core/reads/failure.ts';
import { getMyWorkOrders } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline, setOnline } from '../../core/requests/online.ts';
import { getPMO, updatePMO } from '../../core/session/session.ts';
import { beginStay, endStay } from '../../core/session/stay.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { currentPage, registerPages, resetTo } from '../../kit/pages.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import type { Run } from '../engine/run.ts';
import { registerData } from '../modules.ts';
import { registerSync } from '../register.ts';
import { neededLoad, smartLoadFromLogin } from './decision.ts';
import { loadInBackground, loadNewRights, versionKey } from './load-everything.ts';
import { ownFailures } from '../engine/failure-log.ts';

let online: boolean;
let refuses: boolean;
let buildings: readonly string[];
let kinds: string[];
let load: (run: Run) => Promise<unknown>;
let said: readonly string[];
/** The buttons that the user presses, in turn. */
let presses: number[];

registerSync();
registerPages({ pageLogin: async () => ({ markup: '<h1>Log In</h1>' }) });
registerData({
  loaders: {
    cacheLists: async (run) => {
      kinds.push(run.kind);
      await load(run);
    },
  },
  lists: { buildings: async () => buildings },
});

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  online = true;
  refuses = false;
  buildings = [];
  kinds = [];
  load = async () => {};
  presses = [];
  ({ said } = await startClient({
    press: () => presses.shift()!,
    server: ({ utoken }) => (!online ? undefined : utoken && refuses ? 500 : {}),
  }));
  await resetTo('pageLogin');
});

const enter = async () => {
  beginStay();
  return smartLoadFromLogin(await neededLoad());
};
const button = (name: string) =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll('button')].find(
      (one) => one.textContent.trim() === name && one.checkVisibility(),
    );
    return found ?? expect.fail(`No button ${name}`);
  });
const shown = (text: string) =>
  vi.waitFor(() => expect(document.getElementById('pageLoading')!.innerText).toContain(text));

test.each([
  ['nothing is here yet', [], 'first'],
  ['no load was ever finished', ['1'], 'resync'],
])('the user watches the load when %s', async (_, known, kind) => {
  buildings = known;
  const entered = enter();
  (await button('Continue')).click();
  expect(await entered).toBe(true);
  expect(kinds).toEqual([kind]);
  expect(await getKV(versionKey(getPMO().id))).toBe(VERSION);
});

test('who has completed a load is inside at once, and it renews itself', async () => {
  online = false;
  await setKV(versionKey(getPMO().id), VERSION);
  expect(await enter()).toBe(true);
  expect(currentPage()).toBe('pageLogin');
  await vi.waitFor(() => expect(kinds).toEqual(['background']));
});

test('without a network it renews itself as soon as there is one', async () => {
  buildings = ['1'];
  online = false;
  await setKV(versionKey(getPMO().id), VERSION);
  const loaded = vi.fn();
  load = async (run) => {
    await run.read(getMyWorkOrders(true), 'Work Orders.', (fields) => fields);
    loaded();
  };
  expect(await enter()).toBe(true);
  await vi.waitFor(() => expect(isOnline()).toBe(false));
  expect(loaded).not.toHaveBeenCalled();
  online = true;
  await vi.waitFor(() => expect(loaded).toHaveBeenCalledOnce());
});

test('a new version lets the user in without a network, and loads what it needs once there is one', async () => {
  buildings = ['1'];
  online = false;
  await setKV(versionKey(getPMO().id), '1.0');
  load = (run) => run.read(getMyWorkOrders(true), 'Work Orders.', (fields) => fields);
  expect(await enter()).toBe(true);
  await vi.waitFor(() => expect(kinds).toEqual(['upgrade']));
  expect(await getKV(versionKey(getPMO().id))).toBe('1.0');
  online = true;
  await vi.waitFor(async () => expect(await getKV(versionKey(getPMO().id))).toBe(VERSION));
  expect(said).toEqual([]);
});

test('who has never completed a load needs the network for it, also right after the start', async () => {
  buildings = ['1'];
  online = false;
  expect(await enter()).toBe(false);
  expect(said).toEqual([
    'You are in the offline mode. Please go online to finish the Vantro upgrade.',
  ]);
});

test('a first load without a network says so, can be left, and goes on by itself', async () => {
  online = false;
  setOnline(false);
  const left = enter();
  await shown('No connection to the server');
  (await button('Back to Log In')).click();
  expect(await left).toBe(false);

  await resetTo('pageLogin');
  const entered = enter();
  await shown('No connection to the server');
  online = true;
  (await button('Continue')).click();
  expect(await entered).toBe(true);
});

test('a load that fails is told once, and recorded for the support', async () => {
  load = (run) => run.read(getMyWorkOrders(true), 'Work Orders.', () => undefined);
  expect(await enter()).toBe(false);
  expect(said).toEqual(['Problem accessing Work Orders.']);
  expect(await ownFailures()).toMatchObject([
    { userID: getPMO().id, reason: 1, message: said[0], data: '{}' },
  ]);
});

test('who is told of a load that broke off hears what is missing, not that there is no network', async () => {
  ({ said } = await startClient({ server: ({ sr }) => (sr === '1' ? {} : undefined) }));
  load = (run) => run.read(getMyWorkOrders(true), 'Work Orders.', (fields) => fields);
  expect(await enter()).toBe(false);
  expect(said).toEqual([expect.stringContaining('Cannot access Work Orders.')]);
});

test('changes that can’t be sent are asked about, and the user may go on with them', async () => {
  refuses = true;
  await makeCall(changeReq(), [['order', 'mine']]);
  presses = [2];
  expect(await enter()).toBe(false);

  await resetTo('pageLogin');
  presses = [0, 1];
  const entered = enter();
  (await button('Continue')).click();
  expect(await entered).toBe(true);
  expect(said).toHaveLength(3);
});

test('a log-out ends the load without a word', async () => {
  load = (run) =>
    new Promise((_, reject) =>
      run.signal.addEventListener('abort', () => reject(run.signal.reason)),
    );
  const entered = enter();
  await vi.waitFor(() => expect(kinds).toEqual(['first']));
  endStay();
  expect(await entered).toBe(false);
  expect(said).toEqual([]);
});

test('what the user has never had comes behind the menu, too, such as a module that is new; once', async () => {
  await startClient({ session: { showIncidents: true } });
  const loadIncidents = vi.fn(async () => {});
  registerData({ loaders: { loadIncidents } });
  beginStay();
  await loadInBackground();
  await loadInBackground();
  expect(kinds).toEqual(['background', 'background']);
  expect(loadIncidents).toHaveBeenCalledOnce();
});

test('what the user may see only since their last log-in comes at once, and nothing else', async () => {
  await startClient({ session: { showIncidents: true } });
  const [loadIncidents, loadKelmira] = [vi.fn(async () => {}), vi.fn(async () => {})];
  registerData({ loaders: { loadIncidents, loadKelmira } });
  beginStay();
  await loadInBackground();
  const before = getPMO();
  await loadNewRights(before);
  expect(loadIncidents).toHaveBeenCalledOnce();
  expect(loadKelmira).not.toHaveBeenCalled();

  await updatePMO({ showTenantComm: true });
  await loadNewRights(before);
  expect(loadIncidents).toHaveBeenCalledOnce();
  expect(loadKelmira).toHaveBeenCalledOnce();
});

describe('while the user’s work orders come', () => {
  let begun: string[];
  let orders: PromiseWithResolvers<void>;
  let messages: () => Promise<unknown>;
  let readBuildings: () => Promise<unknown>;
  const failure = new LoadFailure('Data.', new RequestFailure('unreadable'), '<html>');

  beforeEach(async () => {
    ({ said } = await startClient({ session: { showWO: true }, server: () => ({}) }));
    begun = [];
    orders = Promise.withResolvers();
    messages = async () => {};
    readBuildings = async () => {};
    const begin = (name: string) => void begun.push(name);
    registerData({
      loaders: {
        async loadWorkOrders(run) {
          begin('orders');
          run.progress('Loading your work order', 3, 5);
          await orders.promise;
        },
        loadWorkOrders2: async () => begin('unassigned'),
        async loadMyMessages(run) {
          begin('messages');
          run.progress('Loading My Messages');
          await messages();
        },
        async loadBuildings() {
          begin('buildings');
          await readBuildings();
        },
      },
    });
  });

  test('the short steps go on beside them, and what needs them waits', async () => {
    const entered = enter();
    await vi.waitFor(() => expect(begun).toContain('buildings'));
    expect(begun).toEqual(['orders', 'messages', 'buildings']);
    await shown('Step 1 of 6');
    await shown('Loading your work order 3/5');
    const lists = Promise.withResolvers<void>();
    load = () => lists.promise;
    orders.resolve();
    await shown('Step 6 of 6');
    // The page no longer shows the earlier steps.
    expect(document.getElementById('currentlyLoading')!.textContent).toBe('');
    lists.resolve();
    (await button('Continue')).click();
    expect(await entered).toBe(true);
    expect([begun.at(-1), kinds]).toEqual(['unassigned', ['first']]);
  });

  test('what nobody can do without is told once they are here, and nothing more begins', async () => {
    readBuildings = () => Promise.reject(failure);
    const entered = enter();
    await vi.waitFor(() => expect(begun).toContain('buildings'));
    expect(said).toEqual([]);
    orders.resolve();
    expect(await entered).toBe(false);
    expect(said).toEqual(['Problem accessing Data.']);
    expect(begun).toEqual(['orders', 'messages', 'buildings']);
  });

  test('anything else that fails keeps nobody out: it is named, and comes behind the menu', async () => {
    messages = vi.fn(async () => {}).mockRejectedValueOnce(failure);
    orders.resolve();
    const entered = enter();
    await shown('Still to come: messages');
    (await button('Continue')).click();
    expect(await entered).toBe(true);
    await vi.waitFor(() => expect(messages).toHaveBeenCalledTimes(2));
    expect(said).toEqual([]);
  });
});
