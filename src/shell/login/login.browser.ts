import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { VERSION } from '../../core/constants.ts';
import { queueUserSignal } from '../../core/queue/access.ts';
import { hasCalls, makeCall } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { chooseEndpoint } from '../../core/session/endpoint.ts';
import { clearPMO, getPMO } from '../../core/session/session.ts';
import { commit, getKV, setKV } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { say } from '../../kit/news.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { versionKey } from '../../sync/login/load-everything.ts';
import { registerData } from '../../sync/modules.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { fillDisk, makeRoom, useSmallDisk } from '../../testing/disk.ts';
import { setClockStatus } from '../../timer/clocks.ts';
import { isClockRunning } from '../../timer/keep-time.ts';
import { chooseSyncMode } from '../settings/sync-mode.ts';
import { keepCredentials, storedCredentials } from './credentials.ts';
import { askToLogOut } from './log-out.ts';
import { explain, logIn, logInAgain } from './login.ts';
import { logOut } from './coming-and-going.ts';
import { changeReq } from '../../testing/change.ts';

const ANN = { user: 'ann@example.com', password: 'secret' };

/** The requests that the server gets, with their tokens, and its reply to a log-in. */
let asked: string[];
let hosts: string[];
let answerLogin: () => object | Promise<object>;
/** Its reply to all other requests. */
let answerRest: unknown;
let online: boolean;
let said: readonly string[];

function server({ QTOK, logout, comment }: Asked, url: string): unknown {
  if (!online) return undefined;
  const { host, pathname } = new URL(url);
  const isLogin = pathname.endsWith('/login');
  const name = isLogin ? 'login' : logout ? 'logout' : comment;
  if (name) {
    asked.push(`${QTOK} ${name}`);
    hosts.push(host);
  }
  return isLogin ? answerLogin() : answerRest;
}

const session = (id: number, more = {}) => ({
  success: true,
  userId: id,
  endpoint: 'server.example',
  QTOK: `token${id}`,
  ...more,
});

registerPages({
  pageLogin: async () => ({ markup: '<h1>Login</h1>' }),
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageLoading: async () => ({ markup: '<h1>Loading</h1>' }),
  pageSettings: async () => ({ markup: '<h1>Settings</h1>' }),
});
registerData({ loaders: {}, lists: { buildings: async () => ['1'] } });

beforeEach(async () => {
  asked = [];
  hosts = [];
  online = true;
  answerLogin = () => session(7);
  answerRest = { success: true };
  ({ said } = await startClient({ session: null, server, press: () => 2 }));
  // The data of these users are on the device.
  for (const id of ['7', '8']) await setKV(versionKey(id), VERSION);
  await resetTo('pageLogin');
});

afterEach(async () => {
  online = true;
  if (currentPage() === 'pageMenu') await logOut();
  await hasCalls(true);
});

/** Without a network, which comes back afterwards: by then the log-out has given up sending what waits. */
async function logOutOffline(): Promise<void> {
  await logOut();
  await hasCalls(true);
  online = true;
}

const comment = (text: string) => makeCall(changeReq({ subTT: 'UpdateWO', comment: text }));
const nothing = () => {};
/** Gives what must not happen the time to happen. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve, 100));

/** The client is closed and opened again. */
async function openAgain(): Promise<boolean> {
  clearPMO();
  return logInAgain();
}

test('own unsent work holds nobody back, and goes out once the login is accepted', async () => {
  await logIn(ANN, nothing);
  online = false;
  await comment('offline');
  asked = [];
  expect(await openAgain()).toBe(true);
  expect(currentPage()).toBe('pageMenu');
  online = true;
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(asked).toEqual(['token7 login', 'token7 offline']));
});

test('an answer that comes after the log-out changes nothing', async () => {
  await logIn(ANN, nothing);
  const late = Promise.withResolvers<object>();
  answerLogin = () => late.promise;
  await openAgain();
  await vi.waitFor(() => expect(asked).toContain('token7 login'));
  await logOut();
  late.resolve(session(7, { name: 'Late' }));
  await aMoment();
  expect(getPMO().username).not.toBe('Late');
  expect(await storedCredentials()).toBeUndefined();
  expect(currentPage()).toBe('pageLogin');
});

test.each([
  ['accepted', () => session(7)],
  ['refused', () => ({ success: false, message: ['Wrong.'] })],
])(
  'a log-in that is %s after somebody else has come in through another window leaves them there',
  async (_, reply) => {
    const late = Promise.withResolvers<object>();
    answerLogin = () => late.promise;
    const loggingIn = logIn(ANN, nothing).catch((error: unknown) => explain(error, ANN));
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    const bob = JSON.stringify({ user: 'bob', password: 'other', owner: 'server.example 8' });
    await device.vault.setSecret('lastUser', bob);
    late.resolve(reply());
    expect(await loggingIn).toMatch(/^bob has logged in/);
    expect((await storedCredentials())?.user).toBe('bob');
    expect(currentPage()).toBe('pageLogin');
  },
);

