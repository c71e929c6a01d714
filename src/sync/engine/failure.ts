/** Why data did not get to the device, and how the user is told. */
import { STRINGS } from '../../core/strings/strings.ts';
import { StorageFailure } from '../../device/services.ts';

/** What could not be loaded, and the reply if there was one that couldn't be read. */
export class LoadFailure extends Error {
  override readonly name = 'LoadFailure';
  readonly subject: string;
  readonly unreadable: string | undefined;

  constructor(subject: string, unreadable: string | undefined, cause: unknown) {
    super(`Could not load ${subject}`, { cause });
    this.subject = subject;
    this.unreadable = unreadable;
  }
}

/** Whether a run was ended from outside: its user has left, or had enough of it. */
export function wasEnded(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}

/** Throws what is no failure of a load. */
export function describe(error: unknown): string {
  if (error instanceof StorageFailure) {
    return error.reason === 'full' ? STRINGS.NO_ROOM_FOR_DATA : STRINGS.BAD_RESPONSE;
  }
  if (!(error instanceof LoadFailure)) throw error;
  return error.unreadable === undefined
    ? STRINGS.CANT_ACCES + error.subject + STRINGS.CHECK_NETWORK_CONN
    : STRINGS.PROBLEM_ACCES + error.subject;
}
