/** Small copies of pictures, for lists. Each is stored once it was shown, and deleted with its picture. */
import { StorageFailure, type Files } from '../../services.ts';
import type { Database } from './database.ts';
import { FILES_TABLE, THUMBNAILS_TABLE } from './files.ts';

/**
 * In pixels: some three times the picture in a list's row, so that it is sharp on every phone. It shows the middle
 * of the photo in that shape: scaled down as a whole, a narrow strip could take a gigabyte.
 */
const WIDTH = 240;
const HEIGHT = 180;

export function webThumbnails(
  database: Database,
  files: Pick<Files, 'read'>,
): Files['readThumbnail'] {
  async function find(address: string): Promise<Blob | undefined> {
    const kept = await database.transact(
      [THUMBNAILS_TABLE],
      'readonly',
      (transaction) =>
        transaction.objectStore(THUMBNAILS_TABLE).get(address) as Promise<ArrayBuffer | undefined>,
    );
    if (kept) return new Blob([kept], { type: 'image/jpeg' });
    const picture = await files.read(address);
    const thumbnail = picture && (await scaleDown(picture));
    if (thumbnail) await keep(address, await thumbnail.arrayBuffer());
    return thumbnail ?? picture;
  }

  async function keep(address: string, thumbnail: ArrayBuffer): Promise<void> {
    try {
      await database.transactOnce(
        [FILES_TABLE, THUMBNAILS_TABLE],
        'readwrite',
        async (transaction) => {
          // The picture may have been removed meanwhile.
          const isThere = await transaction.objectStore(FILES_TABLE).getKey(address);
          if (isThere) await transaction.objectStore(THUMBNAILS_TABLE).put(thumbnail, address);
        },
        'relaxed',
      );
    } catch (error) {
      // If there is no room for it, it is made again the next time.
      if (!(error instanceof StorageFailure)) throw error;
    }
  }

  let last: Promise<unknown> = Promise.resolve();
  /** One at a time, since a large picture takes some 50 MB while it is scaled down. */
  return (address) => {
    const found = last.then(() => find(address));
    last = found.catch(() => {});
    return found;
  };
}

/** Undefined if the browser can't do it. */
async function scaleDown(picture: File): Promise<Blob | undefined> {
  try {
    const bitmap = await createImageBitmap(picture);
    const scale = Math.max(WIDTH / bitmap.width, HEIGHT / bitmap.height);
    const [width, height] = [WIDTH / scale, HEIGHT / scale];
    const [left, top] = [(bitmap.width - width) / 2, (bitmap.height - height) / 2];
    const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
    const context = canvas.getContext('2d')!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, left, top, width, height, 0, 0, WIDTH, HEIGHT);
    bitmap.close();
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.6 });
  } catch {
    return undefined;
  }
}
