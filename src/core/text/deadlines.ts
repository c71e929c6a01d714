/** Puts deadlines into words, such as "in 12 min" or "overdue 5 h". */
import { formatDt, formatTime, parseQorDate } from './dates.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** A date without a time ends with its day. */
function endOf(dueDate: string): number | undefined {
  const due = parseQorDate(dueDate);
  if (due && !dueDate.trim().includes(' ')) due.setHours(24);
  return due?.getTime();
}

/** Whether a due date has passed. */
export function isPast(dueDate: string, now: number): boolean {
  const due = endOf(dueDate);
  return due !== undefined && due < now;
}

/** The time that is left, or how long the date has passed; '' for a text that is no date. */
export function sayDeadline(dueDate: string, now: number): string {
  const due = endOf(dueDate);
  if (due === undefined) return '';
  return due < now ? `overdue ${span(now - due)}` : `in ${span(due - now)}`;
}

function span(duration: number): string {
  if (duration < HOUR) return `${Math.ceil(duration / MINUTE)} min`;
  return duration < 2 * DAY
    ? `${Math.floor(duration / HOUR)} h`
    : `${Math.floor(duration / DAY)} days`;
}

/** The moment itself, such as 01:05 PM; on another day than today with its date. */
export function sayMoment(text: string, now: number): string {
  const date = parseQorDate(text);
  const isToday = date?.toDateString() === new Date(now).toDateString();
  return isToday ? formatTime(date!) : formatDt(text);
}
