/** Registers the pages for photos, and starts what keeps files and pending photos up to date. */
import { device } from '../device/bridge.ts';
import { registerPages } from '../kit/pages.ts';
import { registerData } from '../sync/modules.ts';
import { evictCopies } from './files/copies.ts';
import { followUploads } from './pending-photos.ts';

const atHand = () => import('./files/at-hand.ts');

export function registerPhotos(): void {
  registerPages({
    pagePhotoOverlay: () => import('./taking/photo-overlay-page.ts'),
    pageCameraVerify: () => import('./taking/camera-verify-page.ts'),
    pagePhoto: () => import('./gallery/photo-page.ts'),
  });
  followUploads();
  registerData({ loaders: { loadThumbs: async (run) => (await atHand()).loadThumbs(run) } });
}

/** On a full disk the copies of the server's files are evicted first, before a write fails. */
export function evictCopiesWhenFull(): void {
  device.storage.onFull(evictCopies);
}

/** Downloads files in advance until the user logs out. */
export async function keepFilesAtHand(signal: AbortSignal): Promise<void> {
  await (await atHand()).keepAtHand(signal);
}
