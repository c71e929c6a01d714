import { expect, test } from 'vitest';
import {
  faultInMoment,
  faultInPlanned,
  restorableIn,
  setMinutes,
  setRestored,
  setStart,
  type Times,
} from './times.ts';

const at = (time: string) => new Date(`2016-08-${time}`).getTime();
const NOW = at('05T10:00');
const LONGEST = 8;

/** As people read them. */
function say({ start, minutes, restored }: Times): string {
  const time = (moment: number | undefined) =>
    moment === undefined ? '-' : new Date(moment).toTimeString().slice(0, 5);
  return `${time(start)} ${minutes ?? '-'} ${time(restored)}`;
}

test.each<[string, Times, string]>([
  ['a start alone changes nothing else', setStart({}, at('05T13:00'), LONGEST), '13:00 - -'],
  [
    'a start after the duration gives the end',
    setStart({ minutes: 120 }, at('05T13:00'), LONGEST),
    '13:00 120 15:00',
  ],
  [
    'a start too long before the end pulls the end nearer',
    setStart({ restored: at('05T20:00') }, at('05T11:00'), LONGEST),
    '11:00 480 19:00',
  ],
  [
    'a start before the end gives the duration',
    setStart({ restored: at('05T20:00') }, at('05T13:00'), LONGEST),
    '13:00 420 20:00',
  ],
  [
    'a duration that was given stays, and the end moves',
    setStart({ minutes: 60, restored: at('05T20:00') }, at('05T13:00'), LONGEST),
    '13:00 60 14:00',
  ],
  [
    'a start after the end drops the end',
    setStart({ restored: at('05T12:00') }, at('05T13:00'), LONGEST),
    '13:00 - -',
  ],
  ['an end alone changes nothing else', setRestored({}, at('05T13:00'), NOW), '- - 13:00'],
  [
    'an end after the start gives the duration',
    setRestored({ start: at('05T11:00'), minutes: 5 }, at('05T13:00'), NOW),
    '11:00 120 13:00',
  ],
  [
    'an end before the start leaves no duration',
    setRestored({ start: at('05T11:00'), minutes: 5 }, at('05T10:00'), NOW),
    '11:00 - 10:00',
  ],
  [
    'an end after the duration gives the start',
    setRestored({ minutes: 120 }, at('05T13:00'), NOW),
    '11:00 120 13:00',
  ],
  [
    'an end that leaves too little time asks for the duration again',
    setRestored({ minutes: 120 }, at('05T10:30'), NOW),
    '10:00 0 10:00',
  ],
  [
    'a duration after the start gives the end',
    setMinutes({ start: at('05T11:00') }, 90, NOW),
    '11:00 90 12:30',
  ],
  [
    'a duration after the end gives the start',
    setMinutes({ restored: at('05T13:00') }, 90, NOW),
    '11:30 90 13:00',
  ],
  [
    'a duration that would have begun already begins now',
    setMinutes({ restored: at('05T11:00') }, 90, NOW),
    '10:00 90 11:30',
  ],
])('%s', (_, times, expected) => {
  expect(say(times)).toBe(expected);
});

test('The expected end lies after the start, within what the organization allows', () => {
  const range = restorableIn({ start: at('05T12:00') }, NOW, LONGEST);
  expect(faultInMoment(at('05T12:00'), range)).toContain('08/05/2016 12:01 PM');
  expect(faultInMoment(at('05T12:01'), range)).toBeUndefined();
  expect(faultInMoment(at('05T20:00'), range)).toBeUndefined();
  expect(faultInMoment(at('05T20:01'), range)).toContain('to 08/05/2016 08:00 PM');
});

test.each<[string, Times, string | undefined]>([
  ['nothing', {}, 'start'],
  ['a start before the form was opened', setStart({ minutes: 60 }, at('05T09:59'), 4), 'start'],
  ['no time at all', setMinutes({ start: NOW }, 0, NOW), 'minutes'],
  ['the longest plan, whatever is allowed', setMinutes({ start: NOW }, 480, NOW), undefined],
  ['more than that', setMinutes({ start: NOW }, 481, NOW), 'restored'],
])('Of a client that ended in a field %s is left', (_, times, field) => {
  expect(faultInPlanned(times, NOW, 4)?.[0]).toBe(field);
});
