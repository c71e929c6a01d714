/** A map that is moved with one finger and zoomed with two, the wheel or its buttons. */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isOnline } from '../../core/requests/online.ts';
import type { Coordinates } from '../../device/services.ts';
import { icon } from '../../kit/views/icons.ts';
import { NEAREST, project, TILE, unproject, zoomFor, type Point } from './projection.ts';

export interface Marker {
  readonly id: string;
  readonly at: Coordinates;
  readonly title: string;
}

/** Room around the markers when they are brought into sight, in pixels. */
const MARGIN = 80;
/** How much further apart, or closer, two fingers must be for the next zoom level. */
const STEP = 1.5;

/** `tiles` is the address of a tile with {z}, {x} and {y} in it. */
export function mapView(holder: HTMLElement, tiles: string) {
  let markers: readonly Marker[] = [];
  let center: Coordinates = { latitude: 0, longitude: 0 };
  let zoom = 1;
  /** Part of each tile's key: the next number loads failed tiles again. */
  let attempt = 0;
  let isIncomplete = false;
  const fingers = new Map<number, Point>();
  let spread = 0;

  /** Why the map may be empty. Loaded tiles cover this text. */
  function trouble(): string {
    if (!isOnline()) return 'The map needs a network.';
    return isIncomplete ? 'The map can’t be loaded now.' : '';
  }

  function hideFailed({ target }: Event): void {
    (target as HTMLElement).hidden = true;
    if (isIncomplete) return;
    isIncomplete = true;
    draw();
  }

  function draw(): void {
    const { width, height } = holder.getBoundingClientRect();
    const middle = project(center, zoom);
    const corner = { x: middle.x - width / 2, y: middle.y - height / 2 };
    // Set as a property: the security policy allows no style in markup.
    const at = ({ x, y }: Point) =>
      `translate: ${Math.round(x - corner.x)}px ${Math.round(y - corner.y)}px`;
    render(
      html`${
          trouble() ? html`<p class="no-map">${icon('offline')}${trouble()}</p>` : nothing
        }${repeat(
          tilesIn(corner, width, height, zoom),
          ({ address }) => `${attempt} ${address}`,
          ({ address, x, y }) =>
            html`<img
              alt=""
              draggable="false"
              src=${address}
              .style=${at({ x, y })}
              @error=${hideFailed}
            />`,
        )}
        ${markers.map(
          (marker) =>
            html`<span class="marker" id=${marker.id} .style=${at(project(marker.at, zoom))}>
              ${icon('pin')}<span>${marker.title}</span>
            </span>`,
        )}
        <span class="map-buttons">
          <button aria-label="Zoom in" @click=${() => step(1)}>${icon('add')}</button>
          <button aria-label="Zoom out" @click=${() => step(-1)}>${icon('less')}</button>
        </span>`,
      holder,
    );
  }

  function tilesIn({ x: left, y: top }: Point, width: number, height: number, z: number) {
    const count = 2 ** z;
    const found: { address: string; x: number; y: number }[] = [];
    for (let y = Math.max(Math.floor(top / TILE), 0); y * TILE < top + height && y < count; y++) {
      for (let x = Math.floor(left / TILE); x * TILE < left + width; x++) {
        // The world goes round.
        const values = { z, x: ((x % count) + count) % count, y };
        const address = tiles.replace(/\{([zxy])\}/g, (_, name: 'z' | 'x' | 'y') =>
          String(values[name]),
        );
        found.push({ address, x: x * TILE, y: y * TILE });
      }
    }
    return found;
  }

  function step(by: number): void {
    zoom = Math.min(Math.max(zoom + by, 1), NEAREST);
    draw();
  }

  function move({ pointerId, clientX: x, clientY: y }: PointerEvent): void {
    const before = fingers.get(pointerId);
    if (!before) return;
    fingers.set(pointerId, { x, y });
    if (fingers.size > 1) return pinch();
    const middle = project(center, zoom);
    center = unproject({ x: middle.x - x + before.x, y: middle.y - y + before.y }, zoom);
    draw();
  }

  function pinch(): void {
    const now = distance();
    if (now > spread * STEP) step(1);
    else if (now < spread / STEP) step(-1);
    else return;
    spread = now;
  }

  function distance(): number {
    const [one, other] = [...fingers.values()];
    return one && other ? Math.hypot(one.x - other.x, one.y - other.y) : 0;
  }

  const lift = ({ pointerId }: PointerEvent) => void fingers.delete(pointerId);
  Object.assign(holder, {
    onpointerdown(event: PointerEvent) {
      if ((event.target as Element).closest('button')) return;
      holder.setPointerCapture(event.pointerId);
      fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
      spread = distance();
    },
    onpointermove: move,
    onpointerup: lift,
    onpointercancel: lift,
    onwheel: ({ deltaY }: WheelEvent) => step(deltaY < 0 ? 1 : -1),
  });

  return {
    draw,
    reload(): void {
      attempt += 1;
      isIncomplete = false;
      draw();
    },
    mark(shown: readonly Marker[]): void {
      markers = shown;
      draw();
    },
    /** Brings all markers into sight. */
    fit(): void {
      if (markers.length === 0) return;
      const { width, height } = holder.getBoundingClientRect();
      zoom = zoomFor(
        markers.map(({ at }) => at),
        width - 2 * MARGIN,
        height - 2 * MARGIN,
      );
      const points = markers.map(({ at }) => project(at, zoom));
      const middleOf = (axis: 'x' | 'y') =>
        (Math.min(...points.map((point) => point[axis])) +
          Math.max(...points.map((point) => point[axis]))) /
        2;
      center = unproject({ x: middleOf('x'), y: middleOf('y') }, zoom);
      draw();
    },
  };
}
