/** Pictures as the client keeps them: upright JPEG files. */
import { CameraFailure, type PictureSize } from '../../services.ts';

/** In pixels: some phones draw nothing at all on a larger canvas. */
const LARGEST = 16_000_000;
const GOOD = 90;

type Drawable = HTMLImageElement | HTMLVideoElement;

/** The name says when it came here; cameras give every photo the same one. */
function asPhoto(content: Blob): File {
  return new File([content], `cdv_photo_${Date.now()}.jpg`, { type: 'image/jpeg' });
}

/** Works on whatever the browser can show as a picture. */
export async function withPicture<T>(
  file: Blob,
  work: (picture: HTMLImageElement) => T,
): Promise<Awaited<T>> {
  const picture = new Image();
  picture.src = URL.createObjectURL(file);
  try {
    await picture.decode().catch((error: unknown) => {
      throw new CameraFailure('no picture', error);
    });
    return await work(picture);
  } finally {
    URL.revokeObjectURL(picture.src);
  }
}

/** Draws the picture anew, upright, and no larger than wished; in its own size without a wish. */
export async function toJpeg(picture: Drawable, size?: PictureSize): Promise<File> {
  const [width, height] = sizeOf(picture);
  const [long, short] = [Math.max(width, height), Math.min(width, height)];
  const room = size
    ? Math.min(size.height / long, size.width / short)
    : Math.sqrt(LARGEST / (width * height));
  const scale = Math.min(room, 1);
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const context = canvas.getContext('2d')!;
  // What was transparent would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  const quality = (size?.quality ?? GOOD) / 100;
  return asPhoto(await canvas.convertToBlob({ type: 'image/jpeg', quality }));
}

function sizeOf(picture: Drawable): [width: number, height: number] {
  return picture instanceof HTMLVideoElement
    ? [picture.videoWidth, picture.videoHeight]
    : [picture.naturalWidth, picture.naturalHeight];
}
