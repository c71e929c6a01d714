/** A date as text, such as 08/15/2016. One that can't be read stays as it came until another is chosen. */
import { html, nothing } from 'lit-html';
import { calendarDay, formatDate, parseQorDateOnly } from '../../core/text/dates.ts';
import { localText, momentIn } from '../../kit/controls/moments.ts';

export interface TextField {
  readonly id: string;
  readonly label: unknown;
  readonly value: string;
  readonly change: (value: string) => void;
}

export function parseDate(text: string): Date | undefined {
  const [, month, day, year] = (/^(\d{1,2})\/(\d{1,2})\/(\d{4})\b/.exec(text) ?? []).map(Number);
  return year ? calendarDay(year, month, day) : parseQorDateOnly(text);
}

export function dateField({ id, label, value, change }: TextField) {
  const date = parseDate(value);
  const choose = ({ target }: Event) => {
    const field = target as HTMLInputElement;
    const chosen = momentIn(field);
    // Half typed it is no date yet, but none that was taken away either.
    if (!field.validity.badInput) change(chosen ? formatDate(chosen) : '');
  };
  return html`<label class="field">
    <span>${label}</span>
    <input id=${id} type="date" .value=${date ? localText(date, 'date') : ''} @change=${choose} />
    ${value && !date ? html`<span>${value}</span>` : nothing}
  </label>`;
}
