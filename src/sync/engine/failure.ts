/** How the user is told why data did not get to the device. */
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline } from '../../core/requests/online.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tellFailure } from '../../kit/failures.ts';

/** Whether a run was ended from outside: its user has left, or had enough of it. */
export function isAbortError(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}

/** `offline` says that it takes a network. */
export async function tellLoadFailure(
  error: unknown,
  offline: string = STRINGS.RELOAD_DATA_ONLINE2,
): Promise<void> {
  // One request may fail while others are answered.
  const isOffline = error instanceof RequestFailure && error.reason === 'offline' && !isOnline();
  if (isOffline) await nalert(offline);
  else await tellFailure(error);
}

/** For what nobody has asked for: what can't be had now, or has no room, comes at another time. */
export async function quietly(reading: Promise<unknown>): Promise<void> {
  try {
    await reading;
  } catch (error) {
    if (!(error instanceof RequestFailure) && !isAbortError(error) && !isStorageFull(error))
      throw error;
  }
}
