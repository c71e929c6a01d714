/**
 * Keeps the lists of the user's own work up to date before they are opened: the user may be about to go down
 * to a basement. The lists are read in the background when the client starts, when the user comes back to it,
 * and when it is online again, but at most once in a polling interval. After them, missing data of other
 * kinds are loaded.
 */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { isRecent } from '../../core/recent.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { nalert } from '../../kit/dialogs.ts';
import { onForeground } from '../../kit/foreground.ts';
import { quietly } from '../engine/failure.ts';
import { ownLists } from '../modules.ts';
import { loadLacking } from './load-everything.ts';

let renewedAt = 0;
/** The user who was last told that their lists find no room here, and when. */
let warned: { readonly user?: AbortSignal; readonly at: number } = { at: 0 };

export async function renewOwnLists(): Promise<void> {
  const here = stay();
  renewedAt = Date.now();
  for (const renew of ownLists(getPMO())) {
    const timeout = new Promise((resolve) => {
      setTimeout(resolve, CONST.HALF_MINUTE);
    });
    // A slow list doesn't delay the next one: it goes on while that is read.
    const renewing = renew().catch((error: unknown) => {
      if (isStorageFull(error)) warn(here);
      throw error;
    });
    await Promise.race([quietly(renewing).catch(logError), timeout]);
    if (here.aborted) return;
    if (isOnline()) continue;
    // Offline: all of them are read when the client is online again.
    renewedAt = 0;
    return;
  }
}

/** Otherwise new work would be missing for as long as the disk is full, and nothing would say so. */
function warn(user: AbortSignal): void {
  if (user.aborted || (warned.user === user && isRecent(warned.at, CONST.ONE_DAY))) return;
  warned = { user, at: Date.now() };
  void nalert(STRINGS.NOT_CURRENT_FULL);
}

export function keepOwnLists(signal: AbortSignal): void {
  const look = () => {
    const interval = Math.max(getPMO().pollingInterval, 1) * CONST.ONE_MINUTE;
    if (!isRecent(renewedAt, interval)) void renewOwnLists().then(loadLacking);
  };
  onForeground(look, signal);
  onOnline((online) => online && look(), signal);
}
