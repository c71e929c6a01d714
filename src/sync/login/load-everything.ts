/**
 * Loads all data that a user needs to work offline. If these aren't on the device yet, the user waits and
 * sees the progress; otherwise they are renewed in the background. What a failed or interrupted load has
 * stored stays, and the next one goes on from there.
 */
import { confirm } from '../../kit/dialogs.ts';
import { isAbortError } from '../../kit/failures.ts';
import { CONST, VERSION } from '../../core/constants.ts';
import { pMap } from '../../core/p-map.ts';
import { hasCalls, hasCallsInstant } from '../../core/queue/queue.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { Stored } from '../../core/store/stored.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { list, text } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';
import { quietly, tellLoadFailure } from '../engine/failure.ts';
import { describeLoader, neededBy, type LoaderName } from '../engine/load-order.ts';
import { pause } from '../engine/pause.ts';
import { startRun, type Progress, type Run, type RunKind, type Watcher } from '../engine/run.ts';
import { loadersFor, type Loader } from '../modules.ts';
import { recordFailure } from '../engine/failure-log.ts';

export type WatchedKind = Extract<RunKind, 'first' | 'resync'>;
export type SilentKind = Extract<RunKind, 'background' | 'upgrade'>;

/** What the loading page shows. */
export interface View {
  readonly title: string;
  readonly text: string;
  readonly status: string;
  /** Such as "Step 2 of 9". */
  readonly step: string;
  /** How much of this step is done, from 0 to 1. */
  readonly done: number;
  readonly isOffline: boolean;
  /** The data that couldn't be loaded, in the user's words. */
  readonly missed: readonly string[];
}

type Show = (changes: Partial<View>) => void;

const UPGRADING = { title: STRINGS.UPGRADING, text: STRINGS.WAIT_UPGRADE };
const TITLES: Readonly<Record<WatchedKind, Pick<View, 'title' | 'text'>>> = {
  first: { title: 'Loading...', text: STRINGS.WAIT_POPULATE_ACC },
  resync: UPGRADING,
};

/** How many loaders run at a time while the user waits: a single short one would leave the network idle. */
const PARALLEL_LOADERS = 3;

/** How often the queue is checked before the user is asked, and again after they closed the question. */
const CHECKS = 20;
const MORE_CHECKS = 10;
const SKIP = 1;
const START_OVER = 2;

/** The key of the client's version that has last completed a load for the user. */
export function versionKey(user: string): string {
  return `curSynchronizedVersion_${user}`;
}

/** The key of the time when the user's last load began, in milliseconds since 1970. */
export function lastLoadKey(user: string): string {
  return `refreshDataLastDateKey_${user}`;
}

/** The loaders that were ever completed for the user. */
const completedLoaders = new Stored(
  () => `loaded_${getPMO().id}`,
  (json): readonly string[] => list(json, (name) => text(name)),
  [],
);

/** Loads all data while the user waits. False if that failed, which they were told, or if they start over. */
export async function loadEverything(
  kind: WatchedKind,
  signal: AbortSignal,
  show: Show,
): Promise<boolean> {
  const watcher: Watcher = {
    progress({ text, done = 0, total }) {
      if (total === undefined) show({ status: text });
      else show({ status: `${text} ${done}/${total}`, done: done / total });
    },
    waiting: (isOffline) => show({ isOffline }),
  };
  show(TITLES[kind]);
  try {
    return await startRun(
      kind,
      async (run) => {
        if (!(await sendPending(run, show))) return false;
        const missed = await loadAll(run, (step) => show({ step, status: '', done: 0 }));
        show({ missed: [...new Set(missed.map((name) => describeLoader(name).displayName))] });
        void loadMissed(missed);
        return true;
      },
      { signal, watcher },
    );
  } catch (error) {
    if (isAbortError(error)) return false;
    await recordFailure(error);
    await tellLoadFailure(error);
    return false;
  }
}

/**
 * Renews the reference data while the user works, or all data that an update of the client needs. It waits
 * for the network, and doesn't report failures.
 */
export function loadInBackground(kind: SilentKind = 'background'): Promise<void> {
  return quietly(startRun(kind, (run) => loadAll(run)));
}

/**
 * Loads in the background what the user's new session allows and the one before did not: a load that is
 * running doesn't know of the new rights, and the next one may be a day away.
 */
export async function loadNewRights(before: Session): Promise<void> {
  const allowed = new Set(loadersFor({ kind: 'first', session: before }).map(([name]) => name));
  await loadSilently((name) => !allowed.has(name));
}

/** Loads in the background what has failed while the user waited: there, slow replies are no problem. */
export function loadMissed(names: readonly LoaderName[]): Promise<void> {
  return loadSilently((name) => names.includes(name));
}

