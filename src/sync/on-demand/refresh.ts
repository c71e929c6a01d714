/**
 * Runs a refresh that the user has asked for: sends the unsent changes, then loads the data of the modules.
 * The user sees the progress and can cancel at any time.
 */
import { nalert } from '../../kit/dialogs.ts';
import { modes } from '../../core/modes.ts';
import {
  getCalls,
  hasCalls,
  hasCallsInstant,
  isServerDeclining,
  onQueue,
  sendQuickly,
} from '../../core/queue/queue.ts';
import { RequestFailure, type Reason } from '../../core/requests/failure.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { inWords, isAbortError } from '../../kit/failures.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { dataModules, loadersFor, type DataModule, type Refresh } from '../modules.ts';
import { countUnsent, refreshCounters, waiting } from '../counters.ts';
import { tellLoadFailure } from '../engine/failure.ts';
import type { LoaderName } from '../engine/load-order.ts';
import { raceAbort } from '../../core/race-abort.ts';
import { stay } from '../../core/session/stay.ts';
import { pause } from '../engine/pause.ts';
import { startRun, type Run, type Watcher } from '../engine/run.ts';
import { loadMissed } from '../login/load-everything.ts';
import { sayProgress, showRefreshing } from './banner.ts';
import { openNetwork, keepSending } from './mode.ts';

export type Refreshed = 'refreshed' | 'cancelled' | 'failed';

export const EQUIPMENT = [
  { text: STRINGS.SYNC_EQ_MET, loaders: ['loadEquipmentMetadata'] },
  { text: STRINGS.SYNC_UDF, loaders: ['loadUDFLayout'] },
] as const satisfies readonly Refresh[];
export const CODES: Refresh = { text: STRINGS.GENERAL_CODES, loaders: ['loadGeneralPurposeQRs'] };

const RETRY_SENDING = 1500;

export async function refresh(loads: readonly Refresh[]): Promise<Refreshed> {
  let text = '';
  /** The last failure of each loader that has failed, if only in part. */
  const missed = new Map<LoaderName, unknown>();
  const watcher: Watcher = {
    progress({ done, total }) {
      if (total !== undefined) sayProgress(`${text} ${done}/${total}`);
    },
  };
  const load = async (run: Run) => {
    // The user may just have found a network. On a slow one they see already that they wait.
    const isReachable = await raceAbort(getIsOnline(!isOnline()), run.signal);
    if (!isReachable) throw new RequestFailure('offline');
    // Changes go first: otherwise the server would count them as new data for this user.
    const isSent = await sendAll(run.signal);
    const late = await modulesWithUnsent();
    for (const one of loads) {
      ({ text } = one);
      sayProgress(text);
      const wanted = loadersFor(run).filter(([name]) => one.loaders.includes(name));
      for (const [name, loader] of wanted) {
        const part = run.part({
          isOptional: true,
          missed: (failure) => missed.set(name, failure),
        });
        // A loader may be probing the server when the user cancels.
        await raceAbort(part.skipOnFailure(loader(part)), run.signal);
      }
    }
    if (await hasCallsInstant(true)) await keepSending();
    void sendPhotos(late);
    return isSent;
  };
  try {
    const isSent = await showRefreshing((signal) =>
      openNetwork(() => startRun('ondemand', load, { signal, watcher })),
    );
    if (!isSent) await tellNotSent();
    if (missed.size > 0) {
      void loadMissed([...missed.keys()]);
      await tellMissed([...missed.values()]);
    }
    return 'refreshed';
  } catch (error) {
    if (isAbortError(error)) return 'cancelled';
    await tellLoadFailure(error);
    return 'failed';
  }
}

/** Those whose changes the server counts. */
async function modulesWithUnsent(): Promise<readonly DataModule[]> {
  const counters = await refreshCounters();
  return dataModules().filter((one) => one.lists && waiting(counters, one).uploads > 0);
}

/**
 * Sends large photos in the background. The server counts each as new data for this user, so the lists of these
 * modules are read once more after the last one.
 */
async function sendPhotos(modules: readonly DataModule[]): Promise<void> {
  const signal = stay();
  await hasCalls(true);
  // What the user has changed since waits for the next refresh.
  const isLeft = (await getCalls()).some(({ reqId }) => modes.keepsSending?.has(Number(reqId)));
  if (isLeft || signal.aborted) return;
  await loadMissed(modules.flatMap(({ refresh: { loaders } }) => loaders));
}

async function tellMissed(failures: readonly unknown[]): Promise<void> {
  const lines = new Set(failures.map((failure) => inWords(failure) ?? STRINGS.ERROR_TRY_AGAIN));
  await nalert([...lines, STRINGS.SYNC_MISSED].join('\n'));
}

/** Names the first call, since it blocks all others. */
async function tellNotSent(): Promise<void> {
  const [first] = await getCalls();
  await nalert([STRINGS.SYNC_NOT_TAKEN, ...(first ? [sayRefusal(first)] : [])].join('\n\n'));
}

/**
 * Waits until the queue has sent all changes; false if some can't be sent now. If the server refuses a call,
 * the queue sends the next ones after a few tries. Large photos aren't waited for, nor a server that refuses
 * all changes: the user gets their data all the same.
 */
async function sendAll(signal: AbortSignal): Promise<boolean> {
  const controller = new AbortController();
  let most = 0;
  let trouble: Reason | undefined;
  const showProgress = async () => {
    const unsent = await countUnsent();
    most = Math.max(most, unsent);
    if (unsent > 0 && !controller.signal.aborted) {
      sayProgress(`${STRINGS.SYNC_UPLOADING}${most - unsent + 1}/${most}`);
    }
  };
  onQueue((event) => {
    if (event.type === 'stopped') trouble = event.reason;
    void showProgress();
  }, controller.signal);
  try {
    await showProgress();
    for (;;) {
      // The queue repeats a refused call by itself.
      if (trouble !== 'refused') await raceAbort(sendQuickly(), signal);
      if (!(await hasCallsInstant())) return true;
      const mayGoOn = trouble === 'refused' && !isServerDeclining();
      const isLost = trouble === 'offline' || trouble === 'timeout';
      if (trouble && !mayGoOn && !isLost) return false;
      if (!(await raceAbort(getIsOnline(), signal))) throw new RequestFailure('offline');
      await pause(RETRY_SENDING, signal);
    }
  } finally {
    controller.abort();
  }
}
