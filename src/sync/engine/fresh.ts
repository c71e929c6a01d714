/**
 * Decides when a list or a record is read from the server, and keeps what is on screen up to date. As a rule
 * nothing is read while changes are unsent, since the reply would lack them, nor in ON-DEMAND mode before the
 * user asks for a refresh. Data that aren't on the device yet are always read.
 */
import { CONST } from '../../core/constants.ts';
import { modes } from '../../core/modes.ts';
import {
  hasCallsLeft,
  isServerDeclining,
  isReadTooEarly,
  onQueue,
} from '../../core/queue/queue.ts';
import { isRecent } from '../../core/recent.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { hasKV } from '../../core/store/store.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import { isAbortError } from '../../kit/failures.ts';
import { painted } from '../../kit/painted.ts';
import { onForeground } from '../../kit/foreground.ts';
import { startRun, type Run } from './run.ts';

/** The lists that are being read, and when each was last read. */
const reading = new Map<string, { readonly done: Promise<void>; readonly generation: number }>();
const lastRead = new Map<string, number>();
/** Goes up whenever all lists become invalid. A list whose reading began before that is read again. */
let generation = 0;
function invalidateAll(): void {
  generation += 1;
  lastRead.clear();
}
// Anything may have changed while the client was offline.
onOnline((online) => {
  if (online) invalidateAll();
});
// The stored lists still show the change that was refused or deleted, and lack the task that was made.
onQueue((event) => {
  const { type } = event;
  if (type === 'refused' || type === 'deleted' || (type === 'sent' && event.makesTask)) {
    invalidateAll();
  }
});

/** Has these lists read again at the next occasion, however recent they are. */
export function invalidateLists(...keys: readonly string[]): void {
  for (const key of keys) {
    lastRead.delete(key);
    const running = reading.get(key);
    // The reply that is on its way may already be out of date.
    if (running) reading.set(key, { ...running, generation: -1 });
  }
}

/**
 * Invalidates a list whenever a change of one of its records was sent: colleagues may have changed the
 * record, too, and the server gives it only with its list. The records are recognized by their key's prefix.
 */
export function invalidateAfterSend(
  recordKey: (id: string) => string,
  listKey: () => string,
): void {
  onQueue((event) => {
    if (event.type === 'sent' && event.recordKey?.startsWith(recordKey('')))
      invalidateLists(listKey());
  });
}

export interface RenewOptions {
  /**
   * Reads it in ON-DEMAND mode, too, and while changes are unsent: for data that users look up but hardly
   * ever change. Values with unsent changes aren't overwritten.
   */
  readonly always?: boolean;
  /** The user has asked for it: it is read in ON-DEMAND mode, too, and however recent it is. */
  readonly isAskedFor?: boolean;
  /** Whether the list is on the device, if that can't be seen by its key. */
  readonly isStored?: boolean;
}

/**
 * Reads the list that is stored under the key again, at most once in a polling interval; a missing list is
 * always read. The read goes on when the user leaves the page, and calls made meanwhile share it. Without a
 * network nothing happens.
 *
 *     await renewList(templatesKey(), loadTemplates, { always: true });
 */
export async function renewList(
  key: string,
  read: (run: Run) => Promise<unknown>,
  options: RenewOptions = {},
): Promise<void> {
  if (!(await isDue(key, options))) return;
  const running = reading.get(key);
  if (running?.generation === generation) return running.done;
  const begin = () => readList(key, read);
  const done = (running ? running.done.then(begin, begin) : begin()).finally(() => {
    if (reading.get(key)?.done === done) reading.delete(key);
  });
  reading.set(key, { done, generation });
  return done;
}

async function isDue(
  key: string,
  { always, isAskedFor, isStored }: RenewOptions,
): Promise<boolean> {
  if (!(isStored ?? (await hasKV(key)))) return true;
  const interval = getPMO().pollingInterval * CONST.ONE_MINUTE;
  const wasRead = isRecent(lastRead.get(key) ?? 0, interval);
  // In ON-DEMAND mode a refresh reads the lists itself.
  const isLeftToRefresh = getPMO().syncMode === 'ON-DEMAND' && !always;
  if (!isAskedFor && (wasRead || isLeftToRefresh)) return false;
  if (always || isServerDeclining() || !(await hasCallsLeft())) return true;
  if (isAskedFor) throw new RequestFailure('pending');
  return false;
}

async function readList(key: string, read: (run: Run) => Promise<unknown>): Promise<void> {
  const started = Date.now();
  const startedIn = generation;
  let isReliable = true;
  const controller = new AbortController();
  // A phone that sleeps stops the request's timer, and its reply never arrives: a new request is needed.
  onForeground(() => {
    if (isRecent(started, CONST.FIVE_MINUTES)) return;
    invalidateLists(key);
    controller.abort();
  }, controller.signal);
  try {
    const watcher = { doubted: () => (isReliable = false) };
    await startRun('list', read, { signal: controller.signal, watcher });
    const isCurrent = startedIn === generation && reading.get(key)?.generation === generation;
    if (isReliable && isCurrent) lastRead.set(key, started);
  } catch (error) {
    const isOffline = error instanceof RequestFailure && error.reason === 'offline';
    if (!isOffline && !isAbortError(error)) throw error;
  } finally {
    controller.abort();
  }
}

interface RecordOptions extends Pick<RenewOptions, 'always' | 'isAskedFor'> {
  /** A record that isn't on the device yet is always read. */
  readonly isStored: boolean;
  readonly signal?: AbortSignal;
}

/** Reads one record from the server. */
export async function renewRecord<T>(
  read: (run: Run) => Promise<T>,
  { isStored, always, isAskedFor, signal }: RecordOptions,
): Promise<T> {
  const mayWait = isStored && !always;
  if (mayWait && ((isClosed() && !isAskedFor) || (await isReadTooEarly()))) {
    throw new RequestFailure('pending');
  }
  return startRun('record', read, signal ? { signal } : {});
}

/** Whether no record may be read until the user asks for a refresh. */
function isClosed(): boolean {
  return modes.stopSync && getPMO().syncMode === 'ON-DEMAND';
}

/**
 * Calls `renew` now, and again until the signal aborts: when the client is online again, when the user comes
 * back to it, and when all unsent changes were sent. With `isAbout`, only changes of records whose key it
 * accepts count; without it, all but photos, which no list shows. Resolves after the first call. If the server
 * or the disk fails, nothing changes on screen.
 */
export async function keepFresh(
  renew: () => Promise<unknown>,
  signal: AbortSignal,
  isAbout?: (key: string) => boolean,
): Promise<void> {
  let isDue = true;
  let renewedAt = 0;
  async function runRenew(): Promise<void> {
    isDue = false;
    renewedAt = Date.now();
    try {
      await renew();
    } catch (error) {
      isDue = true;
      const isExpected =
        error instanceof RequestFailure || isStorageFull(error) || isAbortError(error);
      if (!isExpected && !signal.aborted) throw error;
    }
  }
  onQueue((event) => {
    if ('recordKey' in event) {
      isDue ||= isAbout
        ? [event.recordKey ?? '', ...(event.referencedBy ?? [])].some(isAbout)
        : !event.photo;
    }
    if (event.type === 'drained' && isDue) void runRenew();
  }, signal);
  onOnline((online) => {
    if (online) void runRenew();
  }, signal);
  // Some users switch to the client several times a minute.
  onForeground(() => {
    if (!isRecent(renewedAt, CONST.ONE_MINUTE)) void runRenew();
  }, signal);
  // The stored data are shown first.
  await painted();
  if (!signal.aborted) await runRenew();
}
