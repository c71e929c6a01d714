/**
 * Gets back to a server that answers, but not as it should, or no more: it may not know the
 * session, and an organization may have moved. Where the user logs in they know.
 */
import { CONST } from '../../core/constants.ts';
import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { singleFlight } from '../../core/single-flight.ts';
import { isRecent } from '../../core/recent.ts';
import { BETWEEN_LOGINS } from '../../core/queue/access.ts';
import { isOnline, probeServer, onOnline, setReconnect } from '../../core/requests/online.ts';
import { isAnswer, type Verdict } from '../../core/requests/verdict.ts';

/** Until the signal ends. `logIn` answers whether the server has let the user in. */
export function regainServer(logIn: () => Promise<boolean>, signal: AbortSignal): void {
  let lostSince = 0;
  /** The last log-in, and why there was one. */
  let last: { readonly at: number; readonly verdict: Verdict } | undefined;

  const look = singleFlight(async () => {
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
    void look();
  }, signal);
  pollUntilAborted(look, signal);
  setReconnect(look, signal);
}
