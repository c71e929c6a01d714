/**
 * Keeps what is on screen as new as the server has it, and alone decides when a list or a
 * record is read. As a rule nothing is asked while unsent changes wait, which the answer would lack,
 * nor in ON-DEMAND mode before the user asks for a refresh. What the device lacks always is.
 */
import { CONST } from '../../core/constants.ts';
import { modes } from '../../core/modes.ts';
import { hasCalls, isServerDeclining, isReadTooEarly, onQueue } from '../../core/queue/queue.ts';
import { isRecent } from '../../core/recent.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { hasKV } from '../../core/store/store.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import { painted } from '../../kit/painted.ts';
import { onReturn } from '../../kit/return.ts';
import { isAbortError } from './failure.ts';
import { startRun, type Run } from './run.ts';

/** Lists that are being read, and when each was last read. */
const reading = new Map<string, { readonly done: Promise<void>; readonly era: number }>();
const lastRead = new Map<string, number>();
/** Counts the moments since which every list may be old; one whose reading began before is read again. */
let era = 0;
function beginEra(): void {
  era += 1;
  lastRead.clear();
}
// What has happened while there was no network is not known of any.
onOnline((online) => {
  if (online) beginEra();
});
// A change that came to nothing still stands in them.
onQueue(({ type }) => {
  if (type === 'refused' || type === 'deleted') beginEra();
});

/** The server has just been told what changes these lists: they are due, however recent they are. */
export function invalidateLists(...keys: readonly string[]): void {
  for (const key of keys) {
    lastRead.delete(key);
    const running = reading.get(key);
    // What is being read now may lack it.
    if (running) reading.set(key, { ...running, era: -1 });
  }
}

/**
 * Others may have changed a record that the server was told something of, and only its list brings it: that
 * is due then. Records are known by the beginning of their key.
 */
export function invalidateAfterSend(
  recordKey: (id: string) => string,
  listKey: () => string,
): void {
  onQueue((news) => {
    if (news.type === 'sent' && news.about?.startsWith(recordKey(''))) invalidateLists(listKey());
  });
}

export interface RenewOptions {
  /**
   * In ON-DEMAND mode too, and while changes wait: for what users look up and hardly ever change.
   * What their unsent changes have made of it stays.
   */
  readonly always?: boolean;
  /** The user wants it now: in ON-DEMAND mode too, and however recent it is. */
  readonly isAskedFor?: boolean;
  /** Whether the device has it, where the key alone doesn't tell. */
  readonly isStored?: boolean;
}

/**
 * Reads the list that is stored under the key anew, at most once in a polling interval; one that the
 * device lacks is read whatever waits. It is read to its end although the user may turn to another
 * page; whoever asks meanwhile waits for the same. Without a network nothing happens.
 *
 *     await renewList(templatesKey(), loadTemplates, { always: true });
 */
export async function renewList(
  key: string,
  read: (run: Run) => Promise<unknown>,
  when: RenewOptions = {},
): Promise<void> {
  if (!(await isDue(key, when))) return;
  const running = reading.get(key);
  if (running?.era === era) return running.done;
  const begin = () => readList(key, read);
  const done = (running ? running.done.then(begin, begin) : begin()).finally(() => {
    if (reading.get(key)?.done === done) reading.delete(key);
  });
  reading.set(key, { done, era });
  return done;
}

async function isDue(
  key: string,
  { always, isAskedFor, isStored }: RenewOptions,
): Promise<boolean> {
  if (!(isStored ?? (await hasKV(key)))) return true;
  const interval = getPMO().pollingInterval * CONST.ONE_MINUTE;
  const wasRead = isRecent(lastRead.get(key) ?? 0, interval);
  if (!isAskedFor && (wasRead || (isClosed() && !always))) return false;
  // The queue gets its chance first.
  if (always || isServerDeclining() || !(await hasCalls())) return true;
  if (isAskedFor) throw new RequestFailure('pending');
  return false;
}

async function readList(key: string, read: (run: Run) => Promise<unknown>): Promise<void> {
  const started = Date.now();
  const startedIn = era;
  let isSure = true;
  const controller = new AbortController();
  // The time that an answer has stands still while the phone sleeps, and none comes after that.
  onReturn(() => {
    if (isRecent(started, CONST.FIVE_MINUTES)) return;
    invalidateLists(key);
    controller.abort();
  }, controller.signal);
  try {
    const watcher = { doubted: () => (isSure = false) };
    await startRun('list', read, { signal: controller.signal, watcher });
    const isCurrent = startedIn === era && reading.get(key)?.era === era;
    if (isSure && isCurrent) lastRead.set(key, started);
  } catch (error) {
    const isOffline = error instanceof RequestFailure && error.reason === 'offline';
    if (!isOffline && !isAbortError(error)) throw error;
  } finally {
    controller.abort();
  }
}

interface Asked {
  /** What the device lacks is read whatever waits. */
  readonly isStored: boolean;
  /** The user wants this one, in ON-DEMAND mode too. */
  readonly isAskedFor?: boolean;
  readonly signal?: AbortSignal;
}

/** Reads one record anew. */
export async function renewRecord<T>(
  read: (run: Run) => Promise<T>,
  { isStored, isAskedFor = false, signal }: Asked,
): Promise<T> {
  if (isStored && ((isClosed() && !isAskedFor) || (await isReadTooEarly()))) {
    throw new RequestFailure('pending');
  }
  return startRun('record', read, signal ? { signal } : {});
}

/** The network is, until the user asks for a refresh. */
function isClosed(): boolean {
  return modes.stopSync && getPMO().syncMode === 'ON-DEMAND';
}

/**
 * Renews what is on screen now, and again until the signal ends: when the network is back, when the
 * user comes back to the client, and when unsent changes have arrived at the server, or only those of
 * the record that `isAbout` knows by its key and what was made from it. Done after the first time; what
 * can't be had, or has no room, leaves the screen as it was.
 */
export async function keepFresh(
  renew: () => Promise<unknown>,
  signal: AbortSignal,
  isAbout?: (key: string) => boolean,
): Promise<void> {
  let isDue = true;
  let asked = 0;
  async function ask(): Promise<void> {
    isDue = false;
    asked = Date.now();
    try {
      await renew();
    } catch (error) {
      isDue = true;
      const isExpected =
        error instanceof RequestFailure || isStorageFull(error) || isAbortError(error);
      if (!isExpected && !signal.aborted) throw error;
    }
  }
  onQueue((news) => {
    if ('about' in news) {
      isDue ||= !isAbout || [news.about ?? '', ...(news.namedIn ?? [])].some(isAbout);
    }
    // A refresh that the user has asked for sends first, and then brings the lists by itself.
    const isBrought = !isAbout && getPMO().syncMode === 'ON-DEMAND';
    if (news.type === 'drained' && isDue && !isBrought) void ask();
  }, signal);
  onOnline((online) => {
    if (online) void ask();
  }, signal);
  // Some take it out many times in a minute.
  onReturn(() => {
    if (!isRecent(asked, CONST.ONE_MINUTE)) void ask();
  }, signal);
  // The user sees first what the device has.
  await painted();
  if (!signal.aborted) await ask();
}
