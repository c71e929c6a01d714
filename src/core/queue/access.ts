/**
 * For whom the queue keeps and sends. Nothing of a user goes out in a run before the server has
 * accepted their login in this run, nor with the token of anybody else.
 */
import { RequestFailure } from '../requests/failure.ts';
import { getPMO, ownerOf } from '../session/session.ts';

export interface User {
  /** The name that they log in with. */
  readonly login: string;
  /** Logs them in once more and renews the session; false when that was not possible. */
  readonly logIn: () => Promise<boolean>;
}

interface Access extends User {
  readonly owner: string;
  accepted: boolean;
}

let access: Access | undefined;

/** The user of the held session, from now on. */
export function open(user: User): void {
  access = { ...user, owner: ownerOf(getPMO()), accepted: false };
}

export function setAccepted(accepted: boolean): void {
  if (access) access.accepted = accepted;
}

/** Whose calls are kept now. */
export function currentUser(): { owner: string; login: string } {
  if (!access || !holds(access)) throw new Error('Nobody is logged in whose write could be kept.');
  return access;
}

/** The owner whose calls may go out, once their login is accepted. */
export async function authorize(): Promise<string> {
  const asked = access;
  if (asked && holds(asked)) {
    if (!asked.accepted && (await asked.logIn())) asked.accepted = true;
    if (asked.accepted && holds(asked)) return asked.owner;
  }
  throw new RequestFailure('login');
}

export function holds({ owner }: { owner: string }): boolean {
  return ownerOf(getPMO()) === owner;
}
