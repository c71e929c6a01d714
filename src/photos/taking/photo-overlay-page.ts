/**
 * The page for adding photos from the camera or the library, one after the other. The caller saves each
 * photo:
 *
 *     await ask('pagePhotoOverlay', { draftKey, keep: (photo, alongside) => … });
 */
import { html, render } from 'lit-html';
import { getPMO, ownerOf } from '../../core/session/session.ts';
import { readSettings } from '../../core/session/settings.ts';
import { stay } from '../../core/session/stay.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKVs } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import type { PictureSize } from '../../device/services.ts';
import { bindEvent, getDOM, tap } from '../../kit/controls/binding.ts';
import { draft, storeKeyOf, type Draft } from '../../kit/drafts.ts';
import { nalert } from '../../kit/dialogs.ts';
import { attempt } from '../../kit/failures.ts';
import { say } from '../../kit/news.ts';
import { ask, goBackOne, type OpenPage, type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { trackPosition } from '../../records/position/position.ts';
import markup from './photo-overlay-page.html?raw';
import { keepTaken, NO_PHOTO, type KeepPhoto, type TakenPhoto } from './taken-photo.ts';
import './taking.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePhotoOverlay: {
      /** The key of the draft that holds a photo until it is saved, over a restart, too. */
      readonly draftKey: string;
      /** Saves a photo. Until that is done, photo and comment stay on screen. */
      readonly keep: KeepPhoto;
      /** Whether the user chooses if tenants see the photo; by default yes. */
      readonly asksForTenants?: boolean;
      /** For a single photo of any size, without a preview or a comment. */
      readonly isPlain?: boolean;
    };
  }
  interface Answers {
    pagePhotoOverlay: 'done';
  }
}

/** In bytes, for a photo from the library; with `isPlain` there is no limit. */
const LARGEST = 25_000 * 1024;

/** By the user's setting. */
const SIZES: Readonly<Record<string, PictureSize>> = {
  '0': { width: 682, height: 1024, quality: 45 },
  '1': { width: 512, height: 768, quality: 25 },
};

export function pagePhotoOverlayLoaded({
  args: { draftKey, keep, asksForTenants = true, isPlain = false },
  answer,
  signal,
}: OpenPage<'pagePhotoOverlay'>): void {
  const sources = getDOM('photoSources');
  let working: Promise<unknown> = Promise.resolve();
  const closed = new Promise((close) => signal.addEventListener('abort', close));
  /** The camera or library is open. */
  let isChoosing = false;
  // The draft stays locked until its photo is stored, even if the page is closed before. An open camera doesn't
  // keep it locked, since some never return.
  const done = closed.then(() => (isChoosing ? undefined : working));
  const opening = openDraft(draftKey, signal, done);
  // Read in advance, since the browser opens a camera only right after a tap.
  const settings = readSettings();
  const user = ownerOf(getPMO());
  /** By now the phone may be in the hands of the next user. */
  const isTheirs = () => ownerOf(getPMO()) === user;

  async function add(isFromCamera: boolean, isPublic = false): Promise<void> {
    await opening;
    const { ddCameraSettings } = await settings;
    isChoosing = true;
    const picture = isFromCamera
      ? await device.camera.take(SIZES[ddCameraSettings] ?? SIZES['1']!)
      : await device.camera.pick(isPlain ? Infinity : LARGEST);
    isChoosing = false;
    if (!picture) {
      await answer('done');
      return;
    }
    // Otherwise it would be the next user's photo.
    if (!isTheirs()) return;
    // If the user has gone back meanwhile, another page may be using the draft.
    const unsaved = await (signal.aborted ? openDraft(draftKey, signal, working) : opening);
    unsaved.change({ isFromCamera, isPublic });
    // Stored at once, in case the phone ends the client. If there is no room, the user hears of it on Save.
    const isKept = await tryStore(keepPicture(unsaved, picture));
    if (!signal.aborted) return handOver(picture);
    if (stay().aborted || !isTheirs()) return;
    if (isKept) say('Your photo waits under Add Photo.');
    else await nalert(STRINGS.NOT_SAVED_FULL);
  }

  async function handOver(picture: File): Promise<void> {
    if (!isPlain) return preview(picture);
    await keepTaken(await opening, picture, keep);
    await answer('done');
  }

  async function preview(picture: File): Promise<void> {
    const next = await ask('pageCameraVerify', {
      picture,
      unsaved: await opening,
      keep,
      asksForTenants,
    });
    if (next?.wantsMore) {
      // If saving took too long, the browser opens the camera only after another tap.
      if (navigator.userActivation.isActive) await add(true, next.isPublic);
    } else if (next) await answer('done');
  }

  /** Offers the photo that wasn't saved the last time. */
  async function resume(): Promise<void> {
    const unsaved = await opening;
    const { address } = unsaved.value;
    const picture = address && (await device.files.read(address));
    if (!picture || signal.aborted) return;
    // It may have been taken at another place, so it gets no position.
    unsaved.change({ isFromCamera: false });
    await handOver(picture);
  }

  /** Only one photo is added at a time, since all share a draft: the next one would replace it. */
  async function alone(work: () => Promise<void>): Promise<void> {
    sources.inert = true;
    const done = work().finally(() => (sources.inert = false));
    working = done.catch(() => {});
    await done;
  }

  bindEvent('btnClosePhotoOverlay', 'click', goBackOne);
  render(
    html`<button id="btnAddPhotoCamera" @click=${tap(() => alone(() => add(true)))}>
        ${icon('camera')}Take Camera Photo
      </button>
      <button id="btnAddPhotoGallery" @click=${tap(() => alone(() => add(false)))}>
        ${icon('photo')}Add From Gallery
      </button>`,
    sources,
  );
  void attempt(() => alone(resume));
}

export function pagePhotoOverlayShown({ args, signal }: Visit<'pagePhotoOverlay'>): void {
  if (!args.isPlain) trackPosition(signal);
}

/**
 * Opens a draft that no other page or window is using, and locks it until `done` resolves: otherwise their
 * photos would replace each other. A draft that still holds a photo comes first; where the page is closed
 * already, nobody could see that photo, and an empty draft is taken.
 */
async function openDraft(
  key: string,
  signal: AbortSignal,
  done: Promise<unknown>,
): Promise<Draft<TakenPhoto>> {
  const keys = [key, `${key}_2`, `${key}_3`];
  const stored = await getKVs(keys.map(storeKeyOf));
  const withPhoto = keys.filter((_, index) => stored[index]);
  const empty = keys.filter((_, index) => !stored[index]);
  for (const one of signal.aborted ? empty : [...withPhoto, ...empty]) {
    if (await tryLock(one, done)) return draft(one, NO_PHOTO, signal);
  }
  throw new Error('Too many photos are being added here.');
}

/** Locks the draft until `done` resolves. False if it is locked already. */
function tryLock(key: string, done: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    void navigator.locks.request(storeKeyOf(key), { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock && done;
    });
  });
}

async function keepPicture(unsaved: Draft<TakenPhoto>, picture: File): Promise<void> {
  const address = await device.files.write(picture);
  unsaved.change({ address });
  await unsaved.keepWith([], {});
  // Lists will need it. It is made now, while the user writes a comment.
  void tryStore(device.files.readThumbnail(address));
}
