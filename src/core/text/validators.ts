/** Whether a text typed by a person is what its field asks for. */
import { calendarDay } from './dates.ts';

/** Such as 01:05 PM. */
export function isTime(text: string): boolean {
  return /^(0[1-9]|1[0-2]):[0-5]\d [AP]M$/i.test(text);
}

/** A day of the calendar, such as 02/29/2016. */
export function isDate(text: string): boolean {
  if (!/^\d\d\/\d\d\/\d{4}$/.test(text)) return false;
  const [month, day, year = 0] = text.split('/').map(Number);
  return year >= 1000 && year <= 3000 && calendarDay(year, month, day) !== undefined;
}

/** Whole or with a fraction; "12abc", "0x10" and a blank are no numbers. */
export function isNumber(text: string): boolean {
  return /^\s*[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?\s*$/i.test(text);
}

/** Hours, also with a fraction, or an empty text. */
export function validateHours(text: string): boolean {
  return text === '' || (/^[\d.-]{1,6}$/.test(text) && !Number.isNaN(Number(text)));
}

const WORD = String.raw`[^\s()[\]\\<>.,;:@"]+`;
const EMAIL = new RegExp(
  String.raw`^(${WORD}(\.${WORD})*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$`,
  'i',
);

export function validateEmail(text: string): boolean {
  return EMAIL.test(text);
}
