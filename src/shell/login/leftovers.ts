/**
 * What earlier users have left unsent. It goes out under their own name, with the session that the
 * last of them had, before somebody else comes in; what can't go waits for its author.
 */
import { flushOldUser, getOldUsers } from '../../core/queue/user-switch.ts';
import { forgetToken, refreshPMO } from '../../core/session/session.ts';
import { countUnsent } from '../../sync/counters.ts';
import { openNetwork } from '../../sync/on-demand/mode.ts';

/** Answers the login name of one whose changes still wait. */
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
  // Without changes only a log-out may wait. One's own changes hold nobody back, and may be kept back.
  if (isOfOther || (await countUnsent()) === 0) await openNetwork(flushOldUser);
  showFlushing(false);
  if ((await countUnsent()) === 0) await forgetToken();
}
