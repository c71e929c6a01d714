/**
 * Dates and times in the platform's own fields (`type="date"`, `"time"`, `"datetime-local"`), in local time.
 */

/** The moment in the field, undefined while it is empty; a time alone is taken on the given day. */
export function momentIn(
  { type, value }: Pick<HTMLInputElement, 'type' | 'value'>,
  day = new Date(),
): Date | undefined {
  if (!value) return undefined;
  if (type === 'date') return new Date(`${value}T00:00`);
  return new Date(type === 'time' ? `${localText(day, 'date')}T${value}` : value);
}

/** The last moment, by type: without it browsers take six digits for the year, those of the time included. */
export const LAST = { date: '9999-12-31', 'datetime-local': '9999-12-31T23:59', time: undefined };

/** The text that a field of this type takes. */
export function localText(moment: Date, type: string): string {
  const local = new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString();
  if (type === 'date') return local.slice(0, 10);
  return type === 'time' ? local.slice(11, 16) : local.slice(0, 16);
}
