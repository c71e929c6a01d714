/**
 * Places on a map made of square tiles: at zoom 0 one tile holds the world, and each step doubles it.
 * Points are in pixels from the map's upper left corner.
 */
import type { Coordinates } from '../../device/services.ts';

export const TILE = 256;
export const NEAREST = 18;
/** Close enough to tell houses apart. */
export const USUAL = 15;

export interface Point {
  readonly x: number;
  readonly y: number;
}

export function project({ latitude, longitude }: Coordinates, zoom: number): Point {
  const world = TILE * 2 ** zoom;
  const sine = Math.sin((latitude * Math.PI) / 180);
  return {
    x: ((longitude + 180) / 360) * world,
    y: (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * world,
  };
}

export function unproject({ x, y }: Point, zoom: number): Coordinates {
  const world = TILE * 2 ** zoom;
  return {
    latitude: (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / world))) * 180) / Math.PI,
    longitude: (x / world) * 360 - 180,
  };
}

/** The largest zoom, `USUAL` at most, at which the places fit into so many pixels. */
export function zoomFor(places: readonly Coordinates[], width: number, height: number): number {
  for (let zoom = USUAL; zoom > 0; zoom -= 1) {
    const points = places.map((place) => project(place, zoom));
    const span = (axis: 'x' | 'y') =>
      Math.max(...points.map((point) => point[axis])) -
      Math.min(...points.map((point) => point[axis]));
    if (span('x') <= width && span('y') <= height) return zoom;
  }
  return 0;
}
