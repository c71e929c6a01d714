/** Downloads files in advance, before the user opens them. */
import { CONST } from '../../core/constants.ts';
import { pMap } from '../../core/p-map.ts';
import { hasChangesOfAnybody, onQueue } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { isAbortError } from '../../kit/failures.ts';
import { raceAbort } from '../../core/race-abort.ts';
import { pause } from '../../sync/engine/pause.ts';
import { hasRoom, isTooLarge } from './copies.ts';
import { getFile, keptOf } from './server-files.ts';

interface Pace {
  /** How many files are looked up, downloaded or stored at the same time. */
  readonly files: number;
  /** How many downloads may run at the same time, including those of files that the user opens. */
  readonly downloads: number;
}
/** One download is always free for a file that the user opens. */
const IN_BACKGROUND: Pace = { files: 3, downloads: 4 };
/** While the user waits for all files. */
export const FULL_SPEED: Pace = { files: 2 * CONST.ASYNC_LIMIT, downloads: CONST.ASYNC_LIMIT };

/** Called before each file. Once it returns false, no more files are downloaded. */
type MayGoOn = (path: string) => Promise<boolean>;

/** How many files are looked up at once: more would block the page. */
const PART = 2000;

/** The files that the device lacks, without those that are too large for it. */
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

/** Tries to download each file once, while `mayGoOn` allows it. Returns those that failed. */
export async function fetchOnce(
  paths: readonly string[],
  signal: AbortSignal,
  mayGoOn: MayGoOn = hasRoom,
  onDone = () => {},
  { files, downloads } = IN_BACKGROUND,
): Promise<string[]> {
  const failed: string[] = [];
  let isOver = false;
  const fetchOne = async (path: string) => {
    isOver ||= !isOnline() || !(await mayGoOn(path));
    if (isOver || !(await tryToGet(path, downloads))) failed.push(path);
    onDone();
  };
  await pMap(paths, fetchOne, files, signal);
  return failed;
}

/**
 * Downloads these files until the device has all of them, `mayGoOn` returns false, or the signal aborts.
 * Failed downloads are tried again with a back-off, or when the network is back. While changes wait on this
 * device, nothing is downloaded.
 */
export const bring = (
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn: MayGoOn = hasRoom,
): Promise<void> =>
  bringAtOnce(paths, signal, async (path) => {
    await allSent(signal);
    return mayGoOn(path);
  });

/**
 * The same while changes wait: for the few files of a record that the user has opened, and may soon need without
 * a network. In ON-DEMAND mode changes wait all day.
 */
export async function bringAtOnce(
  paths: Iterable<string>,
  signal: AbortSignal,
  mayGoOn: MayGoOn = hasRoom,
): Promise<void> {
  try {
    await keepTrying(paths, signal, mayGoOn);
  } catch (error) {
    if (!isAbortError(error)) throw error;
  }
}

/**
 * Resolves once no changes wait on this device, those of former users included: some browsers delete all
 * stored data when the disk is full, and unsent work would be lost.
 */
async function allSent(signal: AbortSignal): Promise<void> {
  const done = new AbortController();
  const sent = new Promise<void>((resolve, reject) => {
    const look = () => {
      hasChangesOfAnybody().then((isWaiting) => isWaiting || resolve(), reject);
    };
    // In ON-DEMAND mode that may take all day.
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
  let remaining = await missing(paths);
  for (let wait: number = CONST.TEN_SECONDS; remaining.length > 0; wait *= 2) {
    remaining = await fetchOnce(remaining, signal, mayGoOn);
    const [next] = remaining;
    if (next === undefined || !(await mayGoOn(next))) return;
    await (isOnline() ? pause(wait, signal) : networkThere(signal));
  }
}

/** False if the file can't be downloaded now. */
async function tryToGet(path: string, atOnce: number): Promise<boolean> {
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
