/**
 * Refreshes data in ON-DEMAND mode: when the user taps a refresh indicator, or is about to open something
 * that has changed on the server. The user is told of failures here; callers then open what is stored.
 */
import { unsentRecords } from '../../core/queue/queue.ts';
import { isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { beginWait, turn, whileUserWaits } from '../../kit/turns.ts';
import { dataModules, type DataModule, type ModuleName } from '../modules.ts';
import { refreshCounters, waiting } from '../counters.ts';
import { askToRefresh } from './banner.ts';
import { CODES, EQUIPMENT, refresh, type Refreshed } from './refresh.ts';

interface CheckOptions {
  /** The user has tapped a refresh indicator: unsent changes count, too, and no question is asked first. */
  readonly upAndDown?: boolean;
  /** Loads the module even if no changes of it are known. */
  readonly forceSyncModule?: boolean;
}

export type Checked = Refreshed | 'unchanged' | 'offline' | 'declined';

let last: Promise<unknown> = Promise.resolve();

/**
 * Checks run one after the other. Throws if nothing must be opened any more: the user has logged out, or has
 * turned to something else. A refresh that has begun goes on all the same.
 */
export async function checkForServerUpdates(
  scope: ModuleName | 'all',
  options: CheckOptions = {},
): Promise<Checked> {
  const here = stay();
  if (options.upAndDown) turn();
  else await whileUserWaits(() => last);
  const checked = last.then(() => check(scope, options, here));
  last = checked.catch(() => {});
  const outcome = await checked;
  here.throwIfAborted();
  return outcome;
}

async function check(
  scope: ModuleName | 'all',
  { upAndDown = false, forceSyncModule = false }: CheckOptions,
  here: AbortSignal,
): Promise<Checked> {
  const { syncMode, showPM } = getPMO();
  if (syncMode === 'AUTO') return 'unchanged';
  const due = await modulesToLoad(scope, upAndDown, forceSyncModule);
  if (due.length === 0) return 'unchanged';
  if (!upAndDown) {
    // Nobody waits for a probe to open what is on the phone. If the network is gone by now, the refresh says so.
    if (!isOnline()) return 'offline';
    if (!(await askToRefresh(here))) return 'declined';
  }
  const { signal: turned } = beginWait();
  const outcome = await refresh([
    ...due.map((module) => module.refresh),
    ...(upAndDown && showPM && (scope === 'all' || scope === 'pms') ? EQUIPMENT : []),
    ...(scope === 'all' ? [CODES] : []),
  ]);
  // The user may have gone to look at a change that was refused.
  turned.throwIfAborted();
  return outcome;
}

/** The modules with changes. If there are none and the user wants everything, all modules of the scope. */
async function modulesToLoad(
  scope: ModuleName | 'all',
  upAndDown: boolean,
  isForced: boolean,
): Promise<readonly DataModule[]> {
  const session = getPMO();
  const allowed = dataModules().filter((module) => module.allowed(session));
  const inScope = allowed.filter(({ name }) => scope === 'all' || scope === name);
  const [counters, unsent] = await Promise.all([refreshCounters(), unsentRecords()]);
  // A change can concern several modules: a work order made in an inspection also changes that.
  const hasUnsentRecord = ({ records }: DataModule) =>
    records !== undefined && [...unsent].some((key) => key.startsWith(records.key('')));
  const hasUnsent = (module: DataModule) =>
    waiting(counters, module).uploads > 0 || hasUnsentRecord(module);
  const changed = inScope.filter(
    (module) => waiting(counters, module).downloads > 0 || (upAndDown && hasUnsent(module)),
  );
  const wantsAll = isForced || (upAndDown && scope === 'all');
  const due = changed.length === 0 && wantsAll ? inScope : changed;
  if (due.length === 0) return [];
  // A refresh sends the changes of all modules. Unless they are read again, they still count as pending here.
  return allowed.filter((module) => due.includes(module) || hasUnsent(module));
}
