import { expect, test } from 'vitest';
import { connectionOf, phoneOf } from './phone.ts';

const SAFARI = 'AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.5 Mobile/15E148 Safari/604.1';
const CHROME = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36';

test.each([
  [
    `Mozilla/5.0 (iPhone; CPU iPhone OS 17_5_1 like Mac OS X) ${SAFARI}`,
    5,
    undefined,
    ['ios', '17.5.1', 'iPhone'],
  ],
  [
    `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${SAFARI}`,
    5,
    undefined,
    ['ios', '17.5', 'iPad'],
  ],
  [
    `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${SAFARI}`,
    0,
    undefined,
    ['browser', '', 'Macintosh'],
  ],
  [
    `Mozilla/5.0 (Linux; Android 10; K) ${CHROME}`,
    5,
    { platformVersion: '14.0.0', model: 'Pixel 7' },
    ['android', '14.0.0', 'Pixel 7'],
  ],
  [
    'Mozilla/5.0 (Android 14; Mobile; rv:130.0) Gecko/130.0 Firefox/130.0',
    5,
    undefined,
    ['android', '14', 'Android'],
  ],
])('%s with %i touch points', (userAgent, touchPoints, hints, expected) => {
  const { platform, osVersion, model } = phoneOf(userAgent, touchPoints, hints);
  expect([platform, osVersion, model]).toEqual(expected);
});

test.each([
  [undefined, 'unknown'],
  [{ effectiveType: '4g' }, 'unknown'],
  [{ type: 'wifi', effectiveType: '4g' }, 'wifi'],
  [{ type: 'cellular', effectiveType: '3g' }, '3g'],
  [{ type: 'cellular', effectiveType: 'slow-2g' }, '2g'],
  [{ type: 'cellular' }, 'cellular'],
  [{ type: 'bluetooth' }, 'unknown'],
])('the connection %o is %s', (connection, expected) => {
  expect(connectionOf(connection)).toBe(expected);
});
