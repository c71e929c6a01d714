/**
 * Knows the second half of a double tap. Browsers count the clicks of a mouse, but most phones report each half as
 * a tap of its own: there, time and place have to tell.
 */

/** How close together the halves are, in milliseconds and in pixels. */
const QUICK = 300;
const NEAR = 40;

let last = { timeStamp: -Infinity, clientX: 0, clientY: 0 };
let isLastRepeated = false;

/** Whether the tap that is being handled quickly follows another one at the same place. */
export const isRepeated = (): boolean => isLastRepeated;

function follow({ detail, timeStamp, clientX, clientY, pointerType }: PointerEvent): void {
  const isCounted = detail !== 1 || pointerType === 'mouse';
  const isClose =
    timeStamp - last.timeStamp < QUICK &&
    Math.hypot(clientX - last.clientX, clientY - last.clientY) < NEAR;
  isLastRepeated = isCounted ? detail > 1 : isClose;
  last = { timeStamp, clientX, clientY };
}

// All taps, also those on dialogs: the second half of one that closes a dialog goes to what is below it.
// Tests in Node have no document.
const page = globalThis.document as Document | undefined;
page?.addEventListener('click', follow, { capture: true });
