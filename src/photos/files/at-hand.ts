/**
 * Has the files of the user's records on the device before they are asked for: whoever walks into a
 * basement finds them there.
 */
import { CONST } from '../../core/constants.ts';
import { getPMO } from '../../core/session/session.ts';
import { readSettings, SETTINGS } from '../../core/session/settings.ts';
import { onChanged } from '../../core/store/store.ts';
import { IdleTimeout } from '../../device/idle-timeout.ts';
import { filesOfAll } from '../../records/cache/record-files.ts';
import { removeLeftoverDrafts } from '../../records/leftover-drafts.ts';
import { isIdle } from '../../kit/idle.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { pause, raceAbort } from '../../sync/engine/pause.ts';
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
import { bring, FULL_SPEED, fetchOnce, missing, networkThere } from './bring.ts';
import { hasRoom, evictByPriority } from './copies.ts';
import { keptPaths, removeFile } from './server-files.ts';

/**
 * Until the signal ends: once there is a network and the user rests, and again after records have
 * brought other files, or the user wants others.
 */
export async function keepAtHand(signal: AbortSignal): Promise<void> {
  let walk = new AbortController();
  let isTidy = false;
  const look = async () => {
    walk.abort();
    walk = new AbortController();
    const over = AbortSignal.any([signal, walk.signal]);
    // They have just come, or are at work, and have better things for the device to do.
    do await pause(CONST.FIVE_SECONDS, over);
    while (!isIdle());
    await tidyPendingPhotos();
    await removeLeftoverDrafts();
    await networkThere(over);
    // Listed before the records are read: what comes meanwhile stays.
    const kept = isTidy ? [] : await keptPaths();
    const { files, isWhole } = await gather(filesOf(getPMO()), over);
    // Where a list was never loaded, nobody knows what it names.
    if (isWhole) await removeUnnamed(kept, files, over);
    isTidy = true;
    await bringUsual(files, over);
  };
  onChanged((keys) => {
    const isAboutFiles = keys.some((key) => NAMES_FILES.test(key) || isSetting(key));
    if (isAboutFiles) void quietly(look());
  }, signal);
  await quietly(look());
}

/** Files are named under keys that say so. */
const NAMES_FILES = /documents(_|$)/i;

const isSetting = (key: string) => (SETTINGS as readonly string[]).includes(key);

/** In the sizes that the user wants, and the order in which they matter. */
async function bringUsual(files: readonly Attachment[], signal: AbortSignal): Promise<void> {
  const { ddPhotoDownload, chkHighRes } = await readSettings();
  if (ddPhotoDownload === 'none') return;
  const paths = files.flatMap((file) => usualPaths(file, chkHighRes === 'true'));
  await bring(paths, signal, await evictByPriority(paths));
}

async function removeUnnamed(
  kept: readonly string[],
  named: readonly Attachment[],
  signal: AbortSignal,
): Promise<void> {
  const unnamed = new Set(kept);
  const keep = (files: readonly Attachment[]) => {
    for (const file of files) {
      for (const path of [file.thumbPhoto, file.smallPhoto, fullSize(file)]) unnamed.delete(path);
    }
  };
  keep(named);
  // They may belong to records that no list names any more.
  if (unnamed.size > 0) keep((await gather(filesOfAll(), signal)).files);
  for (const path of unnamed) await removeFile(path);
}

/** All of these files, and whether no part was missing. */
async function gather(
  parts: AsyncIterable<readonly unknown[] | undefined>,
  signal: AbortSignal,
): Promise<{ files: readonly Attachment[]; isWhole: boolean }> {
  const files: Attachment[] = [];
  let isWhole = true;
  for await (const part of parts) {
    signal.throwIfAborted();
    isWhole &&= part !== undefined;
    files.push(...(part ?? []).map(decodeAttachment));
  }
  return { files, isWhole };
}

/**
 * During a first load, so that the records are seen with their photos at once. Nobody waits long for
 * that: the rest comes behind the main menu.
 */
export async function loadThumbs(run: Run): Promise<void> {
  const text = 'Loading document thumbnails';
  run.progress(text);
  const { files } = await gather(filesOf(run.session), run.signal);
  const lacking = await missing(files.map((file) => thumbnail(file, false)));
  let done = 0;
  // Where none comes, there is nothing to wait for.
  const idle = new IdleTimeout(CONST.HALF_MINUTE);
  const tell = () => {
    idle.restart();
    run.progress(text, (done += 1), lacking.length);
  };
  const enough = AbortSignal.any([AbortSignal.timeout(CONST.ONE_MINUTE), idle.signal]);
  const over = AbortSignal.any([run.signal, enough]);
  try {
    await raceAbort(fetchOnce(lacking, over, hasRoom, tell, FULL_SPEED), over);
  } catch (error) {
    if (error !== enough.reason) throw error;
  } finally {
    idle.clear();
  }
}
