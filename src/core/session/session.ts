/**
 * The session: who is logged in, and all that the server has said about them. It is stored, so that a user
 * whose credentials match can log in without a network. The token is stored in the vault.
 */
import { device } from '../../device/bridge.ts';
import { config } from './config.ts';
import { debugConsoleLog } from '../log/debug-console.ts';
import { record } from '../text/decode.ts';
import { defaultEndpoint } from './endpoint.ts';
import { signErrorsAs } from '../log/error-log.ts';
import { Listeners } from '../listeners.ts';
import { modes, onMode } from '../modes.ts';
import { decodeSession, NOBODY, type Session } from './session-decode.ts';
import { tryStore } from '../store/try-store.ts';
import { commit } from '../store/store.ts';
import { Stored } from '../store/stored.ts';

export { NOBODY, type Session };

/** The session as the server gave it. */
let held: Session | undefined;
/** The same with the user's own choice of the sync mode. */
let current: Session | undefined;

const listeners = new Listeners<Session>();
const lastPMO = new Stored<Session | undefined>('lastPMO', restore, undefined);
/**
 * A second copy without the long lists. A failing disk loses large values first, and without a stored session
 * nobody can log in offline.
 */
const shortPMO = new Stored<Session | undefined>('shortPMO', restore, undefined);
/** In characters. */
const LONG_VALUE = 2000;

/** The current session; while nobody is logged in, one whose `id` is `NOBODY`. */
export function getPMO(): Session {
  return current ?? loggedOut();
}

/**
 * Makes the session that a log-in has opened the current one at once, and resolves when it is stored for the
 * next start. On a full disk the last one stays stored; with the new one the client can still send what fills
 * the disk. `home` is given for a user who has logged in on this device before.
 */
export async function setPMO(loginReply: unknown, home?: string): Promise<Session> {
  debugConsoleLog(JSON.stringify(loginReply));
  const decoded = decodeSession(loginReply, defaultEndpoint(), config().privacyPolicy);
  const session = home ? { ...decoded, home } : decoded;
  hold(session);
  await keepPMO();
  return getPMO();
}

/** Stores the current session for the next start; false if a full disk has no room for it. */
export async function keepPMO(): Promise<boolean> {
  if (!held) return false;
  const token = device.vault.setSecret(tokenName(held), held.QTOK);
  return tryStore(Promise.all([storeSession(held), token]));
}

/** Restores the session of the last log-in; false if nobody has ever logged in on this device. */
export async function refreshPMO(): Promise<boolean> {
  const before = held;
  const session = await lastSession();
  if (!session) return false;
  const QTOK = await device.vault.getSecret(tokenName(session));
  // If a log-in was answered meanwhile, its session is newer.
  if (held === before) hold({ ...session, QTOK });
  return true;
}

/** Changes the current session and its stored copy. */
export async function updatePMO(changes: Partial<Session>): Promise<void> {
  if (!held) return;
  const session = { ...held, ...changes };
  hold(session);
  await storeSession(session);
}

/** Ends the current session. Its stored copy stays, for the next start without a network. */
export function clearPMO(): void {
  hold(undefined);
}

/** Deletes the token of a user who has logged out and has nothing left to send. */
export async function forgetToken(): Promise<void> {
  const session = held ?? (await lastSession());
  if (!session) return;
  if (held) hold({ ...held, QTOK: '' });
  await device.vault.setSecret(tokenName(session), '');
}

/**
 * Vendors' employees need a right of their own for it; all others may, even if they don't see work orders.
 */
export function mayCreateWorkOrders({ vendorEmployee, vendorWOCreate } = getPMO()): boolean {
  return !vendorEmployee || vendorWOCreate;
}

/** The owner of queued calls and stored tokens. The user's id alone is unique on one server only. */
export function ownerOf({ home, id }: Session): string {
  return `${home} ${id}`;
}

/** Called with the session whenever it has changed, also after a log-out. */
export function onSession(listener: (session: Session) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

onMode((mode) => {
  if (mode === 'chkSyncModeValue' && held) hold(held);
});

function hold(session: Session | undefined): void {
  held = session;
  current = held && { ...held, syncMode: modes.chkSyncModeValue || held.syncMode };
  signErrorsAs(getPMO());
  listeners.emit(getPMO());
}

function storeSession(session: Session): Promise<void> {
  const full = { ...session, QTOK: '' };
  const isShort = ([, value]: [string, unknown]) => JSON.stringify(value).length < LONG_VALUE;
  const short = restore(Object.fromEntries(Object.entries(full).filter(isShort)));
  return commit([lastPMO.updateOp(() => full), shortPMO.updateOp(() => short)]);
}

const lastSession = async () => (await lastPMO.read()) ?? shortPMO.read();

/** The short copy lacks the long lists, and a stored session lacks what an update has added: these get defaults. */
function restore(json: unknown): Session | undefined {
  const fields = record(json);
  return fields.id ? { ...loggedOut(), ...fields } : undefined;
}

function loggedOut(): Session {
  return decodeSession(
    { name: 'None', isShowAcknowledge: true, canAssign: true, manualSyncEnabled: true },
    defaultEndpoint(),
    config().privacyPolicy,
  );
}

function tokenName(session: Session): string {
  return `QTOK ${ownerOf(session)}`;
}
