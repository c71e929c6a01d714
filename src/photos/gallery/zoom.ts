/** Enlarges the content of a box with two fingers or a double tap. One finger scrolls it, as on any page. */
import { isRepeated } from '../../kit/controls/double-tap.ts';

const LARGEST_ZOOM = 8;
const DOUBLE_TAP_ZOOM = 3;

export function makeZoomable(box: HTMLElement): void {
  let zoom = 1;

  /** The point under the fingers stays where it is. */
  function zoomTo(wanted: number, x: number, y: number): void {
    const { left, top } = box.getBoundingClientRect();
    const next = Math.min(Math.max(wanted, 1), LARGEST_ZOOM);
    const move = (scrolled: number, point: number) => ((scrolled + point) * next) / zoom - point;
    const to = [move(box.scrollLeft, x - left), move(box.scrollTop, y - top)] as const;
    zoom = next;
    box.style.setProperty('--zoom', String(zoom));
    box.scrollTo(...to);
  }

  let pinched: { readonly apart: number; readonly zoom: number } | undefined;
  box.addEventListener('touchstart', ({ touches }) => {
    pinched = touches.length === 2 ? { apart: between(touches).apart, zoom } : undefined;
  });
  box.addEventListener(
    'touchmove',
    (event) => {
      if (!pinched || event.touches.length !== 2) return;
      event.preventDefault();
      const { apart, x, y } = between(event.touches);
      zoomTo((pinched.zoom * apart) / pinched.apart, x, y);
    },
    { passive: false },
  );
  // Android has no `dblclick`.
  box.addEventListener('click', ({ clientX, clientY }) => {
    if (isRepeated()) zoomTo(zoom > 1 ? 1 : DOUBLE_TAP_ZOOM, clientX, clientY);
  });
  // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey`.
  box.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      zoomTo(zoom * Math.exp(-event.deltaY / 100), event.clientX, event.clientY);
    },
    { passive: false },
  );
}

function between({ 0: one, 1: other }: TouchList) {
  const [width, height] = [one!.clientX - other!.clientX, one!.clientY - other!.clientY];
  return {
    apart: Math.hypot(width, height),
    x: one!.clientX - width / 2,
    y: one!.clientY - height / 2,
  };
}
