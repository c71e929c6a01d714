/**
 * The two modes of synchronization. In AUTO mode changes are sent and lists renewed by themselves. In
 * ON-DEMAND mode that happens only when the user asks for a refresh; until then the client polls how much has
 * changed.
 */
import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { setMode, type SyncMode } from '../../core/modes.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { poll } from './poll.ts';

/** Applies the user's mode, and each change of it, until they log out. */
export function synchronize(): void {
  const here = stay();
  let mode: SyncMode | undefined;
  let interval = 0;
  let polling = new AbortController();
  function applyMode(): void {
    const { syncMode, pollingInterval } = getPMO();
    if (here.aborted || (syncMode === mode && pollingInterval === interval)) return;
    if (syncMode !== mode) openOrClose();
    mode = syncMode;
    interval = pollingInterval;
    polling.abort();
    polling = new AbortController();
    if (mode === 'ON-DEMAND' && interval > 0) {
      void poll(AbortSignal.any([here, polling.signal]));
    }
  }
  onSession(applyMode, here);
  here.addEventListener('abort', () => {
    // Changes that the user has held back must not be sent after their log-out.
    setMode('keepsSending', undefined);
    networkUsers.clear();
    openOrClose();
  });
  applyMode();
  // While offline, this probes the server: without it, nothing would set the client online again.
  pollUntilAborted(async () => (isOnline() && navigator.onLine) || getIsOnline(true), here);
}

/** The running work that needs the network open. */
const networkUsers = new Set<symbol>();

/** Opens the network for as long as the work takes. */
export async function openNetwork<T>(work: () => Promise<T>): Promise<T> {
  const user = Symbol();
  networkUsers.add(user);
  openOrClose();
  try {
    return await work();
  } finally {
    networkUsers.delete(user);
    openOrClose();
  }
}

/**
 * Lets the queue send what waits now, such as large photos, while the network is closed to all else. What fails is
 * tried again, as in AUTO mode. What the user changes meanwhile isn't sent.
 */
export async function keepSending(): Promise<void> {
  const waiting = await getCalls();
  setMode('keepsSending', new Set(waiting.map(({ reqId }) => Number(reqId))));
}

function openOrClose(): void {
  setMode('stopSync', getPMO().syncMode === 'ON-DEMAND' && networkUsers.size === 0);
}
