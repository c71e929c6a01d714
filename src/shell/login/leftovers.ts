/**
 * Unsent changes of earlier users. Before somebody else gets in, they are sent under their author's name,
 * with the last session on this device. What can't be sent waits until its author logs in again.
 */
import { flushOldUser, getOldUsers } from '../../core/queue/user-switch.ts';
import { forgetToken, refreshPMO } from '../../core/session/session.ts';
import { countUnsent } from '../../sync/counters.ts';
import { openNetwork } from '../../sync/on-demand/mode.ts';

/** Answers the log-in name of another user whose changes still wait, if there is one. */
export async function sendLeftovers(
  login: string,
  showFlushing: (isFlushing: boolean) => void,
): Promise<string | undefined> {
  if (await refreshPMO()) await sendWithLastSession(login, showFlushing);
  return (await getOldUsers(login))[0];
}

async function sendWithLastSession(
  login: string,
  showFlushing: (isFlushing: boolean) => void,
): Promise<void> {
  const isOfOther = (await getOldUsers(login, 'last')).length > 0;
  showFlushing(isOfOther);
  // The user needn't wait for their own changes, which ON-DEMAND mode may hold back. If there are no changes
  // at all, a log-out may still wait.
  if (isOfOther || (await countUnsent()) === 0) await openNetwork(flushOldUser);
  showFlushing(false);
  if ((await countUnsent()) === 0) await forgetToken();
}
