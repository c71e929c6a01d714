/**
 * A user's stay: the time from log-in to log-out. Its signal ends all that runs for the user: sending,
 * polling, loads and screens. A renewed session of the same user doesn't end it.
 */
import { getPMO, onSession, ownerOf } from './session.ts';

let current: AbortController | undefined;

/** Aborted while nobody is logged in. */
export function stay(): AbortSignal {
  return current?.signal ?? AbortSignal.abort();
}

/** Begins the stay of the current session's user, and ends that of the last one. */
export function beginStay(): AbortSignal {
  endStay();
  const controller = new AbortController();
  current = controller;
  const owner = ownerOf(getPMO());
  onSession((session) => {
    if (ownerOf(session) !== owner) controller.abort();
  }, controller.signal);
  return controller.signal;
}

export function endStay(): void {
  current?.abort();
}
