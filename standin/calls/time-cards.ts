/** Time cards: a day is reported, reported anew, and submitted to the approver, who may send it back. */
import { nextCode } from '../data/data.ts';
import { TIME_TYPES } from '../data/time-cards.ts';
import type { TimeCardDay, TimeEntry } from '../data/records.ts';
import { refuse, type Asked } from './route.ts';
import { sentFlag, sentId } from './wire.ts';

/**
 * Lists the days a user has reported within a range and replaces single days with what is newly
 * reported. Each day is kept on the user under its date as year-month-day text, the form dateIn
 * produces, so plain text comparison both filters and sorts by time. A status locks a day against
 * changes, except when it is empty or "rejected".
 */
export function listTimeCards({ data, user, parameters }: Asked): object {
  // A start that can't be read becomes the empty text, which lies before every day; such an end
  // lets no day through.
  const [from, to] = [dateIn(parameters, 'start_date'), dateIn(parameters, 'end_date')];
  const days = [...user.timeCard.values()].filter(({ date }) => date >= from && date <= to);
  days.sort((one, other) => one.date.localeCompare(other.date));
  return { listTimeCards: days.map(writeDay), timestamp: data.latestCode };
}

/**
 * Status and reason belong to the day but are repeated on each entry.
 */
function writeDay({ date, entries, status, reason }: TimeCardDay) {
  return {
    date,
    list: entries.map(({ type: { id, code, name }, hours, comment }) => ({
      id: sentId(id),
      code,
      name,
      hours: id % 2 ? hours : String(hours),
      note: comment,
      is_submitted: sentFlag(id, status !== ''),
      status,
      reason,
    })),
  };
}

export function changeTimeCard({ data, user, parameters }: Asked): object {
  const date = dateIn(parameters, 'labor_date');
  const before = user.timeCard.get(date);
  if (!date) return refuse('This is not a day.');
  if (before?.status && before.status !== 'rejected') {
    return refuse('This day has been submitted and can not be changed.');
  }
  // Hours and comments of a type are paired by their position: two values of hours_3 and one of
  // cmt_3 give two entries, the second without a comment.
  const entries = TIME_TYPES.flatMap((type): TimeEntry[] => {
    const comments = parameters.getAll(`cmt_${type.id}`);
    return parameters
      .getAll(`hours_${type.id}`)
      .map((hours, place) => ({ type, hours: Number(hours), comment: comments[place] ?? '' }));
  });
  // Hours are rounded to the hundredth, each by itself.
  if (entries.reduce((total, { hours }) => total + hours, 0) > 24.1) {
    return refuse('A day has 24 hours.');
  }
  const status = parameters.get('submitted') === '1' ? 'submitted' : '';
  // The whole day is replaced, so entries missing from the call are gone and an earlier reason is
  // cleared. The new code lets listUpdates report the day.
  user.timeCard.set(date, { date, entries, status, reason: '', code: nextCode(data) });
  return {};
}

/** 03/04/2024 as 2024-03-04; the empty text for anything else. */
function dateIn(parameters: URLSearchParams, name: string): string {
  // Two digits are required for month and day, so 3/4/2024 doesn't match; the empty list then
  // leaves year undefined.
  const [, month, day, year] = /^(\d\d)\/(\d\d)\/(\d{4})$/.exec(parameters.get(name) ?? '') ?? [];
  return year ? `${year}-${month}-${day}` : '';
}
