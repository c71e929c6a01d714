/** Says whether the user is idle, so that background work doesn't disturb them. */
import { isRecent } from '../core/recent.ts';

/** In milliseconds. */
const LONG_ENOUGH = 5000;

let touched = 0;
for (const touch of ['pointerdown', 'keydown']) {
  addEventListener(touch, () => (touched = Date.now()), { capture: true, passive: true });
}

export function isIdle(): boolean {
  return !isRecent(touched, LONG_ENOUGH);
}

/** Such as a question to the user, or the progress of a refresh. */
export function isDialogOpen(): boolean {
  return document.querySelector('dialog[open]') !== null;
}
