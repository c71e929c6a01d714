/** Converts pictures to the form in which the client stores them: upright JPEG files. */
import { CameraFailure, type PictureSize } from '../../services.ts';

/** In pixels. On a larger canvas, some phones draw nothing. */
const LARGEST = 16_000_000;
/** Of the JPEG file, from 0 to 100, where the caller names none. */
const QUALITY = 90;

type Drawable = HTMLImageElement | HTMLVideoElement;

/** Named by the time: cameras give every photo the same name. */
function asPhoto(content: Blob): File {
  return new File([content], `cdv_photo_${Date.now()}.jpg`, { type: 'image/jpeg' });
}

/** Decodes a file, and throws if the browser can't show it as a picture. */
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

/** Draws the picture upright into a JPEG file, scaled down to `size` if one is given. */
export async function toJpeg(picture: Drawable, size?: PictureSize): Promise<File> {
  const [width, height] = sizeOf(picture);
  const [long, short] = [Math.max(width, height), Math.min(width, height)];
  const largestScale = size
    ? Math.min(size.height / long, size.width / short)
    : Math.sqrt(LARGEST / (width * height));
  const scale = Math.min(largestScale, 1);
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const context = canvas.getContext('2d')!;
  // Transparent parts would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  const quality = (size?.quality ?? QUALITY) / 100;
  return asPhoto(await canvas.convertToBlob({ type: 'image/jpeg', quality }));
}

function sizeOf(picture: Drawable): [width: number, height: number] {
  return picture instanceof HTMLVideoElement
    ? [picture.videoWidth, picture.videoHeight]
    : [picture.naturalWidth, picture.naturalHeight];
}
