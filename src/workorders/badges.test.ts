import { expect, test } from 'vitest';
import { badgesOf } from './badges.ts';
import { decodeRow } from './work-order.ts';

const now = new Date(2024, 4, 10, 12).getTime();
const target = (requirement: string, day: number, hasBeenMet = false) => ({
  requirement,
  dueDate: `2024-05-${day} 08:00:00`,
  hasBeenMet,
});

test.each<[string, object, string[]]>([
  ['by when it must be', [target('Acknowledge', 11)], ['Acknowledge in 20 h']],
  ['that it was not', [], ['Not Acknowledged']],
  ['the same where no date was promised', [{ requirement: 'Acknowledge' }], ['Not Acknowledged']],
  [
    'both, where it was before it went to another',
    [target('Acknowledge', 9, true), target('Arrive', 12)],
    ['Not Acknowledged', 'Arrive in 44 h'],
  ],
])('Of the acknowledgement it says %s', (_what, targetThresholdArray, labels) => {
  const badges = badgesOf(decodeRow({ targetThresholdArray }), { mustAcknowledge: true, now });
  expect(badges.map(({ label }) => label)).toEqual(labels);
});

test('Only the first promise that is still open counts, and it is late once its time has passed', () => {
  const iconOf = (...targets: object[]) =>
    badgesOf(decodeRow({ targetThresholdArray: targets }), { mustAcknowledge: false, now })[0]
      ?.icon;
  expect(iconOf(target('Arrive', 11), target('Complete', 9))).toBe('clock');
  expect(iconOf(target('Arrive', 11, true), target('Complete', 9))).toBe('alarm');
});
