/** Brings files to the device that nobody has asked for yet. */
import { CONST } from '../../core/constants.ts';
import { pMap } from '../../core/p-map.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { exec } from '../../device/bridge.ts';
import { wasEnded } from '../../sync/engine/failure.ts';
import { pause, unlessEnded } from '../../sync/engine/pause.ts';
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

/** In milliseconds. */
const ONE_SECOND = 1000;
/** The rest is for the user's own work. */
const ROOM_TO_LEAVE = 0.1;

let free: Promise<number> | undefined;

/** Asked for every file; the browser takes its time to answer. */
export async function hasRoom(): Promise<boolean> {
  if (!free) {
    free = exec('DataStorage', 'free', []);
    setTimeout(() => (free = undefined), ONE_SECOND);
  }
  return (await free) >= ROOM_TO_LEAVE;
}

/** Looked up at once: thousands would hold up the page. */
const PART = 2000;

/** Those that the device lacks. */
export async function missing(paths: Iterable<string>): Promise<string[]> {
  const all = [...new Set(paths)];
  const lacking: string[] = [];
  for (let from = 0; from < all.length; from += PART) {
    const part = all.slice(from, from + PART);
    const kept = await keptOf(part);
    lacking.push(...part.filter((path) => path && !kept.has(path)));
  }
  return lacking;
}

/** Tries each once while `mayGoOn` says yes, and answers those that can't be had now. */
export async function fetchOnce(
  paths: readonly string[],
  signal: AbortSignal,
  mayGoOn = hasRoom,
  onDone = () => {},
  { lanes, atOnce } = BEHIND_THE_USER,
): Promise<string[]> {
  const failed: string[] = [];
  let isOver = false;
  const fetchOne = async (path: string) => {
    isOver ||= !isOnline() || !(await mayGoOn());
    if (isOver || !(await isHad(path, atOnce))) failed.push(path);
    onDone();
  };
  await pMap(paths, fetchOne, lanes, signal);
  return failed;
}

/**
 * Done once the device has all of these files, or `mayGoOn` says no, or the signal ends. What can't be
 * had is tried again after ever longer pauses, or when the network is back.
 */
export async function bring(
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn = hasRoom,
): Promise<void> {
  try {
    await keepTrying(paths, signal, mayGoOn);
  } catch (error) {
    if (!wasEnded(error)) throw error;
  }
}

async function keepTrying(
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn: typeof hasRoom,
): Promise<void> {
  let left = await missing(paths);
  for (let wait: number = CONST.TEN_SECONDS; left.length > 0; wait *= 2) {
    left = await fetchOnce(left, signal, mayGoOn);
    if (left.length === 0 || !(await mayGoOn())) return;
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
  await unlessEnded(back, signal);
}
