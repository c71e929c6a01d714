/** The ways into the client: with a name and a password, or with those of the last login here. */
import { nalert } from '../../core/strings/alerts.ts';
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

/** Holds the session of the last login again; undefined when nobody is logged in here. */
export async function lastLogin(): Promise<Credentials | undefined> {
  const kept = await storedCredentials();
  return kept && (await restoreSession(kept)) ? kept : undefined;
}

/** Goes in with it, without waiting for the server. */
export async function logInAgain(): Promise<boolean> {
  const last = await lastLogin();
  if (last) await enter(last, false);
  return last !== undefined;
}

/** What the user types needs the server's word. Fails with the reason when there is none, or a no. */
export async function logIn(
  typed: Credentials,
  showFlushing: (isFlushing: boolean) => void,
): Promise<void> {
  // Where the settings can't be reached, nobody could switch the network on again.
  if (modes.emulatedOffline) await resetSwitches();
  // Asked is the server where they log in, not that of whoever was here last.
  clearPMO();
  // Any answer will do: nobody is logged in yet whom it could know.
  if ((await probeServer()) === 'no network') throw new RequestFailure('offline');
  const kept = await storedCredentials();
  if (kept?.user === typed.user && kept.password === typed.password && (await logInAgain())) return;

  const author = await sendLeftovers(typed.user, showFlushing);
  if (author) await nalert(STRINGS.PREV_USER_CHANGES2 + author);
  clearPMO();
  try {
    const reply = await callLogin(typed);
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
  return kept.user === user
    ? STRINGS.LOGIN_ERROR_TRY_AGAIN
    : STRINGS.AUTH_AS + kept.user + STRINGS.WHILE_OFFLINE;
}