/** The same for all data that were never loaded, except for the user's own lists. */
export async function loadLacking(): Promise<void> {
  const before = await completedLoaders.read();
  const wasLoaded = (name: LoaderName) => before.includes(name);
  const due = loadersFor({ kind: 'background', session: getPMO() }, wasLoaded);
  await loadMissed(due.map(([name]) => name).filter((name) => !wasLoaded(name)));
}

async function loadSilently(isWanted: (name: LoaderName) => boolean): Promise<void> {
  const all = loadersFor({ kind: 'first', session: getPMO() });
  const loaders = all.filter(([name]) => isWanted(name));
  if (loaders.length === 0) return;
  await quietly(startRun('background', (run) => loadEach(run, loaders)));
}

/** Returns the loaders that have failed, if only in part. */
async function loadAll(run: Run, onStep?: (step: string) => void): Promise<readonly LoaderName[]> {
  await run.store([[lastLoadKey(run.session.id), () => String(Date.now())]]);
  const before = await completedLoaders.read();
  const loaders = loadersFor(run, (name) => before.includes(name));
  const missed = await loadEach(run, loaders, onStep);
  await run.store([[versionKey(run.session.id), () => VERSION]]);
  return missed;
}

/** Runs the loaders, and stores which were completed. Returns those that have failed, if only in part. */
async function loadEach(
  run: Run,
  loaders: readonly (readonly [name: LoaderName, load: Loader])[],
  onStep?: (step: string) => void,
): Promise<readonly LoaderName[]> {
  const completed: LoaderName[] = [];
  const missed = new Set<LoaderName>();
  const running = new Map<LoaderName, Promise<unknown>>();
  const display = onStep && progressInOrder(run, loaders.length, onStep);
  let hasFailed = false;
  async function runLoader(name: LoaderName, load: Loader, index: number): Promise<void> {
    for (const needed of neededBy(name)) await running.get(needed);
    // A required loader has failed: the load ends as soon as the running ones have.
    if (hasFailed) return;
    // In the background no loader is required: when one fails, the others go on.
    const isRequired = display && describeLoader(name).isRequired;
    const part = run.part({
      missed: () => missed.add(name),
      ...(display && {
        progress: (progress) => display.progress(index, progress),
        isOptional: !isRequired,
      }),
    });
    const loading = load(part).then(() => completed.push(name));
    await (isRequired ? loading : part.skipOnFailure(loading));
    display?.end(index);
  }
  await pMap(
    loaders,
    ([name, load], index) => {
      const loading = runLoader(name, load, index);
      running.set(name, loading);
      loading.catch(() => (hasFailed = true));
      return loading;
    },
    onStep ? PARALLEL_LOADERS : 1,
    run.signal,
  );
  await run.store([completedLoaders.updateOp((before) => [...new Set([...before, ...completed])])]);
  return [...missed];
}

/** Several loaders run at a time: the user sees the progress of the first one that hasn't ended. */
function progressInOrder(run: Run, count: number, onStep: (step: string) => void) {
  const latest = new Map<number, Progress>();
  const ended = new Set<number>();
  let first = 0;
  const show = () => {
    const { text, done, total } = latest.get(first) ?? {};
    if (text !== undefined) run.progress(text, done, total);
  };
  onStep(`Step 1 of ${count}`);
  return {
    progress(index: number, progress: Progress): void {
      latest.set(index, progress);
      if (index === first) show();
    },
    end(index: number): void {
      ended.add(index);
      if (index !== first) return;
      while (ended.has(first)) first += 1;
      if (first === count) return;
      onStep(`Step ${first + 1} of ${count}`);
      show();
    },
  };
}

/**
 * Lets the queue send first, so that the loaded data contain the user's changes. If some can't be sent, the
 * user decides whether to load all the same; these changes stay on the device. False if they start over.
 */
async function sendPending(run: Run, show: Show): Promise<boolean> {
  await run.reachServer();
  if (!(await hasCallsInstant())) return true;
  show({ title: 'Synchronizing...', text: STRINGS.WAIT_SYNC_PENDING });
  const isWaiting = async () => {
    // A call without a reply can keep the queue busy for longer than the user would wait.
    await Promise.race([hasCalls(), pause(CONST.TEN_SECONDS, run.signal)]);
    return hasCallsInstant();
  };
  for (let checks = CHECKS; await isWaiting(); checks -= 1) {
    if (checks === 0) {
      void device.phone.vibrate(500);
      const answer = await confirm(
        STRINGS.PENDING_TRANSCATION_PROBLEM,
        STRINGS.INGNORE_TRY_AGAIN_BUTTONS,
      );
      if (answer === START_OVER) return false;
      if (answer === SKIP) break;
      checks = MORE_CHECKS;
    }
    await pause(CONST.TEN_SECONDS, run.signal);
    await run.reachServer();
  }
  show(UPGRADING);
  return true;
}
