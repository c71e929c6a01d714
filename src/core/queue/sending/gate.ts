/** Whether anything may go out, and for how long an answer to it is worth waiting for. */
import { modes, onMode } from '../../modes.ts';
import { RequestFailure, type Reason } from '../../requests/failure.ts';
import { getPMO } from '../../session/session.ts';

/** Fails while the user lets nothing out. */
export function checkGate(): void {
  const reason = whyClosed();
  if (reason) throw new RequestFailure(reason);
}

function whyClosed(): Reason | undefined {
  if (modes.emulatedOffline) return 'offline';
  const isClosed = modes.stopSync && !modes.keepsSending;
  return isClosed && getPMO().syncMode === 'ON-DEMAND' ? 'held' : undefined;
}

interface Wait {
  readonly signal: AbortSignal;
  /** For whoever waits no more. */
  end(): void;
}

/**
 * Ends with the other signal, when the user closes the network, and when the network is back after a
 * loss: what was sent before it will hardly be answered any more.
 */
export function abortWhenHopeless(over: AbortSignal): Wait {
  const hopeless = new AbortController();
  const done = new AbortController();
  const { signal } = done;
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
    const reason = whyClosed();
    if (reason) hopeless.abort(new RequestFailure(reason));
  }, signal);
  return { signal: AbortSignal.any([over, hopeless.signal]), end: () => done.abort() };
}
