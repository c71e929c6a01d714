import { expect, test } from 'vitest';
import { project, TILE, unproject, USUAL, zoomFor } from './projection.ts';

const PORTLAND = { latitude: 45.5152, longitude: -122.6784 };
const SYDNEY = { latitude: -33.8688, longitude: 151.2093 };

test('A place lies on the tile that every tile server has it on', () => {
  expect(project({ latitude: 0, longitude: 0 }, 0)).toEqual({ x: TILE / 2, y: TILE / 2 });
  const { x, y } = project(PORTLAND, 12);
  expect([Math.floor(x / TILE), Math.floor(y / TILE)]).toEqual([652, 1465]);
});

test.each([PORTLAND, SYDNEY])('A point leads back to its place: %o', (place) => {
  const { latitude, longitude } = unproject(project(place, 9), 9);
  expect(latitude).toBeCloseTo(place.latitude);
  expect(longitude).toBeCloseTo(place.longitude);
});

test('Places far apart are seen from further away', () => {
  expect(zoomFor([PORTLAND], 300, 300)).toBe(USUAL);
  const zoom = zoomFor([PORTLAND, SYDNEY], 300, 300);
  const [one, other] = [PORTLAND, SYDNEY].map((place) => project(place, zoom));
  expect(Math.abs(one!.x - other!.x)).toBeLessThanOrEqual(300);
});
