/**
 * Dates as the server writes them and as people read them, all in the device's own time.
 * A date without a time is midnight of that day; what can't be read shows nothing.
 */
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const QOR_DATE = /^(\d{4})-(\d{1,2})-(\d{1,2})(?: (\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?/;

/** Such as 2016-08-15 13:05:00.0; seconds are dropped. */
export function dateToQor(date: Date): string {
  return `${formatDateQor(date)} ${formatTimeQor(date)}`;
}

export function formatDateQor(date: Date): string {
  return `${date.getFullYear()}-${d2(date.getMonth() + 1)}-${d2(date.getDate())}`;
}

function formatTimeQor(date: Date): string {
  return `${d2(date.getHours())}:${d2(date.getMinutes())}:00.0`;
}

export function parseQorDate(text: string): Date | undefined {
  const [, year, month, day, ...time] = (QOR_DATE.exec(text) ?? []).map(Number);
  const date = calendarDay(year, month, day);
  const [hours = 0, minutes = 0, seconds = 0] = time.map((part) => part || 0);
  date?.setHours(hours, minutes, seconds);
  return date;
}

/** The day alone, whatever the time. */
export function parseQorDateOnly(text: string): Date | undefined {
  return parseQorDate(text.slice(0, 10));
}

/** A day as people write it, such as 08/15/2016, or as the server does. */
export function parseDate(text: string): Date | undefined {
  const [, month, day, year] = (/^(\d{1,2})\/(\d{1,2})\/(\d{4})\b/.exec(text) ?? []).map(Number);
  return year ? calendarDay(year, month, day) : parseQorDateOnly(text);
}

const TIME = /(?:^|\s)(\d{1,2}):([0-5]\d)(?::[\d.]+)?(?:\s?([AP])M)?$/i;

/** The time at the end of a text, such as 01:05 PM, on the given day. */
export function parseTime(text: string, day: Date): Date | undefined {
  const [, hours = '24', minutes, half] = TIME.exec(text.trim()) ?? [];
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  if (hour > 23) return undefined;
  return new Date(new Date(day).setHours(hour, Number(minutes), 0, 0));
}

/** A day with its time, such as 08/15/2016 01:05 PM, or as the server writes it. */
export function parseDt(text: string): Date | undefined {
  const day = parseDate(text);
  return day && parseTime(text, day);
}

/** Midnight of a day that the calendar has; there is no 30 February. */
export function calendarDay(year = 0, month = 0, day = 0): Date | undefined {
  const date = new Date(year, month - 1, day);
  const exists =
    date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day;
  return exists ? date : undefined;
}

/** Such as 08/15/2016. */
export function formatDate(date: Date): string {
  return `${d2(date.getMonth() + 1)}/${d2(date.getDate())}/${date.getFullYear()}`;
}

/** Such as 01:05 PM. */
export function formatTime(date: Date): string {
  const hours = date.getHours();
  return `${d2(hours % 12 || 12)}:${d2(date.getMinutes())} ${hours < 12 ? 'AM' : 'PM'}`;
}

/** Such as Aug 15. */
export function formatDateShort(date: Date): string {
  return `${MONTHS[date.getMonth()]} ${date.getDate()}`;
}

/** The server's text as 08/15/2016 01:05 PM. */
export function formatDt(text: string): string {
  const date = parseQorDate(text);
  return date ? `${formatDate(date)} ${formatTime(date)}` : '';
}

/** The server's text as 08/15/2016. */
export function formatDtOnly(text: string): string {
  const date = parseQorDate(text);
  return date ? formatDate(date) : '';
}

/**
 * Shows a date in the usual form, however the server has written it; a text that is no date stays as it is.
 */
export function sayDay(text: string): string {
  const day = parseDate(text);
  return day ? formatDate(day) : text;
}

/** The same with the time. */
export const sayDayAndTime = (text: string) => formatDt(text) || text;

const A_DAY = 24 * 60 * 60 * 1000;

/** How long ago a day was, such as 3 DAYS AGO; after three weeks the day itself. */
export function getDisplayDate(now: Date, day: Date): string {
  const midnight = calendarDay(now.getFullYear(), now.getMonth() + 1, now.getDate())!;
  // A day may have 23 or 25 hours.
  const days = Math.round((midnight.getTime() - day.getTime()) / A_DAY);
  if (days < 0 || days > 20) return formatDate(day);
  if (days > 13) return '2 WEEKS AGO';
  if (days > 6) return '1 WEEK AGO';
  if (days > 1) return `${days} DAYS AGO`;
  return days === 1 ? 'YESTERDAY' : 'TODAY';
}

function d2(number: number): string {
  return String(number).padStart(2, '0');
}