test('who comes in on a full disk is let in without a network, too, once there was room', async () => {
  await useSmallDisk(400_000);
  await startClient({ session: null, server });
  for (const id of ['7', '8']) await setKV(versionKey(id), VERSION);
  answerLogin = () => session(8);
  await logIn({ user: 'bob', password: 'other' }, nothing);
  await logOut();
  await fillDisk();
  const name = Array.from({ length: 600 }, () => crypto.randomUUID()).join();
  answerLogin = () => session(7, { name });
  await logIn(ANN, nothing);
  expect(currentPage()).toBe('pageMenu');

  await makeRoom();
  dispatchEvent(new Event('online'));
  await vi.waitFor(async () => expect(await getKV('lastPMO')).toContain(name));
  online = false;
  expect(await openAgain()).toBe(true);
});

test('a server that knows no strangers lets a user in', async () => {
  answerRest = 401;
  answerLogin = () => {
    answerRest = { success: true };
    return session(7);
  };
  await logIn(ANN, nothing);
  expect(currentPage()).toBe('pageMenu');
});

test('who is put out since their password was changed hears that their unsent work is safe, and their clock paused', async () => {
  await logIn(ANN, nothing);
  online = false;
  await comment('unsent');
  const refusal = Promise.withResolvers<object>();
  answerLogin = () => refusal.promise;
  online = true;
  await openAgain();
  await commit(setClockStatus({ id: '17', module: 'workorders' }, 'running'));
  await vi.waitFor(() => expect(isClockRunning()).toBe(true));
  refusal.resolve({ success: false, message: ['The password is wrong.'] });
  await vi.waitFor(() => expect(currentPage()).toBe('pageLogin'));
  await vi.waitFor(() =>
    expect(said.at(-1)).toMatch(
      /^The password is wrong\.\nYou have 1 transaction.*\n.*safe on this phone.*\n.*clock is paused/,
    ),
  );
  answerLogin = () => session(7);
  await logIn(ANN, nothing);
  await vi.waitFor(() => expect(asked).toContain('token7 unsent'));
});

test('another user’s login in another window ends the stay here, one’s own does not', async () => {
  await logIn(ANN, nothing);
  const unsubscribe = vi.spyOn(device.push, 'unsubscribe');
  onTestFinished(() => unsubscribe.mockRestore());
  const sending = queueUserSignal();
  const otherWindow = new BroadcastChannel('user');
  otherWindow.postMessage('server.example 7');
  await aMoment();
  expect(currentPage()).toBe('pageMenu');
  otherWindow.postMessage('server.example 8');
  await vi.waitFor(() => expect(currentPage()).toBe('pageLogin'));
  expect(sending.aborted).toBe(true);
  otherWindow.close();
  // The notifications are theirs by now.
  expect(unsubscribe).not.toHaveBeenCalled();

  // A question that was still open here must not put the other user out.
  await logOut();
  expect(await storedCredentials()).toMatchObject(ANN);
});

test('what one user was just told is gone with them', async () => {
  await logIn(ANN, nothing);
  say('Ben Ito deleted');
  const news = document.getElementById('news')!;
  expect(news.textContent).toContain('Ben Ito');
  await logOut();
  expect(news.textContent).not.toContain('Ben Ito');
});

test.each<[string, () => unknown]>([
  ['goes on working', () => transition('pageSettings').then(goBackOne)],
  ['scans a code, or waits for a page', () => whileUserWaits(async () => {})],
])(
  'who %s while the log-out still sends stays in, back on the menu, too, and hears of it',
  async (_, turnTo) => {
    await logIn(ANN, nothing);
    const leaving = askToLogOut();
    await turnTo();
    await leaving;
    expect(currentPage()).toBe('pageMenu');
    expect(document.getElementById('news')!.textContent).toContain('still logged in');
    await logOut();
  },
);

test.each([
  [401, 'pageLogin'],
  [404, 'pageLogin'],
  [500, 'pageMenu'],
  ['<html>Back at 8 pm</html>', 'pageMenu'],
])(
  'when the server answers %s, the user is logged in anew; after a no they are at %s',
  async (answer, page) => {
    await logIn(ANN, nothing);
    asked = [];
    answerRest = answer;
    answerLogin = () => ({ success: false, message: ['No'] });
    await getIsOnline(true);
    await vi.waitFor(() => expect(asked[0]).toBe('token7 login'));
    await aMoment();
    await vi.waitFor(() => expect(currentPage()).toBe(page));
    expect(isOnline()).toBe(false);
    answerRest = { success: true };
    await getIsOnline(true);
  },
);

