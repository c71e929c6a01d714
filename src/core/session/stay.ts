/**
 * A user's stay, from log-in to log-out. Whatever runs for them ends with its signal: sending,
 * polling, loads and screens. A renewed session of the same user changes nothing.
 */
import { getPMO, onSession, ownerOf } from './session.ts';

let current: AbortController | undefined;

/** Aborted while nobody is logged in. */
export function stay(): AbortSignal {
  return current?.signal ?? AbortSignal.abort();
}

/** The user of the held session is here from now on, and whoever was here before is gone. */
export function beginStay(): AbortSignal {
  endStay();
  const begun = new AbortController();
  current = begun;
  const owner = ownerOf(getPMO());
  onSession((session) => {
    if (ownerOf(session) !== owner) begun.abort();
  }, begun.signal);
  return begun.signal;
}

export function endStay(): void {
  current?.abort();
}
