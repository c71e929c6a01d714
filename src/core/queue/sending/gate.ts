/** Whether anything may be sent now, and when an answer is no longer worth waiting for. */
import { modes, onMode } from '../../modes.ts';
import { RequestFailure, type Reason } from '../../requests/failure.ts';
import { getPMO } from '../../session/session.ts';

/** Throws while the user has switched sending off. */
export function checkGate(): void {
  const reason = whyClosed();
  if (reason) throw new RequestFailure(reason);
}

function whyClosed(mayGo = modes.keepsSending !== undefined): Reason | undefined {
  if (modes.emulatedOffline) return 'offline';
  const isClosed = modes.stopSync && !mayGo;
  return isClosed && getPMO().syncMode === 'ON-DEMAND' ? 'held' : undefined;
}

/**
 * The only calls that may be sent, by their numbers; undefined for all. While photos are sent in the background
 * after a refresh, what the user has changed since waits for the next one.
 */
export const onlyCalls = () => (modes.stopSync ? modes.keepsSending : undefined);

/**
 * For the call with this number: aborts with the first signal, when the user switches sending off, and when the
 * network is back after a loss: a request from before that will hardly be answered. The second signal says that nobody
 * waits any more.
 */
export function abortWhenHopeless(
  number: number,
  over: AbortSignal,
  signal: AbortSignal,
): AbortSignal {
  const hopeless = new AbortController();
  let wasOffline = false;
  addEventListener('offline', () => (wasOffline = true), { signal });
  addEventListener(
    'online',
    () => {
      if (wasOffline) hopeless.abort(new RequestFailure('offline'));
    },
    { signal },
  );
  onMode(() => {
    const reason = whyClosed(modes.keepsSending?.has(number) ?? false);
    if (reason) hopeless.abort(new RequestFailure(reason));
  }, signal);
  return AbortSignal.any([over, hopeless.signal]);
}
