import { expect, test } from 'vitest';
import { addition, CLOSE } from '../../core/queue/touched-parts.ts';
import { changeReq } from '../../testing/change.ts';
import { isLaborReplaced } from './refused-dependencies.ts';

const touches = addition('labor');
const booked = changeReq({ fsbmt: 'submitAddLabor' }, { touches });
const withClosing = changeReq({ fsbmt: 'submitHours' }, { touches, dependsOn: [CLOSE] });

test.each([
  ['labor, which is asked for again', booked, { labor: { hours: '2' }, hours: '' }, true],
  ['labor, and more hours are entered', booked, { labor: undefined, hours: '2' }, false],
  ['the hours of an earlier closing', withClosing, { labor: undefined, hours: '2' }, true],
  ['the same, and none are entered', withClosing, { labor: undefined, hours: '' }, false],
])('Whoever closes a record is asked about refused hours once: %s', (_, refused, now, isAnew) => {
  expect(isLaborReplaced(now, refused)).toBe(isAnew);
});
