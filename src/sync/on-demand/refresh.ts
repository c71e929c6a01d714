/**
 * One refresh that the user has asked for: it sends what waits, then has the modules load themselves.
 * It knows no screen. The user sees how far it is and can leave it at any time.
 */
import { nalert } from '../../core/strings/alerts.ts';
import { getCalls, hasCalls, hasCallsInstant, onQueue } from '../../core/queue/queue.ts';
import type { LoadFailure } from '../../core/reads/failure.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { loadersFor, type Refresh } from '../modules.ts';
import { countUnsent } from '../counters.ts';
import { tellLoadFailure, wasEnded } from '../engine/failure.ts';
import { pause, unlessEnded } from '../engine/pause.ts';
import { startRun, type Run, type Watcher } from '../engine/run.ts';
import { sayProgress, showRefreshing } from './banner.ts';
import { openNetwork } from './mode.ts';

export type Refreshed = 'refreshed' | 'cancelled' | 'failed';

export const EQUIPMENT = [
  { text: STRINGS.SYNC_EQ_MET, steps: ['loadEquipmentMetadata'] },
  { text: STRINGS.SYNC_UDF, steps: ['loadUDFLayout'] },
] as const satisfies readonly Refresh[];
export const CODES: Refresh = { text: STRINGS.GENERAL_CODES, steps: ['loadGeneralPurposeQRs'] };

const RETRY_SENDING = 1500;

export async function refresh(loads: readonly Refresh[]): Promise<Refreshed> {
  let text = '';
  let missed: LoadFailure | undefined;
  const watcher: Watcher = {
    progress({ done, total }) {
      if (total !== undefined) sayProgress(`${text} ${done}/${total}`);
    },
    missed: (failure) => (missed = failure),
  };
  const load = async (run: Run) => {
    const isSent = await sendAll(run.signal);
    for (const one of loads) {
      ({ text } = one);
      sayProgress(text);
      for (const loader of loadersFor(run, one.steps)) await loader(run);
    }
    return isSent;
  };
  try {
    const isSent = await showRefreshing((signal) =>
      openNetwork(() => startRun('ondemand', load, { signal, watcher })),
    );
    if (!isSent) await tellNotTaken();
    if (missed) await tellLoadFailure(missed);
    return 'refreshed';
  } catch (error) {
    if (wasEnded(error)) return 'cancelled';
    await tellLoadFailure(error);
    return 'failed';
  }
}

/** The first one holds up all others. */
async function tellNotTaken(): Promise<void> {
  const [first] = await getCalls();
  await nalert([STRINGS.SYNC_NOT_TAKEN, ...(first ? [sayRefusal(first)] : [])].join('\n\n'));
}

/**
 * Lets the queue send until no change waits. Answers whether all were sent: one that the server
 * doesn't take stays on the device, and doesn't keep the user from their data.
 */
async function sendAll(signal: AbortSignal): Promise<boolean> {
  const over = new AbortController();
  let most = 0;
  let isRefused = false;
  const tell = async () => {
    const left = await countUnsent();
    most = Math.max(most, left);
    if (left > 0 && !over.signal.aborted) {
      sayProgress(`${STRINGS.SYNC_UPLOADING}${most - left + 1}/${most}`);
    }
  };
  onQueue((news) => {
    isRefused ||= news.type === 'stopped' && !['offline', 'timeout'].includes(news.reason);
    void tell();
  }, over.signal);
  try {
    await tell();
    while (await unlessEnded(isLeft(), signal)) {
      if (isRefused) return false;
      await pause(RETRY_SENDING, signal);
    }
    return true;
  } finally {
    over.abort();
  }
}

async function isLeft(): Promise<boolean> {
  // Photos go out as well, but one that can't holds nothing up.
  await hasCalls(true);
  if (!(await hasCallsInstant())) return false;
  if (!(await getIsOnline())) throw new RequestFailure('offline');
  return true;
}
