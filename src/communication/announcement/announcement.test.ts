import { expect, test } from 'vitest';
import { STRINGS } from '../../core/strings/strings.ts';
import {
  announcementOf,
  changeType,
  faultIn,
  parametersOf,
  UNTOUCHED,
  type Announcement,
} from './announcement.ts';

const STANDARD = {
  ...UNTOUCHED,
  building: '40',
  subject: 'Noon',
  text: 'Fair',
};
const NOON = new Date(2026, 11, 30, 12).getTime();
const EMERGENCY = announcementOf({ ...STANDARD, ...changeType('EMERGENCY') }, NOON);
const EVENT: Announcement = {
  ...EMERGENCY,
  type: 'EVENT',
  eventDate: '01/01/2027',
  eventTime: '07:05 PM',
};

test.each<[string, Announcement, string | undefined]>([
  ['a message', announcementOf(STANDARD, NOON), undefined],
  ['no building', { ...EVENT, building: '' }, STRINGS.SELECT_BUILDING],
  ['a blank subject', { ...EVENT, subject: ' ' }, STRINGS.PROVIDE_SUBJ],
  ['no text', { ...EVENT, text: '' }, STRINGS.ENTER_ANNOUNCEMENT],
  ['an emergency', EMERGENCY, undefined],
  ['no first day', { ...EMERGENCY, displayFrom: '' }, STRINGS.ENTER_DISPLAY_FROM],
  ['no last day', { ...EVENT, displayTo: '' }, STRINGS.ENTER_DISPLAY_TO],
  ['one day', { ...EMERGENCY, displayTo: '12/30/2026' }, undefined],
  [
    'a last day before the first',
    { ...EMERGENCY, displayTo: '12/29/2026' },
    STRINGS.ENTER_VALID_DISPLAY_TO,
  ],
  ['an event on the last day', EVENT, undefined],
  ['an event without a day', { ...EVENT, eventDate: '' }, STRINGS.ENTER_DATE_OF_EVNT],
  ['an event without a time', { ...EVENT, eventTime: '' }, STRINGS.ENTER_TIME_OF_EVNT],
  ['an event of a whole day', { ...EVENT, eventTime: '', isAllDay: true }, undefined],
  ['an event before the last day', { ...EVENT, eventDate: '12/31/2026' }, STRINGS.INVALID_DATE1],
])('An announcement with %s', (_, announcement, fault) => {
  expect(faultIn(announcement)?.text).toBe(fault);
});

test('Each type is sent with what it has of its own', () => {
  expect(parametersOf(EVENT)).toMatchObject({
    msgType: 'EVENT',
    isPeriodic: '1',
    displayFrom: '12/30/2026',
    displayTo: '01/01/2027',
    eventDate: '01/01/2027',
    eventAllDay: '',
    eventTimeHour: '07',
    eventTimeMins: '05',
    eventTimeAMPM: 'PM',
  });
  const standard = announcementOf({ ...EVENT, ...changeType('STANDARD') }, NOON);
  expect(parametersOf(standard)).not.toHaveProperty('displayFrom');
});
