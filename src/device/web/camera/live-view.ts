/** A dialog with the live image of the camera, in which the user takes a picture. */
import { CameraFailure, type PictureSize } from '../../services.ts';
import { element } from '../element.ts';
import { toJpeg } from './picture.ts';
import './live-view.css';

export async function photographLive(size: PictureSize): Promise<File | undefined> {
  const dialog = element('dialog', { className: 'live-view' });
  dialog.setAttribute('aria-label', 'Camera');
  const view = element('video', {
    autoplay: true,
    muted: true,
    playsInline: true,
  });
  const cancel = button('Cancel', 'plain', () => dialog.close());
  const take = button('Take Photo', 'main', () => dialog.close('taken'));
  take.disabled = true;
  view.addEventListener('playing', () => {
    take.disabled = false;
  });
  dialog.append(view, cancel, take);
  document.body.append(dialog);
  const closed = new Promise<void>((resolve) => {
    dialog.addEventListener('close', () => resolve());
  });
  // A camera takes a moment to start: the dialog is open by then, so the user can cancel.
  dialog.showModal();
  const opening = openCamera(size.height);
  try {
    view.srcObject = (await Promise.race([opening, closed])) ?? null;
    await closed;
    return dialog.returnValue === 'taken' ? await toJpeg(view, size) : undefined;
  } finally {
    void opening.then(stop, () => {});
    dialog.remove();
  }
}

function stop(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** By the names of the browser's errors. Some say that they were interrupted if another app has the camera. */
const REASONS: Readonly<Record<string, CameraFailure['reason']>> = {
  NotAllowedError: 'not allowed',
  NotReadableError: 'in use',
  AbortError: 'in use',
};

/** Opens the camera at the back of the phone, with images of about this width in pixels. */
export async function openCamera(width: number): Promise<MediaStream> {
  // Browsers offer the camera only to pages from https or this device.
  if (!navigator.mediaDevices) throw new CameraFailure('no camera');
  const video = { facingMode: 'environment', width: { ideal: width } };
  try {
    return await navigator.mediaDevices.getUserMedia({ video });
  } catch (error) {
    throw new CameraFailure(REASONS[(error as Error).name] ?? 'no camera', error);
  }
}

function button(label: string, className: string, press: () => void): HTMLButtonElement {
  const made = element('button', { className, textContent: label });
  made.addEventListener('click', press);
  return made;
}
