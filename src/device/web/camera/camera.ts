/**
 * The phone's own camera app and photo library, behind a file field. Where a browser knows no way to
 * the camera, as on a desktop, the picture is taken from the live view.
 */
import { CameraFailure, type Camera } from '../../services.ts';
import { photographLive } from './live-view.ts';
import { toJpeg, withPicture } from './picture.ts';

export const webCamera: Camera = {
  async take(size) {
    if (!('capture' in HTMLInputElement.prototype)) return photographLive(size);
    const taken = await choose({ capture: 'environment' });
    return taken && withPicture(taken, (picture) => toJpeg(picture, size));
  },
  async pick(largest) {
    const chosen = await choose({});
    if (!chosen) return undefined;
    if (chosen.size > largest) throw new CameraFailure('too large');
    // A camera writes into its files where it was; nothing of that is in a picture drawn anew.
    return withPicture(chosen, (picture) => toJpeg(picture));
  },
};

/** The file that the user chooses; none when they close what has opened. */
async function choose(how: Partial<HTMLInputElement>): Promise<File | undefined> {
  const field = document.createElement('input');
  Object.assign(field, { type: 'file', accept: 'image/*', hidden: true }, how);
  // While the camera is open, some browsers forget a field that is not on the page.
  document.body.append(field);
  await new Promise((resolve) => {
    field.addEventListener('change', resolve);
    field.addEventListener('cancel', resolve);
    field.click();
  });
  field.remove();
  return field.files?.[0];
}
