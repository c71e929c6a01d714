/**
 * The user for whom the queue stores and sends calls. Nothing is sent before the server has accepted their
 * log-in or their last session, and nothing with another user's token.
 */
import { CONST } from '../constants.ts';
import { logError } from '../errors.ts';
import { isRecent } from '../recent.ts';
import { RequestFailure } from '../requests/failure.ts';
import { probeServer, probeRequest } from '../requests/online.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { isAnswer, judge } from '../requests/verdict.ts';
import { getPMO, ownerOf, type Session } from '../session/session.ts';
import type { Call } from '../store/database.ts';

export interface User {
  /** Their log-in name. */
  readonly login: string;
  /** Logs them in again and renews the session; false if that was not possible. */
  readonly logIn: () => Promise<boolean>;
}

interface Access extends User {
  readonly owner: string;
  /** Aborts what is being sent for them. */
  readonly ended: AbortController;
  isAccepted: boolean;
}

let access: Access | undefined;
const NOBODY = new AbortController().signal;

/** From now on the queue works for the user of the current session. */
export function setQueueUser(user: User): void {
  clearQueueUser();
  access = {
    ...user,
    owner: ownerOf(getPMO()),
    ended: new AbortController(),
    isAccepted: false,
  };
}

/** Aborts when the current user leaves. */
export function queueUserSignal(): AbortSignal {
  return access?.ended.signal ?? NOBODY;
}

/**
 * A call that is being sent now stays in the queue. It is sent again under the same number, in case it has
 * arrived.
 */
export function clearQueueUser(): void {
  access?.ended.abort(new RequestFailure('login'));
  access = undefined;
}

/** Whether the server has accepted the user; false again once the session has ended. */
export function setAccepted(isAccepted: boolean): void {
  if (access) access.isAccepted = isAccepted;
}

/** The user whose calls are stored now. */
export function currentUser(): Pick<Call, 'owner' | 'login' | 'pmoId'> {
  if (!access || !isCurrentSession(access))
    throw new Error('Nobody is logged in whose write could be kept.');
  const { owner, login } = access;
  return { owner, login, pmoId: getPMO().pmoId };
}

interface Pass {
  /** Whose calls may be sent. */
  readonly owner: string;
  readonly signal: AbortSignal;
}

/** Throws unless the server has accepted the user. With `isDead`, only a new log-in counts. */
export async function authorize(isDead = false): Promise<Pass> {
  const user = access;
  if (user && isCurrentSession(user)) {
    // A failure says nothing if the server has accepted them since.
    if (!user.isAccepted && (await (isDead ? user.logIn() : isLetIn(user)))) user.isAccepted = true;
    if (user.isAccepted && isCurrentSession(user)) {
      const { owner, ended } = user;
      return { owner, signal: ended.signal };
    }
  }
  throw new RequestFailure('login');
}

export function isCurrentSession({ owner }: { owner: string }): boolean {
  return ownerOf(getPMO()) === owner;
}

/**
 * The log-in may be slow or down while the rest of the server works. So the current session is checked at the
 * same time, and either is enough. The log-in has a few seconds to answer first, since it also tells whether
 * the organization has moved to another server.
 */
function isLetIn({ logIn }: User): Promise<boolean> {
  const loggedIn = logIn().catch((error: unknown) => {
    logError(error);
    return false;
  });
  const known = isStillKnown();
  const late = new Promise((resolve) => {
    setTimeout(resolve, CONST.FIVE_SECONDS);
  });
  return Promise.race([
    loggedIn.then((isIn) => isIn || known),
    late.then(() => known).then((isKnown) => isKnown || loggedIn),
  ]);
}

/** The same as `sessionLives`, with more time for a slow network. */
async function isStillKnown(): Promise<boolean> {
  try {
    const reply = await makeDirectRequest({ ...probeRequest(), timeout: CONST.HALF_MINUTE });
    return judge(reply) === 'accepted';
  } catch (error) {
    if (error instanceof RequestFailure) return false;
    throw error;
  }
}

/** Whether the server still accepts the current session. */
export async function sessionLives(): Promise<boolean> {
  return (await probeServer()) === 'accepted';
}

/** At least so long between two log-ins, should a server not know the session that it has just opened. */
export const BETWEEN_LOGINS = 3 * CONST.ONE_MINUTE;
let revived = 0;

/** Logs the user in again if the session has ended. */
async function reviveSession(): Promise<'lives' | 'renewed' | 'server down'> {
  const { QTOK } = getPMO();
  const verdict = await probeServer();
  if (verdict === 'accepted') return 'lives';
  if (verdict !== 'rejected' && verdict !== 'dead session') return 'server down';
  // Another caller may have renewed it meanwhile.
  if (getPMO().QTOK === QTOK) {
    if (verdict === 'dead session' && isRecent(revived, BETWEEN_LOGINS)) return 'server down';
    setAccepted(false);
  }
  await authorize(true);
  revived = Date.now();
  return 'renewed';
}

/**
 * After a read was denied: logs the user in again if the session has ended. True if the read may be repeated.
 */
export async function renewSession(denied: Session): Promise<boolean> {
  if (getPMO().QTOK === denied.QTOK) {
    try {
      if ((await reviveSession()) !== 'renewed') return false;
    } catch (error) {
      if (error instanceof RequestFailure) return false;
      throw error;
    }
  }
  return ownerOf(getPMO()) === ownerOf(denied);
}

/** Whether the server works otherwise: only then does the failure of a call count against that call. */
export async function isServerWorking(): Promise<boolean> {
  const session = await reviveSession();
  // The log-in alone proves nothing, since another server may answer it.
  return session === 'renewed' ? isAnswer(await probeServer()) : session === 'lives';
}
