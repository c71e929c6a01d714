import { expect, test } from 'vitest';
import { makeZoomable } from './zoom.ts';

test('A double tap enlarges a photo, and the next one shows all of it again', () => {
  const box = document.body.appendChild(document.createElement('div'));
  makeZoomable(box);
  let now = performance.now();
  const tap = (after: number) => {
    const click = new PointerEvent('click', { pointerType: 'touch', detail: 1, bubbles: true });
    Object.defineProperty(click, 'timeStamp', { value: (now += after) });
    box.dispatchEvent(click);
    return box.style.getPropertyValue('--zoom');
  };
  expect([1000, 150, 1000, 150].map(tap)).toEqual(['', '3', '3', '1']);
  box.remove();
});
