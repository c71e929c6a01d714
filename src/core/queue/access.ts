/**
 * For whom the queue keeps and sends. Nothing of a user goes out in a run before the server has
 * accepted their login or still knows their session, nor with the token of anybody else.
 */
import { CONST } from '../constants.ts';
import { logError } from '../errors.ts';
import { isRecent } from '../recent.ts';
import { RequestFailure } from '../requests/failure.ts';
import { probeServer, probeRequest } from '../requests/online.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { isAnswer, judge } from '../requests/verdict.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import type { Call } from '../store/database.ts';

export interface User {
  /** The name that they log in with. */
  readonly login: string;
  /** Logs them in once more and renews the session; false when that was not possible. */
  readonly logIn: () => Promise<boolean>;
  /** Somebody else waits to come in. */
  readonly isLeaving?: boolean;
}

interface Access extends User {
  readonly owner: string;
  /** Ends what is being sent for them. */
  readonly ended: AbortController;
  isAccepted: boolean;
}

let access: Access | undefined;
const NOBODY = new AbortController().signal;

/** The queue serves the user of the held session from now on, and nobody else. */
export function setQueueUser(user: User): void {
  clearQueueUser();
  access = {
    ...user,
    owner: ownerOf(getPMO()),
    ended: new AbortController(),
    isAccepted: false,
  };
}

/** Ends with the user who is served now: nobody waits for what is sent for one who has left. */
export function queueUserSignal(): AbortSignal {
  return access?.ended.signal ?? NOBODY;
}

/** What is just being sent may have arrived: it stays, and goes out again under the same number. */
export function clearQueueUser(): void {
  access?.ended.abort(new RequestFailure('login'));
  access = undefined;
}

/** The server has let the user in, or its word doesn't count any more: the session is dead. */
export function setAccepted(isAccepted: boolean): void {
  if (access) access.isAccepted = isAccepted;
}

/** Whose calls are kept now. */
export function currentUser(): Pick<Call, 'owner' | 'login' | 'pmoId'> {
  if (!access || !isCurrentSession(access))
    throw new Error('Nobody is logged in whose write could be kept.');
  const { owner, login } = access;
  return { owner, login, pmoId: getPMO().pmoId };
}

interface Pass {
  /** Whose calls may go out. */
  readonly owner: string;
  /** Breaks them off. */
  readonly signal: AbortSignal;
  /** Somebody waits until they are out, and may not wait for long. */
  readonly isHasty: boolean;
}

/**
 * Fails while the server lets nobody
 * in; a session that was dead just now needs a log-in.
 */
export async function authorize(isDead = false): Promise<Pass> {
  const asked = access;
  if (asked && isCurrentSession(asked)) {
    if (!asked.isAccepted) {
      asked.isAccepted = await (isDead ? asked.logIn() : isLetIn(asked));
    }
    if (asked.isAccepted && isCurrentSession(asked)) {
      const { owner, ended, isLeaving = false } = asked;
      return { owner, signal: ended.signal, isHasty: isLeaving || getPMO().syncMode !== 'AUTO' };
    }
  }
  throw new RequestFailure('login');
}

export function isCurrentSession({ owner }: { owner: string }): boolean {
  return ownerOf(getPMO()) === owner;
}

/**
 * The log-in has a door of its own, which may be closed or slow while the server works: a yes of either
 * will do. The log-in has a few seconds to come first, since it tells where an organization has moved.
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

/** The same as `sessionLives`, on however slow a network: nothing is sent until then. */
async function isStillKnown(): Promise<boolean> {
  try {
    const reply = await makeDirectRequest({ ...probeRequest(), timeout: CONST.HALF_MINUTE });
    return judge(reply) === 'accepted';
  } catch (error) {
    if (error instanceof RequestFailure) return false;
    throw error;
  }
}

/** Whether the server answers a plain read of the held session as it should. */
export async function sessionLives(): Promise<boolean> {
  return (await probeServer()) === 'accepted';
}

/** Between two log-ins at a server that doesn't know the session that the first one has opened. */
export const BETWEEN_LOGINS = 3 * CONST.ONE_MINUTE;
let revived = 0;

/** Logs the user in once more when the session has died. */
export async function reviveSession(): Promise<'lives' | 'renewed' | 'out of order'> {
  const { QTOK } = getPMO();
  const verdict = await probeServer();
  if (verdict === 'accepted') return 'lives';
  if (verdict !== 'rejected' && verdict !== 'dead session') return 'out of order';
  // Whoever has asked at the same time may have renewed it.
  if (getPMO().QTOK === QTOK) {
    if (verdict === 'dead session' && isRecent(revived, BETWEEN_LOGINS)) return 'out of order';
    setAccepted(false);
  }
  await authorize(true);
  revived = Date.now();
  return 'renewed';
}

/** Whether the server answers other things as it should, so that it means what it has said to a call. */
export async function isServerWorking(): Promise<boolean> {
  const session = await reviveSession();
  // The log-in alone proves nothing: its door may be another server.
  return session === 'renewed' ? isAnswer(await probeServer()) : session === 'lives';
}
