/** Whether the user leaves the page alone: then other work holds up nobody. */
import { isRecent } from '../core/recent.ts';

/** In milliseconds. */
const REST = 5000;

let touched = 0;
for (const touch of ['pointerdown', 'keydown']) {
  addEventListener(touch, () => (touched = Date.now()), { capture: true, passive: true });
}

export function isResting(): boolean {
  return !isRecent(touched, REST);
}
