/** Whether the user leaves the page alone: then other work holds up nobody. */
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

/** Whether something stands above the page that the user has to answer, or a refresh. */
export function isDialogOpen(): boolean {
  return document.querySelector('dialog[open]') !== null;
}
