/** Dates and times in the platform's own fields (`type="date"`, `"time"`, `"datetime-local"`), in local time. */
import { getDOM } from './binding.ts';

/** The moment in the field, undefined while it is empty; a time alone is taken on the given day. */
export function getMoment(field: string | HTMLInputElement, day = new Date()): Date | undefined {
  const { type, value } = getDOM(field, HTMLInputElement);
  if (!value) return undefined;
  if (type === 'date') return new Date(`${value}T00:00`);
  return new Date(type === 'time' ? `${localText(day, 'date')}T${value}` : value);
}

export function setMoment(field: string | HTMLInputElement, moment: Date | undefined): void {
  const input = getDOM(field, HTMLInputElement);
  input.value = moment ? localText(moment, input.type) : '';
}

/** The text that a field of this type takes. */
export function localText(moment: Date, type: string): string {
  const local = new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString();
  if (type === 'date') return local.slice(0, 10);
  return type === 'time' ? local.slice(11, 16) : local.slice(0, 16);
}
