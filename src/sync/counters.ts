/**
 * Counts what is out of sync: uploads are the calls in the queue, downloads are the records that have changed
 * on the server since their list was loaded. Listeners are called whenever the counts may have changed.
 */
import { onQueue, countUnsentCalls } from '../core/queue/queue.ts';
import { getPMO, onSession, type Session } from '../core/session/session.ts';
import { type StoreOp, getKV, onChanged } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { dataModules, type DataModule, type ModuleName } from './modules.ts';

type Counts = Readonly<Record<string, number>>;

export interface Counters {
  /** Queued writes by counter bucket. */
  readonly uploads: Counts;
  /** Records changed on the server by list. */
  readonly downloads: Counts;
}

/**
 * The state of a refresh indicator. It is hidden in AUTO mode, where everything is synchronized by itself.
 */
type Indicator = 'hidden' | 'idle' | 'changes';

const downloadsKey = (user: string | number) => `downloads_${user}`;

const decodeCounts = (text: string | undefined) => (decodeJSON(text) ?? {}) as Counts;

/**
 * An operation for the transaction that stores a list or the reply to a poll: sets the counts of some lists.
 */
export function countDownloads(user: string | number, counts: Counts): StoreOp {
  return [downloadsKey(user), (stored) => JSON.stringify({ ...decodeCounts(stored), ...counts })];
}

export async function refreshCounters(): Promise<Counters> {
  const [queued, changed] = await Promise.all([
    countUnsentCalls(),
    getKV(downloadsKey(getPMO().id)),
  ]);
  return { uploads: queued, downloads: decodeCounts(changed) };
}

const NONE: Counters = { uploads: {}, downloads: {} };

/**
 * Calls the listener with the counts now and after every change, until the signal aborts. In AUTO mode
 * nothing is counted, since no indicator shows it.
 */
export function onCounters(listener: (counters: Counters) => void, signal: AbortSignal): void {
  let latest = 0;
  const renew = async () => {
    const current = ++latest;
    const counters = getPMO().syncMode === 'AUTO' ? NONE : await refreshCounters();
    if (current === latest && !signal.aborted) listener(counters);
  };
  onQueue(() => void renew(), signal);
  onSession(() => void renew(), signal);
  onChanged((keys) => {
    if (keys.includes(downloadsKey(getPMO().id))) void renew();
  }, signal);
  void renew();
}

/** How many calls wait in the queue, of all modules. */
export async function countUnsent(): Promise<number> {
  return sum(await countUnsentCalls());
}

const sum = (counts: Counts, names: Iterable<string> = Object.keys(counts)) =>
  Array.from(names, (name) => counts[name] ?? 0).reduce((total, count) => total + count, 0);

/** The counts of one module: those under its own name and those of its lists. */
export function waiting({ uploads, downloads }: Counters, { name, lists }: DataModule) {
  const names = new Set([name, ...Object.keys(lists ?? {})]);
  return { uploads: sum(uploads, names), downloads: sum(downloads, names) };
}

/** The state of a module's refresh indicator, or of the one for all modules in the menu. */
export function indicator(
  counters: Counters,
  session: Session,
  name: ModuleName | 'all',
): Indicator {
  if (session.syncMode === 'AUTO') return 'hidden';
  const changes = dataModules().some((module) => {
    if ((name !== 'all' && name !== module.name) || !module.allowed(session)) return false;
    const { uploads, downloads } = waiting(counters, module);
    return uploads + downloads > 0;
  });
  return changes ? 'changes' : 'idle';
}
