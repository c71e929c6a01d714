/**
 * Takes pictures with the phone's camera app, and chooses them from its photo library, both through a file
 * field. Desktop browsers can't open a camera app: there the picture is taken from a live view.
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
  async pick(mostBytes) {
    const chosen = await choose({});
    if (!chosen) return undefined;
    if (chosen.size > mostBytes) throw new CameraFailure('too large');
    // Photo files contain the position of the camera. Drawing the picture again leaves that out.
    return withPicture(chosen, (picture) => toJpeg(picture));
  },
};

/** Undefined if the user closes the picker. */
async function choose(attributes: Partial<HTMLInputElement>): Promise<File | undefined> {
  const field = document.createElement('input');
  Object.assign(field, { type: 'file', accept: 'image/*', hidden: true }, attributes);
  // Some browsers drop a field that isn't in the page while the camera is open.
  document.body.append(field);
  await new Promise((resolve) => {
    field.addEventListener('change', resolve);
    field.addEventListener('cancel', resolve);
    // A click would open it only while the tap is handled: on iPhones nothing came up once a photo was saved.
    field.showPicker();
  });
  field.remove();
  return field.files?.[0];
}
