/**
 * Downloads the files of the user's records before they are opened, so that they can be seen without a
 * network.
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
import { raceAbort } from '../../core/race-abort.ts';
import { pause } from '../../sync/engine/pause.ts';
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
 * Downloads them while the user is idle and online, and again when the files of records or the settings have
 * changed, until the signal aborts.
 */
export async function keepAtHand(signal: AbortSignal): Promise<void> {
  let walk = new AbortController();
  let isTidy = false;
  const look = async () => {
    walk.abort();
    walk = new AbortController();
    const over = AbortSignal.any([signal, walk.signal]);
    // Right after the start and during work, the device is busy with what the user does.
    do await pause(CONST.FIVE_SECONDS, over);
    while (!isIdle());
    await tidyPendingPhotos();
    await removeLeftoverDrafts();
    await networkThere(over);
    // Listed before the records are read, so that files downloaded meanwhile aren't deleted.
    const kept = isTidy ? [] : await keptPaths();
    const { files, isWhole } = await gather(filesOf(getPMO()), over);
    // If a list was never loaded, the files of its records aren't known.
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

/** The keys under which the files of records are listed. */
const NAMES_FILES = /documents(_|$)/i;

const isSetting = (key: string) => (SETTINGS as readonly string[]).includes(key);

/** Downloads the files in the sizes that the user has chosen, in order of priority. */
async function bringUsual(files: readonly Attachment[], signal: AbortSignal): Promise<void> {
  const { ddPhotoDownload, chkHighRes } = await readSettings();
  if (ddPhotoDownload === 'none') return;
  const paths = files.flatMap((file) => usualPaths(file, chkHighRes === 'true'));
  await bring(paths, signal, await evictByPriority(paths));
}

/** Deletes files that no record lists any more. */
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
  // The others may belong to records that are stored, but in no list.
  if (unnamed.size > 0) keep((await gather(filesOfAll(), signal)).files);
  for (const path of unnamed) await removeFile(path);
}

/** All of these files. `isWhole` is false if a part was missing. */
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
 * Downloads the thumbnails during the first load, for a minute at most. The others follow while the client is
 * in use.
 */
export async function loadThumbs(run: Run): Promise<void> {
  const text = 'Loading document thumbnails';
  run.progress(text);
  const { files } = await gather(filesOf(run.session), run.signal);
  const lacking = await missing(files.map((file) => thumbnail(file, false)));
  let done = 0;
  // Ends earlier if no thumbnail arrives.
  const idle = new IdleTimeout(CONST.HALF_MINUTE);
  const showProgress = () => {
    idle.restart();
    run.progress(text, (done += 1), lacking.length);
  };
  const enough = AbortSignal.any([AbortSignal.timeout(CONST.ONE_MINUTE), idle.signal]);
  const over = AbortSignal.any([run.signal, enough]);
  try {
    await raceAbort(fetchOnce(lacking, over, hasRoom, showProgress, FULL_SPEED), over);
  } catch (error) {
    if (error !== enough.reason) throw error;
  } finally {
    idle.clear();
  }
}
