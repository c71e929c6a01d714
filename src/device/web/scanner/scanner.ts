/**
 * A dialog that scans a code with the camera. The user can always type its text instead: the label may be
 * torn, the room dark, or the device without a camera.
 */
import { CameraFailure, type Scanner } from '../../services.ts';
import { openCamera } from '../camera/live-view.ts';
import { element } from '../element.ts';
import { createDetector } from './detector.ts';
import './scanner.css';

/** Of the camera's images, in pixels: enough to read a small label at arm's length. */
const WIDTH = 1280;
/** In milliseconds, between two images that are searched for a code. */
const PAUSE = 100;

const WHY: Partial<Record<CameraFailure['reason'], string>> = {
  'not allowed': 'Vantro may not use the camera.',
  'in use': 'Another app is using the camera.',
};

export const webScanner: Scanner = {
  async scan() {
    const { dialog, view, torch, hint, field } = build();
    const closed = new Promise((resolve) => dialog.addEventListener('close', resolve));
    document.body.append(dialog);
    dialog.showModal();
    const controller = new AbortController();
    void watch(view, torch, controller.signal).then(
      (code) => code && dialog.close(code),
      (error: unknown) => {
        view.hidden = true;
        const why = error instanceof CameraFailure && WHY[error.reason];
        hint.textContent = `${why || 'There is no camera to scan with.'} Please type the code.`;
        field.focus();
      },
    );
    await closed;
    controller.abort();
    dialog.remove();
    return dialog.returnValue || undefined;
  },
};

/** Resolves to the text of the first code in sight, or to undefined when the signal aborts. */
async function watch(
  view: HTMLVideoElement,
  torch: HTMLButtonElement,
  signal: AbortSignal,
): Promise<string | undefined> {
  const [stream, read] = await Promise.all([openCamera(WIDTH), createDetector()]);
  const [track] = stream.getVideoTracks();
  const stop = () => track?.stop();
  if (signal.aborted) stop();
  signal.addEventListener('abort', stop);
  if (track) offerTorch(track, torch);
  view.srcObject = stream;
  while (!signal.aborted) {
    // Another app has taken the camera, or the user has locked it: the last image stands still.
    if (track?.readyState === 'ended') throw new CameraFailure('in use');
    const code = view.readyState >= view.HAVE_CURRENT_DATA && (await read(view));
    if (code) {
      // The user may be looking at the machine, not at the phone.
      navigator.vibrate?.(100);
      return code;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
  return undefined;
}

/** TypeScript's types of the camera lack its light. */
type WithTorch<T> = T & { torch?: boolean };

function offerTorch(track: MediaStreamTrack, button: HTMLButtonElement): void {
  const able: WithTorch<MediaTrackCapabilities> = track.getCapabilities?.() ?? {};
  button.hidden = !able.torch;
  button.addEventListener('click', () => {
    const isOn = button.getAttribute('aria-pressed') !== 'true';
    const light: WithTorch<MediaTrackConstraintSet> = { torch: isOn };
    void track.applyConstraints({ advanced: [light] }).then(
      () => button.setAttribute('aria-pressed', String(isOn)),
      () => (button.hidden = true),
    );
  });
}

function build() {
  const dialog = element('dialog', { className: 'scanner' });
  dialog.setAttribute('aria-label', 'Scan Code');
  const view = element('video', { autoplay: true, muted: true, playsInline: true });
  const torch = element('button', { type: 'button', textContent: 'Light', hidden: true });
  const hint = element('p', { textContent: 'Point the camera at the code, or type it.' });
  hint.setAttribute('role', 'status');
  // In the field, the focus would bring up the phone's keyboard over the camera's view.
  hint.tabIndex = -1;
  hint.autofocus = true;
  const field = element('input', { autocomplete: 'off', enterKeyHint: 'go', required: true });
  field.setAttribute('aria-label', 'Code');
  field.setAttribute('autocapitalize', 'off');
  // Whoever has keys, or a scanner that types, needn't find the field first.
  hint.addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (key.length === 1 && !ctrlKey && !metaKey) field.focus();
  });
  const cancel = element('button', { type: 'button', textContent: 'Cancel', className: 'plain' });
  cancel.addEventListener('click', () => dialog.close());
  const use = element('button', { textContent: 'Use Code', className: 'main' });
  const form = element('form', {});
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    if (field.value.trim()) dialog.close(field.value.trim());
  });
  form.append(hint, field, cancel, use);
  dialog.append(view, torch, form);
  return { dialog, view, torch, hint, field };
}
