/**
 * The two ways of synchronizing. In AUTO mode writes go out and lists are renewed by themselves. In
 * ON-DEMAND mode the network stays closed to both until the user asks for a refresh; meanwhile the
 * server is asked how much has changed.
 */
import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { setMode, type SyncMode } from '../../core/modes.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { poll } from './poll.ts';

/** Keeps to the user's mode for as long as they stay. */
export function synchronize(): void {
  const here = stay();
  let mode: SyncMode | undefined;
  let interval = 0;
  let polling = new AbortController();
  function follow(): void {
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
  onSession(follow, here);
  here.addEventListener('abort', () => {
    // What they have kept back isn't sent behind them.
    setMode('keepsSending', false);
    atWork.clear();
    openOrClose();
  });
  follow();
  // Whoever wants to know when the network comes back listens to it; somebody has to look.
  pollUntilAborted(async () => (isOnline() && navigator.onLine) || getIsOnline(true), here);
}

/** All that needs the network open at the moment. */
const atWork = new Set<symbol>();

/** Opens the network for as long as the work takes. */
export async function openNetwork<T>(work: () => Promise<T>): Promise<T> {
  const mine = Symbol();
  atWork.add(mine);
  openOrClose();
  try {
    return await work();
  } finally {
    atWork.delete(mine);
    openOrClose();
  }
}

let sending: Promise<unknown> | undefined;

/** Has the queue go on with what takes long. The network is closed to all else meanwhile. */
export function keepSending(): void {
  setMode('keepsSending', true);
  sending ??= hasCalls(true).finally(() => {
    sending = undefined;
    setMode('keepsSending', false);
  });
}

function openOrClose(): void {
  setMode('stopSync', getPMO().syncMode === 'ON-DEMAND' && atWork.size === 0);
}
