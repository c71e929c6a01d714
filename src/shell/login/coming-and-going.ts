/**
 * Log-in and log-out. A user who has logged in on this device before gets in at once. The server is asked as
 * soon as it can be reached, and nothing of theirs is sent before it has accepted them.
 */
import { hear } from '../../core/windows.ts';
import { nalert } from '../../kit/dialogs.ts';
import { logError } from '../../core/errors.ts';
import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { singleFlight } from '../../core/single-flight.ts';
import { hasCalls, makeCall } from '../../core/queue/queue.ts';
import { clearQueueUser } from '../../core/queue/access.ts';
import { allowSending, changesElsewhere, openQueue } from '../../core/queue/user-switch.ts';
import { getLogoutReq } from '../../core/queue/write.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isServerDown } from '../../core/requests/online.ts';
import { forgetToken, getPMO, keepPMO, ownerOf, setPMO } from '../../core/session/session.ts';
import { beginStay, endStay, stay } from '../../core/session/stay.ts';
import { retryStoring, tryStore } from '../../core/store/try-store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, id } from '../../core/text/decode.ts';
import { commit } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { clearMessage } from '../../kit/news.ts';
import { lazyModulesLoaded } from '../../kit/lazy-modules.ts';
import { resetTo } from '../../kit/pages.ts';
import { painted } from '../../kit/painted.ts';
import { countUnsent } from '../../sync/counters.ts';
import { isWatched, neededLoad, smartLoadFromLogin } from '../../sync/login/decision.ts';
import { loadNewRights } from '../../sync/login/load-everything.ts';
import { openNetwork, synchronize } from '../../sync/on-demand/mode.ts';
import { pause } from '../../timer/clocks.ts';
import { isClockRunning, keepTime } from '../../timer/keep-time.ts';
import { greet } from '../notices/greet.ts';
import { endSubscription } from '../notifications/subscription.ts';
import { sayKept } from '../unsent.ts';
import { stopRemoteScripts } from '../remote-script.ts';
import { resetSwitches } from '../settings/settings.ts';
import { restoreSyncMode } from '../settings/sync-mode.ts';
import {
  forgetCredentials,
  keepCredentials,
  storedCredentials,
  type Credentials,
} from './credentials.ts';
import { callLogin, LoginRefused } from './login-call.ts';
import { homeOf, keepHome, switchHome } from './server-data.ts';
import { regainServer } from './regain-server.ts';

/** The device has one user at a time: a log-in or log-out in one window applies to all windows. */
const windows = new BroadcastChannel('user');
hear<string>(windows, (owner) => {
  if (owner === ownerOf(getPMO())) return;
  // Unsent changes are sent by the other window, or wait until their author logs in again.
  clearQueueUser();
  if (!stay().aborted) void leave().then(() => stopRemoteScripts());
});

/** Lets a user in after the server has accepted their log-in. */
export async function admit(credentials: Credentials): Promise<void> {
  // Somebody else may still be in through another window.
  endSubscription();
  await switchHome(getPMO().home);
  await keepHome(credentials.user, getPMO());
  const isKept = await keepLogin(credentials);
  await enter(credentials, true);
  const here = stay();
  if (here.aborted) return;
  if (!isKept) void retryStoring(() => keepLogin(credentials, here), here);
  const { isForOtherOrganization, address } = await changesElsewhere(credentials.user);
  if (isForOtherOrganization) await nalert(STRINGS.CHANGES_ELSEWHERE);
  if (address) await nalert(`${STRINGS.CHANGES_AT_OLD_ADDRESS}${address}.`);
}

/** Stores what lets the user in at the next start, without a network, too. False on a full disk. */
async function keepLogin(credentials: Credentials, signal?: AbortSignal): Promise<boolean> {
  const isKept = (await keepCredentials(credentials)) && (await keepPMO());
  // They may have logged out meanwhile.
  if (signal?.aborted) await forgetCredentials();
  return isKept;
}

/**
 * Lets in the user of the current session. `isAccepted` says whether the server has accepted them already.
 */
