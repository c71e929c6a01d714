import { expect, test } from 'vitest';
import { mergeExtension } from './full-parameters.ts';

const endingAt = (time: string, status = 'Open') => ({ end: `2024-03-04 ${time}`, status });
const by = (impDurationHours: number, impDurationMins: number) => ({
  fsbmt: 'extendImpairent',
  impDurationHours,
  impDurationMins,
});

test('an impairment that a colleague has restored is not extended', () => {
  const restored = endingAt('03:42:00', 'Restored');
  expect(mergeExtension(restored, endingAt('03:42:00'), by(2, 0))).toBeUndefined();
});

test.each([
  ['nobody else has extended it', '03:42:17', by(2, 0), by(2, 0)],
  ['a colleague has extended it until the same moment', '05:42:17', by(2, 0), undefined],
  ['a colleague has extended it further', '07:00:00', by(2, 0), undefined],
  ['a colleague has extended it by less', '04:12:17', by(2, 0), by(1, 30)],
  ['it was shortened', '03:00:00', by(2, 0), by(2, 0)],
])('what is told of an extension when %s', (_, end, told, left) => {
  expect(mergeExtension(endingAt(end), endingAt('03:42:00.0'), told)).toEqual(left);
});
