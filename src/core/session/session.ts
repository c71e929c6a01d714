/**
 * Who is logged in, and all that the server has said about them. It outlives a restart, so that
 * a user whose credentials match gets in without a network. The token lies in the protected storage.
 */
import { exec } from '../../device/bridge.ts';
import { config } from './config.ts';
import { debugConsoleLog } from '../log/debug-console.ts';
import { record, text } from '../text/decode.ts';
import { defaultEndpoint } from './endpoint.ts';
import { signErrorsAs } from '../log/error-log.ts';
import { Listeners } from '../listeners.ts';
import { modes, onMode } from '../modes.ts';
import { decodeSession, NOBODY, type Session } from './session-decode.ts';
import { tryStore } from '../store/try-store.ts';
import { commit } from '../store/store.ts';
import { Stored } from '../store/stored.ts';

export { NOBODY, type Session };

/** As the server gave it. */
let held: Session | undefined;
/** With the user's own choice of the sync mode. */
let current: Session | undefined;

const listeners = new Listeners<Session>();
const lastPMO = new Stored<Session | undefined>('lastPMO', restore, undefined);
/**
 * The same without its long lists. A bad disk loses large values, and without a network nobody gets in who has
 * no session.
 */
const shortPMO = new Stored<Session | undefined>('shortPMO', restore, undefined);
/** In characters. */
const LONG = 2000;

/** The held session; while there is none, one whose `id` is `NOBODY`. */
export function getPMO(): Session {
  return current ?? loggedOut();
}

/**
 * Holds the session that a login has opened, at once; done when it is kept for the next start. On a
 * full disk the last one stays there, and this one is good for sending what fills it. `home` is given
 * for a user whom this device knows.
 */
export async function setPMO(loginReply: unknown, home?: string): Promise<Session> {
  debugConsoleLog(JSON.stringify(loginReply));
  const decoded = decodeSession(loginReply, defaultEndpoint(), config().privacyPolicy);
  const session = home ? { ...decoded, home } : decoded;
  hold(session);
  const token = exec('Vault', 'setSecret', [tokenName(session), session.QTOK]);
  await tryStore(Promise.all([keep(session), token]));
  return getPMO();
}

/** Holds the session of the last login again; false when this device has never seen one. */
export async function refreshPMO(): Promise<boolean> {
  const before = held;
  const session = await lastSession();
  if (!session) return false;
  const QTOK = await exec('Vault', 'getSecret', [tokenName(session)]);
  // A login that was answered meanwhile is the newer one.
  if (held === before) hold({ ...session, QTOK });
  return true;
}

/** Changes the held session, and the kept one with it. */
export async function updatePMO(changes: Partial<Session>): Promise<void> {
  if (!held) return;
  const session = { ...held, ...changes };
  hold(session);
  await keep(session);
}

/** Holds no session any more; the kept one stays for the next start without a network. */
export function clearPMO(): void {
  hold(undefined);
}

/** For a user who is logged out and has nothing left to send. */
export async function forgetToken(): Promise<void> {
  const session = held ?? (await lastSession());
  if (!session) return;
  if (held) hold({ ...held, QTOK: '' });
  await exec('Vault', 'setSecret', [tokenName(session), '']);
}

/** Whether they see the work orders of others or not; only some vendors' people may create none. */
export function mayCreateWorkOrders({ vendorEmployee, vendorWOCreate } = getPMO()): boolean {
  return !vendorEmployee || vendorWOCreate;
}

/** To whom a queued call or a kept token belongs: the same number at another server is somebody else. */
export function ownerOf({ home, id }: Session): string {
  return `${home} ${id}`;
}

/** Told the session whenever it has changed, the logged-out one too. */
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

function keep(session: Session): Promise<void> {
  const kept = { ...session, QTOK: '' };
  const isShort = ([, value]: [string, unknown]) => JSON.stringify(value).length < LONG;
  const short = restore(Object.fromEntries(Object.entries(kept).filter(isShort)));
  return commit([lastPMO.updateOp(() => kept), shortPMO.updateOp(() => short)]);
}

const lastSession = async () => (await lastPMO.read()) ?? shortPMO.read();

/** What an older version has kept may lack the newer fields. */
function restore(json: unknown): Session | undefined {
  const fields = record(json);
  return fields.id ? { ...loggedOut(), home: text(fields.endpoint), ...fields } : undefined;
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
