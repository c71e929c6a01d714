/**
 * How the user adds photos, whatever they are for: from the camera or the library, one after the
 * other. Who asks says what is done with each:
 *
 *     await ask('pagePhotoOverlay', { draftKey, keep: (photo, alongside) => … });
 */
import { html, render } from 'lit-html';
import { readSettings } from '../../core/session/settings.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKVs } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { exec } from '../../device/bridge.ts';
import type { PictureSize } from '../../device/services.ts';
import { bindEvent, getDOM, tap } from '../../kit/controls/binding.ts';
import { draft, storeKeyOf, type Draft } from '../../kit/drafts.ts';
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
      /** Names the photo that isn't saved yet: neither a restart nor a way elsewhere loses it. */
      readonly draftKey: string;
      /**
       * Keeps a photo for good, and the steps in the same transaction. Until that is done the user has
       * photo and text before them; when it fails they hear why, and still have them.
       */
      readonly keep: KeepPhoto;
      /** Whether the user says if tenants see the photo; they do where nothing is said. */
      readonly asksForTenants?: boolean;
      /** For one photo of any size, which is handed over as it is: nothing is said of it. */
      readonly isPlain?: boolean;
    };
  }
  interface Answers {
    pagePhotoOverlay: 'done';
  }
}

/** In bytes, for a photo of the library that is not plain. */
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
  // A photo may still be on its way when the user has gone back.
  const opening = openDraft(
    draftKey,
    signal,
    closed.then(() => working),
  );
  // Asked for now: a camera opens only right after a tap.
  const settings = readSettings();

  async function add(isFromCamera: boolean, isPublic = false): Promise<void> {
    const unsaved = await opening;
    const { ddCameraSettings } = await settings;
    const picture = isFromCamera
      ? await exec('Camera', 'take', [SIZES[ddCameraSettings] ?? SIZES['1']!])
      : await exec('Camera', 'pick', [isPlain ? Infinity : LARGEST]);
    if (!picture) {
      await answer('done');
      return;
    }
    unsaved.change({ isFromCamera, isPublic });
    // Should the phone end the client now, the photo is there again. Without room, Save says so.
    const isKept = await tryStore(keepPicture(unsaved, picture));
    if (!signal.aborted) await handOver(picture);
    else say(isKept ? 'Your photo waits under Add Photo.' : STRINGS.NOT_SAVED_FULL);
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
      // Where saving took longer than a tap counts, the user taps once more.
      if (navigator.userActivation.isActive) await add(true, next.isPublic);
    } else if (next) await answer('done');
  }

  async function goOn(): Promise<void> {
    const unsaved = await opening;
    const { address } = unsaved.value;
    const picture = address && (await exec('Files', 'read', [address]));
    if (!picture || signal.aborted) return;
    // The user may have taken it somewhere else.
    unsaved.change({ isFromCamera: false });
    await handOver(picture);
  }

  /** One photo after the other, whatever is tapped: the next would take the place of the one before. */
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
  void attempt(() => alone(goOn));
}

export function pagePhotoOverlayShown({ args, signal }: Visit<'pagePhotoOverlay'>): void {
  if (!args.isPlain) trackPosition(signal);
}

/**
 * Whoever adds photos has a draft of their own until it is `over`: others, in this window or
 * another one, would put their photo in the place of theirs. What was left comes first.
 */
async function openDraft(
  key: string,
  signal: AbortSignal,
  over: Promise<unknown>,
): Promise<Draft<TakenPhoto>> {
  const keys = [key, `${key}_2`, `${key}_3`];
  const kept = await getKVs(keys.map(storeKeyOf));
  const left = keys.filter((_, index) => kept[index]);
  for (const one of new Set([...left, ...keys])) {
    if (await isFree(one, over)) return draft(one, NO_PHOTO, signal);
  }
  throw new Error('Too many photos are being added here.');
}

/** Whether nobody had it; it is taken then until that is `over`. */
function isFree(key: string, over: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    void navigator.locks.request(storeKeyOf(key), { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock && over;
    });
  });
}

async function keepPicture(unsaved: Draft<TakenPhoto>, picture: File): Promise<void> {
  unsaved.change({ address: await exec('Files', 'write', [picture]) });
  await unsaved.keepWith([], {});
}
