/** Handles failed loads: with an alert where the user has asked for the data, silently otherwise. */
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline } from '../../core/requests/online.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { isAbortError, tellFailure } from '../../kit/failures.ts';

/** Shows the user why a load has failed. `offline` is the text for a missing network. */
export async function tellLoadFailure(
  error: unknown,
  offline: string = STRINGS.RELOAD_DATA_ONLINE2,
): Promise<void> {
  // A single request can fail without a reply although the client is online.
  const isOffline = error instanceof RequestFailure && error.reason === 'offline' && !isOnline();
  if (isOffline) await nalert(offline);
  else await tellFailure(error);
}

/** For data that nobody waits for: expected failures are ignored, since the data are loaded again later. */
export async function quietly(loading: Promise<unknown>): Promise<void> {
  try {
    await loading;
  } catch (error) {
    if (!(error instanceof RequestFailure) && !isAbortError(error) && !isStorageFull(error))
      throw error;
  }
}
