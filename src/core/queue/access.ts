/**
 * For whom the queue keeps and sends. Nothing of a user goes out in a run before the server has
 * accepted their login in this run, nor with the token of anybody else.
 */
import { CONST } from '../constants.ts';
import { RequestFailure } from '../requests/failure.ts';
import { getProbe } from '../requests/online.ts';
import { decodeReply } from '../requests/reply.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { getPMO, ownerOf } from '../session/session.ts';

export interface User {
  /** The name that they log in with. */
  readonly login: string;
  /** Logs them in once more and renews the session; false when that was not possible. */
  readonly logIn: () => Promise<boolean>;
}

interface Access extends User {
  readonly owner: string;
  /** Ends what is being sent for them. */
  readonly ended: AbortController;
  isAccepted: boolean;
}

let access: Access | undefined;

/** The queue serves the user of the held session from now on, and nobody else. */
export function serve(user: User): void {
  stopServing();
  access = {
    ...user,
    owner: ownerOf(getPMO()),
    ended: new AbortController(),
    isAccepted: false,
  };
}

/** What is just being sent may have arrived: it stays, and goes out again under the same number. */
export function stopServing(): void {
  access?.ended.abort(new RequestFailure('login'));
  access = undefined;
}

/** The server has accepted the user's login, or its word doesn't count any more: the session is dead. */
export function setAccepted(isAccepted: boolean): void {
  if (access) access.isAccepted = isAccepted;
}

/** Whose calls are kept now. */
export function currentUser(): { owner: string; login: string } {
  if (!access || !holds(access)) throw new Error('Nobody is logged in whose write could be kept.');
  return access;
}

/** The owner whose calls may go out, and the signal that breaks them off. Fails while the server lets nobody in. */
export async function authorize(): Promise<{ owner: string; signal: AbortSignal }> {
  const asked = access;
  if (asked && holds(asked)) {
    if (!asked.isAccepted) asked.isAccepted = await asked.logIn();
    if (asked.isAccepted && holds(asked)) return { owner: asked.owner, signal: asked.ended.signal };
  }
  throw new RequestFailure('login');
}

export function holds({ owner }: { owner: string }): boolean {
  return ownerOf(getPMO()) === owner;
}

/** Whether the server answers a plain read of the held session as it should. */
export async function sessionLives(): Promise<boolean> {
  try {
    const reply = await makeDirectRequest({ ...getProbe(), timeout: CONST.TEN_SECONDS });
    return decodeReply(reply, () => true);
  } catch (error) {
    if (error instanceof RequestFailure) return false;
    throw error;
  }
}
