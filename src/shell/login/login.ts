/**
 * Logs in a user: with the name and password that they type, or with those of the last log-in on this device.
 */
import { nalert } from '../../kit/dialogs.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { probeServer } from '../../core/requests/online.ts';
import { modes } from '../../core/modes.ts';
import { clearPMO, setPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { StorageFailure } from '../../device/services.ts';
import { resetSwitches } from '../settings/settings.ts';
import {
  forgetCredentials,
  restoreSession,
  storedCredentials,
  type Credentials,
} from './credentials.ts';
import { sendLeftovers } from './leftovers.ts';
import { homeOf } from './server-data.ts';
import { callLogin, LoginRefused } from './login-call.ts';
import { admit, enter } from './coming-and-going.ts';

/** Restores the session of the last log-in; undefined if nobody is logged in here. */
export async function lastLogin(): Promise<Credentials | undefined> {
  const kept = await storedCredentials();
  return kept && (await restoreSession(kept)) ? kept : undefined;
}

/** Lets in the user of the last log-in without waiting for the server; false if there is none. */
export async function logInAgain(): Promise<boolean> {
  const last = await lastLogin();
  if (last) await enter(last, false);
  return last !== undefined;
}

/**
 * Logs in with what the user has typed, which the server has to accept. Throws if it refuses or doesn't
 * answer.
 */
export async function logIn(
  typed: Credentials,
  showFlushing: (isFlushing: boolean) => void,
): Promise<void> {
  // Ends emulated offline mode, since this page has no switch for it.
  if (modes.emulatedOffline) await resetSwitches();
  // Otherwise the request would go to the last user's server.
  clearPMO();
  const before = await storedCredentials();
  /** Fails if another window has let somebody else in since: the browser may have frozen this one for hours. */
  const currentCredentials = async () => {
    const kept = await storedCredentials();
    if (kept && kept.owner !== before?.owner && kept.user !== typed.user) {
      throw new RequestFailure('login');
    }
    return kept;
  };
  // Any answer shows that the network works, even that nobody is logged in.
  if ((await probeServer()) === 'no network') throw new RequestFailure('offline');
  const kept = await currentCredentials();
  if (kept?.user === typed.user && kept.password === typed.password && (await logInAgain())) return;

  const author = await sendLeftovers(typed.user, showFlushing);
  if (author) await nalert(STRINGS.PREV_USER_CHANGES2 + author);
  clearPMO();
  try {
    const reply = await callLogin(typed).finally(currentCredentials);
    await setPMO(reply, await homeOf(typed.user, reply));
    await resetSwitches();
  } catch (error) {
    if (error instanceof LoginRefused) {
      await forgetCredentials();
      await resetSwitches();
    }
    throw error;
  }
  await admit(typed);
}

/** What to tell a user who could not log in. */
export async function explain(error: unknown, { user }: Credentials): Promise<string> {
  if (error instanceof LoginRefused) return error.message;
  if (error instanceof StorageFailure) {
    return error.reason === 'full' ? STRINGS.NO_ROOM_FOR_DATA : STRINGS.ERROR_TRY_AGAIN;
  }
  if (!(error instanceof RequestFailure)) throw error;
  if (error.reason === 'unreadable') return STRINGS.ERROR_TRY_AGAIN;
  const kept = await storedCredentials();
  if (!kept || error.reason === 'offline') return STRINGS.LOGIN_WITH_NETWORK;
  if (error.reason === 'login') return kept.user + STRINGS.HAS_LOGGED_IN;
  return kept.user === user
    ? STRINGS.LOGIN_ERROR_TRY_AGAIN
    : STRINGS.AUTH_AS + kept.user + STRINGS.WHILE_OFFLINE;
}
