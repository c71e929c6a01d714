import { expect, test } from 'vitest';
import { decodeWorkOrder } from './work-order.ts';

test.each([
  [0, 0, '', ''],
  ['0.0', '0.0', '', ''],
  [null, null, '', ''],
  [45.5, 0, '45.5', '0'],
])('Latitude %j and longitude %j are %j and %j', (latitude, longitude, ...known) => {
  const { explLatitude, explLongetude, implLatitude, implLongetude } = decodeWorkOrder({
    explLatitude: latitude,
    explLongetude: longitude,
    implLatitude: latitude,
    implLongetude: longitude,
  });
  expect([explLatitude, explLongetude]).toEqual(known);
  expect([implLatitude, implLongetude]).toEqual(known);
});
