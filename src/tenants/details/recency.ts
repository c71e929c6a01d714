import { getDisplayDate, parseQorDateOnly } from '../../core/text/dates.ts';

/** How long ago something was, for the right side of a row; empty if the date can't be read. */
export function recency(date: string, now: number): readonly string[] {
  const day = parseQorDateOnly(date);
  return day ? [getDisplayDate(new Date(now), day)] : [];
}