test.each([401, 404, '<html>Please log in</html>'])(
  'a server that answers %s until the user is logged in anew is there',
  async (answer) => {
    await logIn(ANN, nothing);
    answerRest = answer;
    answerLogin = () => {
      answerRest = { success: true };
      return session(7);
    };
    expect(await getIsOnline(true)).toBe(true);
  },
);

test.each([503, undefined])(
  'a no at the start shuts nobody out while all else is answered %s',
  async (answer) => {
    await logIn(ANN, nothing);
    asked = [];
    answerRest = answer;
    answerLogin = () => ({ success: false, message: ['Back at 8 pm'] });
    expect(await openAgain()).toBe(true);
    await vi.waitFor(() => expect(asked).toContain('token7 login'));
    await aMoment();
    expect(currentPage()).toBe('pageMenu');
    answerRest = { success: true };
  },
);

test('the network is shown as it is, while nothing else is asked of the server', async () => {
  await logIn(ANN, nothing);
  const news = document.getElementById('news')!;
  const isGone = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  online = false;
  dispatchEvent(new Event('offline'));
  await vi.waitFor(() => expect(news.textContent).toContain('Offline'), 3000);
  isGone.mockRestore();
  online = true;
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(news.textContent).not.toContain('Offline'), 3000);
});

test('the token goes with its user, unless something of theirs waits', async () => {
  const token = () => device.vault.getSecret('QTOK server.example 7');
  await logIn(ANN, nothing);
  expect(await token()).toBe('token7');
  await askToLogOut();
  await vi.waitFor(async () => expect(await token()).toBe(''));
  expect(asked.at(-1)).toBe('token7 logout');
  expect(said).toEqual([]);

  await logIn(ANN, nothing);
  online = false;
  await comment('unsent');
  await askToLogOut();
  expect(said).toEqual([
    expect.stringMatching(/^You have 1 transaction in the queue\.[^]*There is no network/),
  ]);
  expect(currentPage()).toBe('pageLogin');
  expect(await token()).toBe('token7');
});

test('each user keeps their own way of synchronizing', async () => {
  await setKV('chkSyncModeValue7', 'ON-DEMAND');
  await logIn(ANN, nothing);
  expect(getPMO().syncMode).toBe('ON-DEMAND');
  await logOut();
  answerLogin = () => session(8);
  await logIn({ user: 'bob@example.com', password: 'secret' }, nothing);
  expect(getPMO().syncMode).toBe('AUTO');
});

test('on demand nothing goes out at a login that was not asked for', async () => {
  answerLogin = () => session(7, { manualSyncEnabled: true });
  await logIn(ANN, nothing);
  await comment('kept back');
  await openAgain();
  await aMoment();
  await askToLogOut();
  expect(said).toEqual([expect.stringContaining('You can send it after your next login')]);
  await logIn(ANN, nothing);
  await aMoment();
  expect(asked).not.toContain('token7 kept back');

  await chooseSyncMode('AUTO');
  await vi.waitFor(() => expect(asked).toContain('token7 kept back'));
});

test('on demand it doesn’t go out either where somebody else has left something', async () => {
  answerLogin = () => session(8);
  await logIn({ user: 'bob@example.com', password: 'secret' }, nothing);
  online = false;
  await comment('by bob');
  await logOutOffline();

  // His session has died.
  answerRest = { success: false };
  answerLogin = () => session(7, { manualSyncEnabled: true });
  await logIn(ANN, nothing);
  answerRest = { success: true };
  await comment('kept back');
  await logOut();
  await logIn(ANN, nothing);
  await aMoment();
  expect(asked).not.toContain('token7 kept back');
});

test('a user of the same number at another server starts with nothing', async () => {
  await logIn(ANN, nothing);
  await setKV('myWorkOrders7', 'of the first server');
  await setKV('ddPhotoDownload', 'none');
  await logOut();

  await chooseEndpoint('https://other.example');
  answerLogin = () => session(7, { endpoint: 'other.example' });
  // Their first load waits for its page.
  void logIn(ANN, nothing);
  await vi.waitFor(() => expect(currentPage()).toBe('pageLoading'));
  expect(await getKV('myWorkOrders7')).toBe('');
  expect(getPMO().endpoint).toBe('other.example');
  expect(await getKV('ddPhotoDownload')).toBe('none');
  await logOut();

  await chooseEndpoint('');
  answerLogin = () => session(7);
  await logIn(ANN, nothing);
  expect(await getKV('myWorkOrders7')).toBe('of the first server');
});

