/**
 * A run reads data from the server and stores them. Loads, lists and single records all use one. Its kind
 * decides how often a failed request is repeated, and whether the run waits while the server can't be
 * reached. Stored data never overwrite changes that the user has made since the run began. A log-out aborts
 * the run.
 *
 *     await startRun('list', async (run) => {
 *       const { value, text } = await run.read(getMyWorkOrders(true), 'Work Orders.', decodeList);
 *       await run.store([[key, text]]);
 *     });
 */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { pMap } from '../../core/p-map.ts';
import {
  beginRead,
  makeUpdateRequest,
  storeUnlessWritten,
  type Group,
} from '../../core/reads/reads.ts';
import { getUrlBase, type RequestProps } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline, probeServer } from '../../core/requests/online.ts';
import type { Reply } from '../../core/requests/reply.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import type { Fields } from '../../core/text/decode.ts';
import { recordFailure } from './failure-log.ts';
import { limitConcurrency } from './limit-concurrency.ts';
import { pause } from './pause.ts';
import { readWithRetries } from './read-with-retries.ts';

interface Policy {
  /**
   * Waits while the server can't be reached, and probes it every so many milliseconds; by default, it fails.
   */
  readonly probeInterval?: number;
  /** Loads all data again, also those that haven't changed. */
  readonly anew?: boolean;
  /** How often a request is sent until its failure is final. */
  readonly tries?: number;
}

const POLICIES = {
  first: { probeInterval: CONST.FIVE_SECONDS },
  resync: { probeInterval: CONST.FIVE_SECONDS, anew: true },
  upgrade: { probeInterval: CONST.HALF_MINUTE },
  background: { probeInterval: CONST.HALF_MINUTE },
  ondemand: {},
  reload: { anew: true },
  list: {},
  record: { tries: 1 },
  poll: { tries: 1 },
} as const satisfies Record<string, Policy>;

export type RunKind = keyof typeof POLICIES;

/** Small runs, which only read what is on screen. All others are loads. */
const SCREEN_RUNS: readonly RunKind[] = ['list', 'record', 'poll'];
let runningLoads = 0;

export function isLoading(): boolean {
  return runningLoads > 0;
}

export interface Progress {
  readonly text: string;
  readonly done?: number;
  readonly total?: number;
}

export interface Watcher {
  progress?(progress: Progress): void;
  /** Called when the run begins to wait for the server, and when it goes on. */
  waiting?(waiting: boolean): void;
  /** Called when some data couldn't be loaded and were skipped. */
  missed?(failure: unknown): void;
  /** Called when a reply can't be relied on, see `Run.doubt`. */
  doubted?(): void;
}

/** One of several kinds of data that a run loads. */
interface RunPart extends Pick<Watcher, 'progress' | 'missed'> {
  /**
   * Whoever waits for it can do without, or ask again. So a reply that doesn't begin within half a minute is a failure.
   */
  readonly isOptional?: boolean;
  /**
   * Low for one of many records. Browsers send only six requests at a time to some servers: on a slow network,
   * whatever the user waits for would time out behind them.
   */
  readonly priority?: 'low';
}

export interface Run {
  readonly kind: RunKind;
  readonly anew: boolean;
  readonly session: Session;
  readonly signal: AbortSignal;
  /** When this part of the run has sent its last request, by `performance.now()`. */
  readonly asked: number;
  progress(text: string, done?: number, total?: number): void;
  /** The same run, for one of its parts. */
  part(part: RunPart): Run;
  /** Reports that a reply may be wrong, such as an empty list: it is read again at the next occasion. */
  doubt(): void;
  /** Resolves when the client is online. */
  reachServer(): Promise<void>;
  /**
   * Sends a request, again if it fails, and decodes the reply. `decode` returns undefined for a reply of the
   * wrong shape. `subject` names the data for the user if all tries fail.
   */
  read<T>(
    request: RequestProps,
    subject: string,
    decode: (fields: Fields) => T | undefined,
  ): Promise<Reply<T>>;
  /**
   * Waits for the work, and goes on if it fails: by a fault of our own, or because the server can't give
   * these data although it works otherwise. The failure is logged for the support.
   */
  skipOnFailure(work: Promise<unknown>): Promise<void>;
  /**
   * Does the work for all elements and shows the progress, with at most eighteen requests of the run at a
   * time. Elements that fail are skipped, and so are the remaining ones once the server no longer replies in
   * time.
   */
  each<T>(
    doing: string,
    elements: readonly T[],
    work: (element: T, index: number) => Promise<unknown>,
  ): Promise<void>;
  /**
   * Stores loaded data in one transaction. A group of values is left out if the user has changed one of them
   * since the run began.
   */
  store(...groups: readonly Group[]): Promise<void>;
}

