import { expect, test } from 'vitest';
import { FULL_PARAMETERS, mergeImpairment } from './rebasing.ts';
import { decodeImpairment } from './impairment.ts';

/** Two hours from nine o'clock, in the time zone of the writer. */
const lasting = (durationHours: number, durationMinutes = 0, more: object = {}) =>
  FULL_PARAMETERS.extendImpairent!(
    decodeImpairment({
      status: 'Open',
      estimatedDateRestored: '2024-03-04 11:00:00.0',
      durationHours,
      durationMinutes,
      ...more,
    }),
    {},
  )!;
const by = (impDurationHours: number, impDurationMins: number) => ({
  fsbmt: 'extendImpairent',
  impDurationHours,
  impDurationMins,
});

test.each([
  ['nobody else has extended it', lasting(2), by(2, 0)],
  [
    'the server writes its end in a zone further east',
    lasting(2, 0, { estimatedDateRestored: '2024-03-04 14:00:00' }),
    by(2, 0),
  ],
  ['a colleague has extended it until the same moment', lasting(4), undefined],
  ['a colleague has extended it further', lasting(5, 17), undefined],
  ['a colleague has extended it by less', lasting(2, 30), by(1, 30)],
  ['it was shortened', lasting(1), by(2, 0)],
])('what is told of an extension by two hours when %s', (_, server, left) => {
  expect(mergeImpairment(server, lasting(2), by(2, 0))).toEqual(left);
});

test('an extension on top of a refused one tells both', () => {
  const own = { ...by(2, 0), ...lasting(3) };
  expect(mergeImpairment(lasting(2), lasting(2), own)).toMatchObject(by(3, 0));
});
