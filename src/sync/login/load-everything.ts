/**
 * Loads all that a user needs to work without a network: before their eyes when their data isn't on
 * the device yet, silently otherwise. What a failed or interrupted load has stored stays; the next
 * one goes on from there.
 */
import { confirm } from '../../core/strings/alerts.ts';
import { CONST, VERSION } from '../../core/constants.ts';
import { pMap } from '../../core/p-map.ts';
import { hasCalls, hasCallsInstant } from '../../core/queue/queue.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { Stored } from '../../core/store/stored.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { list, text } from '../../core/text/decode.ts';
import { exec } from '../../device/bridge.ts';
import { quietly, tellLoadFailure, isAbortError } from '../engine/failure.ts';
import { describeLoader, neededBy, type LoaderName } from '../engine/load-order.ts';
import { pause } from '../engine/pause.ts';
import { startRun, type Progress, type Run, type RunKind, type Watcher } from '../engine/run.ts';
import { loadersFor, type Loader } from '../modules.ts';
import { recordFailure } from '../engine/failure-log.ts';

export type WatchedKind = Extract<RunKind, 'first' | 'resync'>;
export type SilentKind = Extract<RunKind, 'background' | 'upgrade'>;

/** What the user sees of a load. */
export interface View {
  readonly title: string;
  readonly text: string;
  readonly status: string;
  /** Which of the steps is under way. */
  readonly step: string;
  /** How much of it is done, from 0 to 1. */
  readonly done: number;
  readonly isOffline: boolean;
  /** What the server could not give, as the user calls it. */
  readonly missed: readonly string[];
}

type Show = (changes: Partial<View>) => void;

const UPGRADING = { title: STRINGS.UPGRADING, text: STRINGS.WAIT_UPGRADE };
const TITLES: Readonly<Record<WatchedKind, Pick<View, 'title' | 'text'>>> = {
  first: { title: 'Loading...', text: STRINGS.WAIT_POPULATE_ACC },
  resync: UPGRADING,
};

/** Steps that go on beside each other while the user waits: a short one alone would leave the network idle. */
const BESIDE = 3;

/** Tests of the queue before the user is asked, and after they closed the question. */
const TESTS = 20;
const MORE_TESTS = 10;
const SKIP = 1;
const START_OVER = 2;

/** Where the version is kept whose load last reached its end for a user. */
export function versionKey(user: string): string {
  return `curSynchronizedVersion_${user}`;
}

/** When the last load began for a user, in milliseconds since 1970. */
export function lastLoadKey(user: string): string {
  return `refreshDataLastDateKey_${user}`;
}

/** The loaders that have once reached their end for the user. */
const had = new Stored(
  () => `loaded_${getPMO().id}`,
  (json): readonly string[] => list(json, (name) => text(name)),
  [],
);

/** False when it failed, which the user has been told, or when they want to start over. */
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
 * Renews behind the main menu what isn't the user's own, or whatever a new version needs anew, once
 * there is a network. Its failures are nobody's concern.
 */
export function loadInBackground(kind: SilentKind = 'background'): Promise<void> {
  return quietly(startRun(kind, (run) => loadAll(run)));
}

/**
 * Loads behind the menu what the user may see only since the server has let them in again: a load that
 * is under way doesn't know of it, and the next one may be a day off.
 */
export async function loadNewRights(before: Session): Promise<void> {
  const known = new Set(loadersFor({ kind: 'first', session: before }).map(([name]) => name));
  await loadBehind((name) => !known.has(name));
}

/** Loads behind the screen what the server could not give while the user waited: there it has its time. */
export function loadMissed(names: readonly LoaderName[]): Promise<void> {
  return loadBehind((name) => names.includes(name));
}

/** The same for what all loads since have not brought, except for the user's own lists. */
export async function loadLacking(): Promise<void> {
  const before = await had.read();
  const hasHad = (name: LoaderName) => before.includes(name);
  const due = loadersFor({ kind: 'background', session: getPMO() }, hasHad);
  await loadMissed(due.map(([name]) => name).filter((name) => !hasHad(name)));
}

