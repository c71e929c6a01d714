/**
 * Logs in again when the server can't be reached or answers with errors: the session may have ended, or the
 * organization may have moved to another server. The log-in finds out.
 */
import { CONST } from '../../core/constants.ts';
import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { singleFlight } from '../../core/single-flight.ts';
import { isRecent } from '../../core/recent.ts';
import { BETWEEN_LOGINS } from '../../core/queue/access.ts';
import { isOnline, probeServer, onOnline, setReconnect } from '../../core/requests/online.ts';
import { isAnswer, type Verdict } from '../../core/requests/verdict.ts';

/** Works until the signal ends. `logIn` answers whether the server has accepted the user. */
export function regainServer(logIn: () => Promise<boolean>, signal: AbortSignal): void {
  let lostSince = 0;
  /** The last log-in, and what the server had answered before it. */
  let last: { readonly at: number; readonly verdict: Verdict } | undefined;

  const reconnect = singleFlight(async () => {
    if (isOnline()) return;
    const verdict = await probeServer();
    if (isAnswer(verdict)) return;
    const mayPass = verdict === 'no network' && isRecent(lostSince, CONST.HALF_MINUTE);
    const wasTried = last?.verdict === verdict && isRecent(last.at, BETWEEN_LOGINS);
    if (mayPass || wasTried || signal.aborted) return;
    last = { at: Date.now(), verdict };
    if (await logIn()) await probeServer();
  });

  onOnline((online) => {
    if (online) return;
    lostSince = Date.now();
    void reconnect();
  }, signal);
  pollUntilAborted(reconnect, signal);
  setReconnect(reconnect, signal);
}
