/**
 * Keeps the lists of the user's own work at hand although they haven't opened them: they may be about
 * to go down to a basement. They are renewed behind the menu when the client starts, and when the user
 * comes back to it or the network does, at most once in a polling interval. Whatever else the device still
 * lacks comes after them.
 */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { isRecent } from '../../core/recent.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { onReturn } from '../../kit/return.ts';
import { quietly } from '../engine/failure.ts';
import { ownLists } from '../modules.ts';
import { loadLacking } from './load-everything.ts';

let renewed = 0;

export async function renewOwnLists(): Promise<void> {
  const here = stay();
  renewed = Date.now();
  for (const renew of ownLists(getPMO())) {
    const enough = new Promise((resolve) => {
      setTimeout(resolve, CONST.HALF_MINUTE);
    });
    // One that the server is slow with goes on beside the next.
    await Promise.race([quietly(renew()).catch(logError), enough]);
    if (here.aborted) return;
    if (isOnline()) continue;
    // They come with the network.
    renewed = 0;
    return;
  }
}

export function keepOwnLists(signal: AbortSignal): void {
  const look = () => {
    const interval = Math.max(getPMO().pollingInterval, 1) * CONST.ONE_MINUTE;
    if (!isRecent(renewed, interval)) void renewOwnLists().then(loadLacking);
  };
  onReturn(look, signal);
  onOnline((online) => online && look(), signal);
}
