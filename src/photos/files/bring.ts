/** Brings files to the device that nobody has asked for yet. */
import { CONST } from '../../core/constants.ts';
import { pMap } from '../../core/p-map.ts';
import { hasChangesOfAnybody, onQueue } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { isAbortError } from '../../sync/engine/failure.ts';
import { pause, raceAbort } from '../../sync/engine/pause.ts';
import { hasRoom, isTooLarge } from './copies.ts';
import { getFile, keptOf } from './server-files.ts';

interface Pace {
  /** Files that are looked up, fetched or stored side by side. */
  readonly lanes: number;
  /** Those that may be on their way, the user's own among them. */
  readonly atOnce: number;
}
/** Fewer lanes than may be on their way, so that what the user asks for has its way. */
const BEHIND_THE_USER: Pace = { lanes: 3, atOnce: 4 };
/** While they wait for all of them. */
export const FULL_SPEED: Pace = { lanes: 2 * CONST.ASYNC_LIMIT, atOnce: CONST.ASYNC_LIMIT };

/** Asked before each file; after a no nothing more is fetched. */
type MayGoOn = (path: string) => Promise<boolean>;

/** Looked up at once: thousands would hold up the page. */
const PART = 2000;

/** Those that the device lacks and has room for. */
export async function missing(paths: Iterable<string>): Promise<string[]> {
  const all = [...new Set(paths)];
  const lacking: string[] = [];
  for (let from = 0; from < all.length; from += PART) {
    const part = all.slice(from, from + PART);
    const kept = await keptOf(part);
    lacking.push(...part.filter((path) => path && !kept.has(path) && !isTooLarge(path)));
  }
  return lacking;
}

/** Tries each once while `mayGoOn` says yes, and answers those that can't be had now. */
export async function fetchOnce(
  paths: readonly string[],
  signal: AbortSignal,
  mayGoOn: MayGoOn = hasRoom,
  onDone = () => {},
  { lanes, atOnce } = BEHIND_THE_USER,
): Promise<string[]> {
  const failed: string[] = [];
  let isOver = false;
  const fetchOne = async (path: string) => {
    isOver ||= !isOnline() || !(await mayGoOn(path));
    if (isOver || !(await isHad(path, atOnce))) failed.push(path);
    onDone();
  };
  await pMap(paths, fetchOne, lanes, signal);
  return failed;
}

/**
 * Done once the device has all of these files, or `mayGoOn` says no, or the signal ends. What can't be
 * had is tried again after ever longer pauses, or when the network is back. While changes wait on this
 * device, nothing comes.
 */
export async function bring(
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn: MayGoOn = hasRoom,
): Promise<void> {
  try {
    await keepTrying(paths, signal, async (path) => {
      await allSent(signal);
      return mayGoOn(path);
    });
  } catch (error) {
    if (!isAbortError(error)) throw error;
  }
}

/**
 * Some browsers clear all that is kept once the disk is full: by then nobody's work may be left there,
 * former users' included.
 */
async function allSent(signal: AbortSignal): Promise<void> {
  const done = new AbortController();
  const sent = new Promise<void>((resolve, reject) => {
    const look = () => {
      hasChangesOfAnybody().then((isWaiting) => isWaiting || resolve(), reject);
    };
    // On demand that may take all day.
    onQueue(look, done.signal);
    look();
  });
  await raceAbort(sent, signal).finally(() => done.abort());
}

async function keepTrying(
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn: MayGoOn,
): Promise<void> {
  let left = await missing(paths);
  for (let wait: number = CONST.TEN_SECONDS; left.length > 0; wait *= 2) {
    left = await fetchOnce(left, signal, mayGoOn);
    const [next] = left;
    if (next === undefined || !(await mayGoOn(next))) return;
    await (isOnline() ? pause(wait, signal) : networkThere(signal));
  }
}

async function isHad(path: string, atOnce: number): Promise<boolean> {
  try {
    await getFile(path, atOnce);
    return true;
  } catch (error) {
    if (error instanceof RequestFailure) return false;
    throw error;
  }
}

export async function networkThere(signal: AbortSignal): Promise<void> {
  if (isOnline()) return;
  const back = new Promise<void>((resolve) => {
    onOnline((online) => {
      if (online) resolve();
    }, signal);
  });
  await raceAbort(back, signal);
}
