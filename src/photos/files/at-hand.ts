/**
 * Has the files of the user's records on the device before they are asked for: whoever walks into a
 * basement finds them there.
 */
import { CONST } from '../../core/constants.ts';
import { getPMO } from '../../core/session/session.ts';
import { readSettings, SETTINGS } from '../../core/session/settings.ts';
import { onChanged } from '../../core/store/store.ts';
import { filesOfAll } from '../../records/cache/record-cache.ts';
import { unlessEnded } from '../../sync/engine/pause.ts';
import type { Run } from '../../sync/engine/run.ts';
import { filesOf } from '../../sync/modules.ts';
import {
  decodeAttachment,
  fullSize,
  thumbnail,
  usualPaths,
  type Attachment,
} from '../attachment.ts';
import { tidyPendingPhotos } from '../pending-photos.ts';
import { bring, FULL_SPEED, fetchOnce, hasRoom, missing } from './bring.ts';
import { removeOthers } from './server-files.ts';

/** Until the signal ends: now, and a moment after records have brought other files or the user wants others. */
export async function keepAtHand(signal: AbortSignal): Promise<void> {
  let walk = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const start = () => {
    timer = undefined;
    walk.abort();
    walk = new AbortController();
    void bringAll(AbortSignal.any([signal, walk.signal]));
  };
  onChanged((keys) => {
    const isAboutFiles = keys.some((key) => NAMES_FILES.test(key) || isSetting(key));
    if (isAboutFiles) timer ??= setTimeout(start, CONST.FIVE_SECONDS);
  }, signal);
  signal.addEventListener('abort', () => clearTimeout(timer));
  // The user has just come, and has better things for the device to do.
  await new Promise((resolve) => setTimeout(resolve, CONST.FIVE_SECONDS));
  if (signal.aborted) return;
  await tidyPendingPhotos();
  await removeUnnamed();
  start();
}

/** Files are named under keys that say so. */
const NAMES_FILES = /documents(_|$)/i;

const isSetting = (key: string) => (SETTINGS as readonly string[]).includes(key);

async function bringAll(signal: AbortSignal): Promise<void> {
  const { ddPhotoDownload, chkHighRes } = await readSettings();
  if (ddPhotoDownload === 'none') return;
  const usual = (file: Attachment) => usualPaths(file, chkHighRes === 'true');
  await bring((await pathsIn(filesOf(getPMO()), usual)).paths, signal);
}

/** Where a list was never loaded, nobody knows what it names: all stay. */
async function removeUnnamed(): Promise<void> {
  const every = (file: Attachment) => [file.thumbPhoto, file.smallPhoto, fullSize(file)];
  await removeOthers(async () => {
    const { paths, isWhole } = await pathsIn(everyFile(), every);
    return isWhole ? paths : undefined;
  });
}

/** Also of records that no list names any more. */
async function* everyFile(): Parts {
  yield* filesOf(getPMO());
  yield* filesOfAll();
}

type Parts = AsyncIterable<readonly unknown[] | undefined>;

/** These paths of all files, and whether no part was missing. */
async function pathsIn(
  parts: Parts,
  pathsOf: (file: Attachment) => readonly string[],
): Promise<{ paths: Set<string>; isWhole: boolean }> {
  const paths = new Set<string>();
  let isWhole = true;
  for await (const files of parts) {
    isWhole &&= files !== undefined;
    for (const file of files ?? []) {
      for (const path of pathsOf(decodeAttachment(file))) paths.add(path);
    }
  }
  return { paths, isWhole };
}

/**
 * During a first load, so that the records are seen with their photos at once. Nobody waits long for
 * that: the rest comes behind the main menu.
 */
export async function loadThumbs(run: Run): Promise<void> {
  const text = 'Loading document thumbnails';
  run.progress(text);
  const { paths } = await pathsIn(filesOf(run.session), (file) => [thumbnail(file, false)]);
  const lacking = await missing(paths);
  let done = 0;
  const tell = () => run.progress(text, (done += 1), lacking.length);
  const enough = AbortSignal.timeout(CONST.ONE_MINUTE);
  const over = AbortSignal.any([run.signal, enough]);
  try {
    await unlessEnded(fetchOnce(lacking, over, hasRoom, tell, FULL_SPEED), over);
  } catch (error) {
    if (error !== enough.reason) throw error;
  }
}
