import { expect, test } from 'vitest';
import { decodeImpairment } from '../impairment.ts';
import { extensionOf, NO_EXTENSION } from './extension.ts';

const at = (time: string) => new Date(`2016-08-05T${time}`).getTime();
const TWO_HOURS = { startDate: '2016-08-05 09:00:30', durationHours: 2 };

test.each([
  ['an hour', { minutes: 60 }, '2016-08-05 11:00:30', 60, '12:00', undefined],
  ['an hour, by its end', { until: at('12:00') }, '2016-08-05 11:00:30', 60, '12:00', undefined],
  // Somebody has extended it since.
  ['an hour on top', { minutes: 60 }, '2016-08-05 13:00', 60, '14:00', undefined],
  ['until before that', { until: at('12:00') }, '2016-08-05 13:00', 60, '12:00', '01:00 PM to'],
  ['nothing', {}, '2016-08-05 11:00', 0, '11:00', 'duration'],
  // Its start and duration give a later end than the record has.
  ['nothing in the end', { until: at('10:30') }, '2016-08-05 10:00', 0, '10:30', 'duration'],
])('%s more', (_, chosen, estimatedDateRestored, minutes, restored, fault) => {
  const impairment = decodeImpairment({ ...TWO_HOURS, estimatedDateRestored });
  const extension = extensionOf({ ...NO_EXTENSION, ...chosen }, impairment, 0);
  expect(extension).toMatchObject({ minutes, restored: at(restored) });
  if (fault) expect(extension.fault).toContain(fault);
  else expect(extension.fault).toBeUndefined();
});
