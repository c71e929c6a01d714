/** What the camera sees, until the user takes a picture or closes it. */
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
  // A camera takes its time to start: the user sees that, and can go back meanwhile.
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

/** The one at the back of the phone; pictures are at best so many pixels wide. */
export async function openCamera(width: number): Promise<MediaStream> {
  // Browsers give it to pages from a safe address only.
  if (!navigator.mediaDevices) throw new CameraFailure('no camera');
  const video = { facingMode: 'environment', width: { ideal: width } };
  try {
    return await navigator.mediaDevices.getUserMedia({ video });
  } catch (error) {
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError';
    throw new CameraFailure(isRefused ? 'not allowed' : 'no camera', error);
  }
}

function button(label: string, className: string, press: () => void): HTMLButtonElement {
  const element = document.createElement('button');
  element.className = className;
  element.textContent = label;
  element.addEventListener('click', press);
  return element;
}
