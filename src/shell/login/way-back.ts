/**
 * Finds the way back to a server that answers, but not as it should, or no more: it may not know the
 * session, and an organization may have moved. Where the user logs in they know.
 */
import { CONST } from '../../core/constants.ts';
import { keepAsking } from '../../core/keep-asking.ts';
import { isOnline, lookAtServer, onOnline } from '../../core/requests/online.ts';
import { isAnswer } from '../../core/requests/verdict.ts';

/** Between two log-ins. */
const PAUSE = 3 * CONST.ONE_MINUTE;

/** Until the signal ends. `logIn` answers whether the server has let the user in. */
export function findWayBack(logIn: () => Promise<boolean>, signal: AbortSignal): void {
  let lostSince = 0;
  let loggedIn = 0;

  async function look(): Promise<void> {
    if (isOnline()) return;
    const verdict = await lookAtServer();
    if (isAnswer(verdict)) return;
    const now = Date.now();
    const isSilent = verdict === 'no network' && now - lostSince < CONST.HALF_MINUTE;
    if (isSilent || now - loggedIn < PAUSE || signal.aborted) return;
    loggedIn = now;
    if (await logIn()) await lookAtServer();
  }

  onOnline((online) => {
    if (online) return;
    lostSince = Date.now();
    void look();
  }, signal);
  keepAsking(look, signal);
}