async function loadBehind(isWanted: (name: LoaderName) => boolean): Promise<void> {
  const all = loadersFor({ kind: 'first', session: getPMO() });
  const loaders = all.filter(([name]) => isWanted(name));
  if (loaders.length === 0) return;
  await quietly(startRun('background', (run) => loadEach(run, loaders)));
}

/** Answers what could not be had, or not all of it. */
async function loadAll(run: Run, onStep?: (step: string) => void): Promise<readonly LoaderName[]> {
  await run.store([[lastLoadKey(run.session.id), () => String(Date.now())]]);
  const before = await had.read();
  const loaders = loadersFor(run, (name) => before.includes(name));
  const missed = await loadEach(run, loaders, onStep);
  await run.store([[versionKey(run.session.id), () => VERSION]]);
  return missed;
}

/** Takes note of what has come, and answers what has not, or not all of it. */
async function loadEach(
  run: Run,
  loaders: readonly (readonly [name: LoaderName, load: Loader])[],
  onStep?: (step: string) => void,
): Promise<readonly LoaderName[]> {
  const done: LoaderName[] = [];
  const missed = new Set<LoaderName>();
  const steps = new Map<LoaderName, Promise<unknown>>();
  const tell = onStep && inOrder(run, loaders.length, onStep);
  let hasFailed = false;
  async function begin(name: LoaderName, load: Loader, index: number): Promise<void> {
    for (const needed of neededBy(name)) await steps.get(needed);
    // Whoever waits hears of that as soon as nothing is under way any more.
    if (hasFailed) return;
    // Behind the menu nobody waits, and nothing that fails keeps the rest from being renewed.
    const isRequired = tell && describeLoader(name).isRequired;
    const part = run.part({
      missed: () => missed.add(name),
      ...(tell && {
        progress: (progress) => tell.progress(index, progress),
        isOptional: !isRequired,
      }),
    });
    const noted = load(part).then(() => done.push(name));
    await (isRequired ? noted : part.skipOnFailure(noted));
    tell?.end(index);
  }
  await pMap(
    loaders,
    ([name, load], index) => {
      const step = begin(name, load, index);
      steps.set(name, step);
      step.catch(() => (hasFailed = true));
      return step;
    },
    onStep ? BESIDE : 1,
    run.signal,
  );
  await run.store([had.updateOp((before) => [...new Set([...before, ...done])])]);
  return [...missed];
}

/** Of steps that go on beside each other the user sees the first that hasn't ended. */
function inOrder(run: Run, count: number, onStep: (step: string) => void) {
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
 * Lets the queue send first, so that the loaded data knows of all changes. What can't be sent stays
 * as it is on the device; the user decides whether to go on with it. False when they start over.
 */
async function sendPending(run: Run, show: Show): Promise<boolean> {
  await run.reachServer();
  if (!(await hasCallsInstant())) return true;
  show({ title: 'Synchronizing...', text: STRINGS.WAIT_SYNC_PENDING });
  const isWaiting = async () => {
    // A call that is never answered keeps the queue busy for longer than anybody waits.
    await Promise.race([hasCalls(), pause(CONST.TEN_SECONDS, run.signal)]);
    return hasCallsInstant();
  };
  for (let tests = TESTS; await isWaiting(); tests -= 1) {
    if (tests === 0) {
      void exec('Device', 'vibrate', [500]);
      const answer = await confirm(
        STRINGS.PENDING_TRANSCATION_PROBLEM,
        STRINGS.INGNORE_TRY_AGAIN_BUTTONS,
      );
      if (answer === START_OVER) return false;
      if (answer === SKIP) break;
      tests = MORE_TESTS;
    }
    await pause(CONST.TEN_SECONDS, run.signal);
    await run.reachServer();
  }
  show(UPGRADING);
  return true;
}
