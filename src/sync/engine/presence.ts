/**
 * From a user's log-in to their log-out. Whatever is loaded for them ends with it, and when another
 * user or server takes over; a renewed session of the same user changes nothing.
 */
import { getPMO, onSession, ownerOf } from '../../core/session/session.ts';

let gone = new AbortController();

/** The user of the held session is here from now on. */
export function arrive(): AbortSignal {
  leave();
  gone = new AbortController();
  const owner = ownerOf(getPMO());
  onSession((session) => {
    if (ownerOf(session) !== owner) leave();
  }, gone.signal);
  return gone.signal;
}

export function leave(): void {
  gone.abort();
}

export function presence(): AbortSignal {
  return gone.signal;
}