export async function enter(credentials: Credentials, isAccepted: boolean): Promise<void> {
  const signal = beginStay();
  signal.addEventListener('abort', clearScreen);
  const accepted = new AbortController();
  const logIn = singleFlight(async () => {
    const isIn = await renewSession(credentials, signal);
    if (isIn) {
      accepted.abort();
      void greet(signal);
    }
    return isIn;
  });

  windows.postMessage(ownerOf(getPMO()));
  const [load] = await Promise.all([
    neededLoad(),
    restoreSyncMode(signal),
    openQueue({ login: credentials.user, logIn }),
  ]);
  if (signal.aborted) return;
  synchronize();
  // If the user's data is on this device, they see the menu before anything else begins.
  const isWaiting = isWatched(load);
  if (!isWaiting) await openMenu();
  const [{ BACKGROUND_TASKS }] = await Promise.all([
    import('./background-tasks.ts'),
    lazyModulesLoaded(),
  ]);
  if (signal.aborted) return;

  const askForAcceptance = async () => {
    const isIn = await logIn();
    if (isIn) allowSending();
    return isIn;
  };
  if (isAccepted) {
    allowSending();
    void greet(signal);
  } else pollUntilAborted(askForAcceptance, AbortSignal.any([signal, accepted.signal]));

  regainServer(askForAcceptance, signal);
  void keepTime(signal);
  const mayEnter = await smartLoadFromLogin(load);
  if (signal.aborted) return;
  if (!mayEnter) return leave();
  if (isWaiting) await openMenu();
  // From now on there is data that the browser should not evict.
  void device.storage.persist();
  if (signal.aborted) return;
  for (const begin of BACKGROUND_TASKS) void begin(signal, askForAcceptance);
}

async function openMenu(): Promise<void> {
  await resetTo('pageMenu');
  await painted();
}

/** The next user must not see messages, questions and dialogs of the last one. */
function clearScreen(): void {
  clearMessage();
  void device.dialogs.dismiss(true);
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog:modal')) dialog.close();
}

/**
 * Logs out on this device at once, and on the server through the queue. A user who didn't ask for it is told
 * `why`.
 */
export async function logOut(why = ''): Promise<void> {
  // Another window may have logged out first, and somebody else may be in already.
  if (stay().aborted) return;
  // If there is no room to store this, the next log-in pauses the clock.
  const paused = tryStore(commit(pause())).catch(logError);
  endStay();
  endSubscription();
  await paused;
  await forgetCredentials();
  await resetSwitches();
  windows.postMessage('');
  try {
    await tryStore(makeCall(getLogoutReq()));
  } finally {
    await leave();
  }
  const forgotten = forgetSession();
  if (why) await nalert(why);
  void stopRemoteScripts(forgotten);
}

/** Back to the log-in page. Without a log-out the credentials stay there for another try. */
async function leave(): Promise<void> {
  endStay();
  await resetTo('pageLogin');
}

/** Forgets the token, unless the user's unsent changes still need it. */
async function forgetSession(): Promise<void> {
  const owner = ownerOf(getPMO());
  if ((await countUnsent()) > 0 || (await openNetwork(() => hasCalls(true)))) return;
  if (stay().aborted && ownerOf(getPMO()) === owner) await forgetToken();
}

/** Logs in again. If the server refuses, the user is logged out. */
async function renewSession(entered: Credentials, signal: AbortSignal): Promise<boolean> {
  try {
    // Another window may have logged them in since, with a newer password.
    const kept = await storedCredentials();
    const credentials = kept?.owner === ownerOf(getPMO()) ? kept : entered;
    const reply = await callLogin(credentials, signal);
    const knownHome = await homeOf(credentials.user, reply);
    signal.throwIfAborted();
    const before = getPMO();
    // The user may have given the agreement on this device, and it may not be sent yet.
    const hasGeolocationAgreement =
      before.hasGeolocationAgreement || flag(reply['hasGeolocationAgreement']);
    const home = id(reply['pmoId']) === before.pmoId ? before.home : knownHome;
    const session = await setPMO({ ...reply, hasGeolocationAgreement }, home);
    await keepHome(credentials.user, session);
    if (ownerOf(session) === ownerOf(before)) {
      void loadNewRights(before);
      return true;
    }
    // The user's account was created anew, with another id.
    void admit(credentials);
    return false;
  } catch (error) {
    if (signal.aborted || error instanceof RequestFailure) return false;
    if (!(error instanceof LoginRefused)) throw error;
    // A server with a fault may refuse everybody.
    if ((await isServerDown()) || signal.aborted) return false;
    const warnings = [
      ...sayKept(await countUnsent()),
      ...(isClockRunning() ? [STRINGS.CLOCK_PAUSED] : []),
    ];
    await logOut([error.message, ...warnings].join('\n'));
    return false;
  }
}
