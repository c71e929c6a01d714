/**
 * What waits on either side: writes in the queue, counted off the queue itself, and records that
 * changed on the server since their list was loaded, kept for each user. Whoever shows or asks for
 * these counts gets them as plain data; nobody has to say that they should be drawn again.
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

/** A refresh indicator is hidden while the client synchronizes by itself. */
type Indicator = 'hidden' | 'idle' | 'changes';

const downloadsKey = (user: string | number) => `downloads_${user}`;

const decodeCounts = (text: string | undefined) => (decodeJSON(text) ?? {}) as Counts;

/** A step for the transaction that stores a list or a poll's answer: what the server still holds of it. */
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
 * Calls the listener with the counts now and after every change of them, until the signal ends. While the
 * client synchronizes by itself nobody looks at them, and none are counted.
 */
export function onCounters(listener: (counters: Counters) => void, signal: AbortSignal): void {
  let latest = 0;
  const renew = async () => {
    const turn = ++latest;
    const counters = getPMO().syncMode === 'AUTO' ? NONE : await refreshCounters();
    if (turn === latest && !signal.aborted) listener(counters);
  };
  onQueue(() => void renew(), signal);
  onSession(() => void renew(), signal);
  onChanged((keys) => {
    if (keys.includes(downloadsKey(getPMO().id))) void renew();
  }, signal);
  void renew();
}

/** All writes that wait in the queue, whatever module they belong to. */
export async function countUnsent(): Promise<number> {
  return sum(await countUnsentCalls());
}

const sum = (counts: Counts, names: Iterable<string> = Object.keys(counts)) =>
  Array.from(names, (name) => counts[name] ?? 0).reduce((total, count) => total + count, 0);

/** What waits of a module: under its own name and under those of its lists. */
export function waiting({ uploads, downloads }: Counters, { name, lists }: DataModule) {
  const names = new Set([name, ...Object.keys(lists ?? {})]);
  return { uploads: sum(uploads, names), downloads: sum(downloads, names) };
}

/** The state of one module's refresh indicator, or of the menu's, which stands for all of them. */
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
