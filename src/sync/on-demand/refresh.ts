/**
 * One refresh that the user has asked for: it sends what waits, then has the modules load themselves.
 * It knows no screen. The user sees how far it is and can leave it at any time.
 */
import { nalert } from '../../core/strings/alerts.ts';
import {
  getCalls,
  hasCallsInstant,
  isServerDeclining,
  onQueue,
  sendQuickly,
} from '../../core/queue/queue.ts';
import { RequestFailure, type Reason } from '../../core/requests/failure.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { inWords } from '../../kit/failures.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { loadersFor, type Refresh } from '../modules.ts';
import { countUnsent } from '../counters.ts';
import { tellLoadFailure, isAbortError } from '../engine/failure.ts';
import type { LoaderName } from '../engine/load-order.ts';
import { pause, raceAbort } from '../engine/pause.ts';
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
  /** The last failure of each kind of data that could not be had, or not all of it. */
  const missed = new Map<LoaderName, unknown>();
  const watcher: Watcher = {
    progress({ done, total }) {
      if (total !== undefined) sayProgress(`${text} ${done}/${total}`);
    },
  };
  const load = async (run: Run) => {
    // What is read before a change has arrived is no news: the server would offer the user their own.
    const isSent = await sendAll(run.signal);
    for (const one of loads) {
      ({ text } = one);
      sayProgress(text);
      const wanted = loadersFor(run).filter(([name]) => one.loaders.includes(name));
      for (const [name, loader] of wanted) {
        const part = run.part({
          isOptional: true,
          missed: (failure) => missed.set(name, failure),
        });
        await part.skipOnFailure(loader(part));
      }
    }
    // Photos that take long go on behind the screen.
    if (await hasCallsInstant(true)) keepSending();
    return isSent;
  };
  try {
    const isSent = await showRefreshing((signal) =>
      openNetwork(() => startRun('ondemand', load, { signal, watcher })),
    );
    if (!isSent) await tellNotTaken();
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

async function tellMissed(failures: readonly unknown[]): Promise<void> {
  const lines = new Set(failures.map((failure) => inWords(failure) ?? STRINGS.ERROR_TRY_AGAIN));
  await nalert([...lines, STRINGS.SYNC_MISSED].join('\n'));
}

/** The first one holds up all others. */
async function tellNotTaken(): Promise<void> {
  const [first] = await getCalls();
  await nalert([STRINGS.SYNC_NOT_TAKEN, ...(first ? [sayRefusal(first)] : [])].join('\n\n'));
}

/**
 * Lets the queue send until no change waits, and answers whether all were sent. Those behind one that the
 * server doesn't take go out once the queue knows whether it means that. A photo that takes long, and a
 * server that takes no changes, keep nobody from their data.
 */
async function sendAll(signal: AbortSignal): Promise<boolean> {
  const controller = new AbortController();
  let most = 0;
  let trouble: Reason | undefined;
  const tell = async () => {
    const left = await countUnsent();
    most = Math.max(most, left);
    if (left > 0 && !controller.signal.aborted) {
      sayProgress(`${STRINGS.SYNC_UPLOADING}${most - left + 1}/${most}`);
    }
  };
  onQueue((news) => {
    if (news.type === 'stopped') trouble = news.reason;
    void tell();
  }, controller.signal);
  try {
    await tell();
    for (;;) {
      // The queue tries a refused call again by itself.
      if (trouble !== 'refused') await raceAbort(sendQuickly(), signal);
      if (!(await hasCallsInstant())) return true;
      const mayGoOn = trouble === 'refused' && !isServerDeclining();
      const isLost = trouble === 'offline' || trouble === 'timeout';
      if (trouble && !mayGoOn && !isLost) return false;
      if (!(await getIsOnline())) throw new RequestFailure('offline');
      await pause(RETRY_SENDING, signal);
    }
  } finally {
    controller.abort();
  }
}
