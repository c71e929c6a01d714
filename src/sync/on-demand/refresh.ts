/**
 * One refresh that the user has asked for: it sends what waits, then has the modules load themselves.
 * It knows no screen. The user sees how far it is and can leave it at any time.
 */
import { nalert } from '../../core/strings/alerts.ts';
import { hasCalls, hasCallsInstant, onQueue } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { loadersFor, type Refresh } from '../modules.ts';
import { countUnsent } from '../counters.ts';
import { describe, wasEnded } from '../engine/failure.ts';
import { pause, unlessEnded } from '../engine/pause.ts';
import { startRun, type Run, type Watcher } from '../engine/run.ts';
import { say, showRefreshing } from './banner.ts';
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
  const watcher: Watcher = {
    progress({ done, total }) {
      if (total !== undefined) say(`${text} ${done}/${total}`);
    },
  };
  const load = async (run: Run) => {
    await sendAll(run.signal);
    for (const one of loads) {
      ({ text } = one);
      say(text);
      for (const loader of loadersFor(run, one.steps)) await loader(run);
    }
  };
  try {
    await showRefreshing((signal) =>
      openNetwork(() => startRun('ondemand', load, { signal, watcher })),
    );
    return 'refreshed';
  } catch (error) {
    if (wasEnded(error)) return 'cancelled';
    await nalert(error instanceof RequestFailure ? STRINGS.RELOAD_DATA_ONLINE2 : describe(error));
    return 'failed';
  }
}

/** Lets the queue send until no change waits. One that the server refuses holds it up until the user cancels. */
async function sendAll(signal: AbortSignal): Promise<void> {
  const sent = new AbortController();
  let most = 0;
  const tell = async () => {
    const left = await countUnsent();
    most = Math.max(most, left);
    if (left > 0 && !sent.signal.aborted) {
      say(`${STRINGS.SYNC_UPLOADING}${most - left + 1}/${most}`);
    }
  };
  onQueue(() => void tell(), sent.signal);
  try {
    await tell();
    while (await unlessEnded(isLeft(), signal)) await pause(RETRY_SENDING, signal);
  } finally {
    sent.abort();
  }
}

async function isLeft(): Promise<boolean> {
  // Photos go out as well, but one that can't holds nothing up.
  await hasCalls(true);
  if (!(await hasCallsInstant())) return false;
  if (!(await getIsOnline())) throw new RequestFailure('offline');
  return true;
}
