/**
 * Fresh data when the user asks for it, or is about to open what has changed on the server. Whatever
 * comes of it, the caller goes on and opens what is stored: the user has been told what they need to know.
 */
import { nalert } from '../../core/strings/alerts.ts';
import { unsentRecords } from '../../core/queue/queue.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { dataModules, type DataModule, type ModuleName } from '../modules.ts';
import { refreshCounters, waiting } from '../counters.ts';
import { askToRefresh } from './banner.ts';
import { CODES, EQUIPMENT, refresh, type Refreshed } from './refresh.ts';

interface CheckOptions {
  /** The user tapped a refresh indicator: unsent writes count as changes and nobody is asked first. */
  readonly upAndDown?: boolean;
  /** Loads the module even when nothing is known to have changed. */
  readonly forceSyncModule?: boolean;
}

export type Checked = Refreshed | 'unchanged' | 'offline' | 'declined';

let last: Promise<unknown> = Promise.resolve();

/** One at a time, whoever asks. Ends with the user's stay: then nobody is left who could open anything. */
export async function checkForServerUpdates(
  scope: ModuleName | 'all',
  options: CheckOptions = {},
): Promise<Checked> {
  const here = stay();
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
  // Whoever opens a record doesn't wait for a network that was not there a moment ago; who taps the
  // indicator may just have found one.
  if (!(upAndDown || isOnline()) || !(await getIsOnline(!isOnline()))) {
    // The server may not let them in any more: they know.
    if (upAndDown && !here.aborted) await nalert(STRINGS.RELOAD_DATA_ONLINE2);
    return 'offline';
  }
  if (!upAndDown && !(await askToRefresh(here))) return 'declined';
  return refresh([
    ...due.map((module) => module.refresh),
    ...(upAndDown && showPM && (scope === 'all' || scope === 'pms') ? EQUIPMENT : []),
    ...(scope === 'all' ? [CODES] : []),
  ]);
}

/** The modules with changes; of those asked for outright, all when there are none. */
async function modulesToLoad(
  scope: ModuleName | 'all',
  upAndDown: boolean,
  isForced: boolean,
): Promise<readonly DataModule[]> {
  const session = getPMO();
  const asked = dataModules().filter(
    (module) => (scope === 'all' || scope === module.name) && module.allowed(session),
  );
  const [counters, unsent] = await Promise.all([refreshCounters(), unsentRecords()]);
  // A work order that came of an inspection changes that, too.
  const isNamed = ({ records }: DataModule) =>
    records !== undefined && [...unsent].some((key) => key.startsWith(records.key('')));
  const changed = asked.filter((module) => {
    const { uploads, downloads } = waiting(counters, module);
    return downloads > 0 || (upAndDown && (uploads > 0 || isNamed(module)));
  });
  const isAskedForAll = isForced || (upAndDown && scope === 'all');
  return changed.length === 0 && isAskedForAll ? asked : changed;
}
