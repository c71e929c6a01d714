/**
 * How values are sent. Like a server that has grown over many years, this one sends a flag as `true` or as
 * the text "true", and an id as a number or as text. The same record always gets the same form.
 */
import type { HistoryEntry } from '../data/records.ts';

export function sentFlag(recordId: number, value: boolean): boolean | string {
  return recordId % 2 === 0 ? value : String(value);
}

export function sentId(value: number): number | string {
  return value % 3 === 0 ? String(value) : value;
}

const two = (value: number) => String(value).padStart(2, '0');

/** Such as 2016-08-15 13:05:00, in the organization's own time; the empty text for what hasn't happened. */
export function sentTime(at: number | undefined): string {
  if (at === undefined) return '';
  const date = new Date(at);
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`;
}

export const entryRecord = ({ details, notifications = '', at, by }: HistoryEntry) => ({
  details,
  notifications,
  dateCreated: sentTime(at),
  createdBy: by,
});