/** Runs the work for the current user. It is aborted by the signal, or when they log out. */
export async function startRun<T>(
  kind: RunKind,
  work: (run: Run) => Promise<T>,
  { signal, watcher = {} }: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<T> {
  const session = getPMO();
  const { probeInterval, anew = false, tries = CONST.RETRY }: Policy = POLICIES[kind];
  const controller = new AbortController();
  const runSignal = AbortSignal.any([stay(), controller.signal, ...(signal ? [signal] : [])]);

  /** Which of the user's changes the replies may lack. */
  let lacking: ReturnType<typeof beginRead> | undefined;
  /** Shared by all parts that wait for the server. */
  let waitingForServer: Promise<void> | undefined;
  async function waitForServer(): Promise<void> {
    watcher.waiting?.(true);
    while (!(await getIsOnline(true))) await pause(probeInterval ?? CONST.FIVE_SECONDS, runSignal);
    watcher.waiting?.(false);
    waitingForServer = undefined;
  }

  /** Whether the server accepts a probe. A run that can wait does so until the server can be reached. */
  async function serverWorks(): Promise<boolean> {
    const verdict = await probeServer();
    const isAway = verdict === 'no network' || verdict === 'trouble';
    if (!probeInterval || !isAway) return verdict === 'accepted';
    await (waitingForServer ??= waitForServer());
    return serverWorks();
  }

  const send = limitConcurrency(CONST.ASYNC_LIMIT);
  const runOf = (part: RunPart, asked = 0): Run => {
    const run: Run = {
      kind,
      anew,
      session,
      signal: runSignal,
      get asked() {
        return asked;
      },
      progress(text, done, total) {
        part.progress?.({
          text,
          ...(done !== undefined && total !== undefined && { done, total }),
        });
      },
      part: (changes) => runOf({ ...part, ...changes }, asked),
      doubt: () => watcher.doubted?.(),
      async reachServer() {
        if (!(await getIsOnline())) await (waitingForServer ??= waitForServer());
      },
      async read(request, subject, decode) {
        await (lacking ??= beginRead());
        const ask = () => {
          asked = performance.now();
          // The organization may have moved to another server since the run began.
          const url = request.url.replace(getUrlBase(session), getUrlBase());
          const limit = part.isOptional && { firstByteTimeout: CONST.HALF_MINUTE };
          const rank = part.priority && { priority: part.priority };
          return makeUpdateRequest({ ...request, ...limit, ...rank, url }, runSignal);
        };
        return readWithRetries(ask, decode, {
          subject,
          tries,
          signal: runSignal,
          send,
          ...(probeInterval && { reachServer: () => run.reachServer() }),
          onRetry: (attempt) => run.progress(`Retry attempt ${attempt}`),
        });
      },
      async skipOnFailure(work) {
        try {
          await work;
        } catch (error) {
          runSignal.throwIfAborted();
          if (isStorageFull(error)) throw error;
          if (!(error instanceof RequestFailure)) logError(error);
          else if (!(await serverWorks())) throw error;
          part.missed?.(error);
          await recordFailure(error);
        }
      },
      each: (doing, elements, work) => doEach(run, doing, elements, work),
      async store(...groups) {
        const changes = await (lacking ??= beginRead());
        // After a log-out, keys that depend on the user may already be those of another one.
        runSignal.throwIfAborted();
        await storeUnlessWritten(changes, ...groups);
      },
    };
    return run;
  };
  const isLoad = !SCREEN_RUNS.includes(kind);
  const run = runOf({ ...watcher, ...(isLoad && { priority: 'low' }) });
  if (isLoad) runningLoads += 1;
  try {
    return await work(run);
  } finally {
    if (isLoad) runningLoads -= 1;
    controller.abort();
  }
}

/** Described in `Run`. */
async function doEach<T>(
  run: Run,
  doing: string,
  elements: readonly T[],
  work: (element: T, index: number) => Promise<unknown>,
): Promise<void> {
  let done = 0;
  let lastSuccess = 0;
  /** An element has timed out, and no other was done during that time. */
  let isUnresponsive = false;
  async function doOne(element: T, index: number): Promise<void> {
    const started = performance.now();
    try {
      await work(element, index);
      lastSuccess = performance.now();
    } catch (error) {
      const isTimeout = error instanceof RequestFailure && error.reason === 'timeout';
      isUnresponsive ||= isTimeout && lastSuccess < started;
      throw error;
    }
  }
  await pMap(
    elements,
    async (element, index) => {
      // The remaining elements would time out, too, and delay all other requests.
      if (!isUnresponsive) await run.skipOnFailure(doOne(element, index));
      done += 1;
      run.progress(doing, done, elements.length);
    },
    CONST.ASYNC_LIMIT,
    run.signal,
  );
}