test.each([
  ['while they are in', openAgain],
  [
    'after they have logged out',
    async () => {
      await logOutOffline();
      await logIn(ANN, nothing);
    },
  ],
])('an organization that moves takes a user’s unsent work along: %s', async (_, comeBack) => {
  await logIn(ANN, nothing);
  await setKV('myWorkOrders7', 'of the first server');
  online = false;
  await comment('made before');
  answerLogin = () => session(7, { endpoint: 'other.example' });
  await comeBack();
  online = true;
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(asked.at(-1)).toBe('token7 made before'));
  expect(hosts.at(-1)).toBe('other.example');
  expect(await getKV('myWorkOrders7')).toBe('of the first server');
  expect(currentPage()).toBe('pageMenu');
});

test('who is new on a phone shares the data of their colleagues, also after a move', async () => {
  const of = (pmoId: number, endpoint: string) => ({ pmoId, endpoint });
  const comeIn = async (user: string, id: number, more: object) => {
    answerLogin = () => session(id, more);
    await logIn({ user, password: 'secret' }, nothing);
    const { home } = getPMO();
    await logOut();
    return home;
  };
  await comeIn('ann', 7, of(1, 'server.example'));
  expect(await comeIn('ann', 7, of(1, 'other.example'))).toBe('server.example');
  expect(await comeIn('bob', 8, of(1, 'other.example'))).toBe('server.example');
  expect(await comeIn('ann', 7, of(1, 'other.example'))).toBe('server.example');
});

async function logOutAndIn(): Promise<void> {
  await logOutOffline();
  void logIn(ANN, nothing);
}

test.each([
  ['at another server, while they are in', 9, 'other.example', openAgain],
  ['at another server, after they have logged out', 9, 'other.example', logOutAndIn],
  ['at the same server, while they are in', 9, 'server.example', openAgain],
  ['at the same server, after they have logged out', 9, 'server.example', logOutAndIn],
  ['under the same id, while they are in', 7, 'server.example', openAgain],
  ['under the same id, after they have logged out', 7, 'server.example', logOutAndIn],
])(
  'who goes over to another organization takes nothing along, and hears what waits for their return: %s',
  async (_, userId, endpoint, comeBack) => {
    answerLogin = () => session(7, { pmoId: 1 });
    await logIn(ANN, nothing);
    online = false;
    await comment('for the first');
    answerLogin = () => session(userId, { pmoId: 2, endpoint });
    await comeBack();
    online = true;
    dispatchEvent(new Event('online'));
    // Their first load waits for its page.
    await vi.waitFor(() => expect(currentPage()).toBe('pageLoading'));
    await setKV(versionKey(String(userId)), VERSION);
    await logOut();
    await logIn(ANN, nothing);
    expect(said.at(-1)).toContain('unsent work for another organization');
    await hasCalls(true);
    expect(asked.join()).not.toContain('for the first');

    await logOut();
    answerLogin = () => session(7, { pmoId: 1 });
    await logIn(ANN, nothing);
    await vi.waitFor(() => expect(asked.at(-1)).toBe('token7 for the first'));
  },
);

test('who logs in where the server has a new address hears what waits for the old one', async () => {
  await logIn(ANN, nothing);
  online = false;
  await comment('made before');
  await logOutOffline();

  await chooseEndpoint('https://new.example');
  answerLogin = () => session(7, { endpoint: 'new.example' });
  // Their first load waits for its page.
  void logIn(ANN, nothing);
  await vi.waitFor(() => expect(currentPage()).toBe('pageLoading'));
  await setKV(versionKey('7'), VERSION);
  await logOut();
  await logIn(ANN, nothing);
  expect(said.at(-1)).toMatch(/unsent work is safe .* old address, server\.example\.$/);
  await hasCalls(true);
  expect(asked).not.toContain('token7 made before');
  await logOut();

  await chooseEndpoint('');
  answerLogin = () => session(7);
  await logIn(ANN, nothing);
  await vi.waitFor(() => expect(asked).toContain('token7 made before'));
});

test('a password never opens the session of somebody else', async () => {
  await logIn(ANN, nothing);
  // Another window has let another user in.
  await setKV('lastPMO', JSON.stringify({ id: '8', endpoint: 'server.example' }));
  expect(await openAgain()).toBe(false);
  await resetTo('pageLogin');
});

test.each([
  ['nobody', 'refused', /^Offline mode cannot be accessed/],
  ['ann', 'offline', /^Offline mode cannot be accessed/],
  ['ann', 'timeout', /^Login unsuccessful/],
  ['bob', 'timeout', /^You must authenticate as bob while in offline mode\.$/],
  ['bob', 'unreadable', /^An error occurred/],
] as const)(
  'with %s known here and the answer %s, the user hears why',
  async (known, reason, words) => {
    if (known !== 'nobody') await keepCredentials({ user: known, password: 'other' });
    const typed = { user: 'ann', password: 'secret' };
    expect(await explain(new RequestFailure(reason), typed)).toMatch(words);
  },
);
