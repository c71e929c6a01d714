/** An announcement: what the user has entered, its faults, and the parameters of its request. */
import { CONST } from '../../core/constants.ts';
import type { ChangeParameters } from '../../core/queue/write.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDate, parseDate } from '../../core/text/dates.ts';
import { isDate, isTime } from '../../core/text/validators.ts';
import { firstFault, type Fault } from '../../kit/controls/fault.ts';

export const TYPES = [
  { id: 'STANDARD', name: 'Standard Message' },
  { id: 'EMERGENCY', name: 'Emergency Message' },
  { id: 'EVENT', name: 'Event' },
] as const;

/** The fields of emergencies and events. Dates and times are texts, as people write them. */
const NO_TIMES = {
  /** Null while the user hasn't chosen any dates: from the day of posting on, for two days. */
  displayFrom: null as string | null,
  displayTo: null as string | null,
  eventDate: '',
  eventTime: '',
  isAllDay: false,
};

export const UNTOUCHED = {
  /** The building's id, '' for none. */
  building: '',
  subject: '',
  text: '',
  type: 'STANDARD' as (typeof TYPES)[number]['id'],
  ...NO_TIMES,
};
export type Entered = typeof UNTOUCHED;

export interface Announcement extends Entered {
  readonly displayFrom: string;
  readonly displayTo: string;
}

/** What is entered, as it would be posted now. */
export function announcementOf(entered: Entered, now: number): Announcement {
  const day = (at: number) => formatDate(new Date(at));
  const { displayFrom, displayTo } = entered;
  return {
    ...entered,
    displayFrom: displayFrom ?? day(now),
    displayTo: displayTo ?? day(now + 2 * CONST.ONE_DAY),
  };
}

/** Another type resets the fields that only some types have. */
export const changeType = (type: Entered['type']): Partial<Entered> => ({ type, ...NO_TIMES });

/** What to mend first, in the order of the form. */
export function faultIn(announcement: Announcement): Fault | undefined {
  const { building, subject, text, type, displayFrom, displayTo } = announcement;
  const { eventDate, eventTime, isAllDay } = announcement;
  const isEvent = type === 'EVENT';
  const checks = [
    [!building, STRINGS.SELECT_BUILDING, 'ddPostAnnBuilding'],
    [!subject.trim(), STRINGS.PROVIDE_SUBJ, 'txtPostAnnSubject'],
    [!text.trim(), STRINGS.ENTER_ANNOUNCEMENT, 'txtPostAnnMsg'],
    [isEvent && !isDate(eventDate), STRINGS.ENTER_DATE_OF_EVNT, 'txtPostAnnDateOfEvent'],
    [
      isEvent && !isAllDay && !isTime(eventTime),
      STRINGS.ENTER_TIME_OF_EVNT,
      'txtPostAnnTimeOfEvent',
    ],
    [!isDate(displayFrom), STRINGS.ENTER_DISPLAY_FROM, 'txtPostAnnDisplayFrom'],
    [!isDate(displayTo), STRINGS.ENTER_DISPLAY_TO, 'txtPostAnnDisplayTo'],
    [isBefore(displayTo, displayFrom), STRINGS.ENTER_VALID_DISPLAY_TO, 'txtPostAnnDisplayTo'],
    [isEvent && isBefore(eventDate, displayTo), STRINGS.INVALID_DATE1, 'txtPostAnnDisplayTo'],
  ] as const;
  return firstFault(type === 'STANDARD' ? checks.slice(0, 3) : checks);
}

const isBefore = (one: string, other: string) => parseDate(one)! < parseDate(other)!;

/** Expects an announcement without a fault. */
export function parametersOf(announcement: Announcement): ChangeParameters {
  const { building, subject, text, type, displayFrom, displayTo } = announcement;
  const { eventDate, eventTime, isAllDay } = announcement;
  return {
    fsbmt: 'createAnnouncement',
    SUBMIT: 'Save',
    msgDisplay: 'display',
    msgBuilding: building,
    msgTitle: subject,
    msgText: text,
    msgType: type,
    ...(type !== 'STANDARD' && { isPeriodic: '1', displayFrom, displayTo }),
    ...(type === 'EVENT' && {
      eventDate,
      eventAllDay: isAllDay ? '1' : '',
      eventTimeAMPM: eventTime.slice(6),
      eventTimeHour: eventTime.slice(0, 2),
      eventTimeMins: eventTime.slice(3, 5),
    }),
  };
}
