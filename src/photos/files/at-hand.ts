/**
 * Has the files of the user's records on the device before they are asked for: whoever walks into a
 * basement finds them there.
 */
import { CONST } from '../../core/constants.ts';
import { getPMO } from '../../core/session/session.ts';
import { readSettings, SETTINGS } from '../../core/session/settings.ts';
import { onChanged } from '../../core/store/store.ts';
import { exec } from '../../device/bridge.ts';
import { unlessEnded } from '../../sync/engine/pause.ts';
import type { Run } from '../../sync/engine/run.ts';
import { filesOf, seenFiles } from '../../sync/modules.ts';
import {
  decodeAttachment,
  fullSize,
  thumbnail,
  usualPaths,
  type Attachment,
} from '../attachment.ts';
import { tidyPendingPhotos } from '../pending-photos.ts';
import { bring, fetchOnce, missing } from './bring.ts';
import { removeOthers } from './server-files.ts';

/** The rest is for the user's own work. */
const ROOM_TO_LEAVE = 0.1;

const hasRoom = async () => (await exec('DataStorage', 'free', [])) >= ROOM_TO_LEAVE;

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
    const isAboutFiles = keys.some((key) => key.endsWith('_documents') || isSetting(key));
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

const isSetting = (key: string) => (SETTINGS as readonly string[]).includes(key);

async function bringAll(signal: AbortSignal): Promise<void> {
  const { ddPhotoDownload, chkHighRes } = await readSettings();
  if (ddPhotoDownload === 'none') return;
  await bring(usualPaths(await namedFiles(), chkHighRes === 'true'), signal, hasRoom);
}

async function namedFiles(): Promise<Attachment[]> {
  const files = await filesOf(getPMO());
  return files.flatMap((one) => one ?? []).map(decodeAttachment);
}

/** Where a list was never loaded, nobody knows what it names: all stay. */
async function removeUnnamed(): Promise<void> {
  await removeOthers(async () => {
    const files = await filesOf(getPMO());
    if (files.includes(undefined)) return undefined;
    const all = [...files.flatMap((one) => one!), ...(await seenFiles())];
    const named = all.map(decodeAttachment);
    return named.flatMap((file) => [file.thumbPhoto, file.smallPhoto, fullSize(file)]);
  });
}

/**
 * During a first load, so that the records are seen with their photos at once. Nobody waits long for
 * that: the rest comes behind the main menu.
 */
export async function loadThumbs(run: Run): Promise<void> {
  const text = 'Loading document thumbnails';
  run.progress(text);
  const files = await namedFiles();
  const paths = await missing(files.map((file) => thumbnail(file, false)));
  let done = 0;
  const tell = () => run.progress(text, (done += 1), paths.length);
  const enough = AbortSignal.timeout(CONST.ONE_MINUTE);
  const over = AbortSignal.any([run.signal, enough]);
  try {
    await unlessEnded(fetchOnce(paths, over, hasRoom, tell), over);
  } catch (error) {
    if (error !== enough.reason) throw error;
  }
}
