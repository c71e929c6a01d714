/**
 * The fields of a form, each with its label. They report what the user enters, and keep nothing themselves.
 *
 *     textField({ id: 'txtHours', label: 'HOURS', value: hours, change: (hours) => { … }, keyboard: 'decimal' })
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { formatDate, formatTime, parseDate, parseDt, parseTime } from '../../core/text/dates.ts';
import { caption, type Captioned } from './caption.ts';
import './length-limit.ts';
import { LAST, localText, momentIn } from './moments.ts';
import { selectWhole } from './select-whole.ts';

interface Field extends Captioned {
  readonly value: string;
  /** Without it the value is only shown. */
  readonly change?: ((value: string) => unknown) | undefined;
}

/** `signed` is a number that may be below zero. */
type Keyboard = 'numeric' | 'decimal' | 'signed' | 'tel' | 'email' | 'url' | 'search';

export interface TextField extends Field {
  /** In characters. */
  readonly longest?: number | undefined;
  /** The visible lines of a text that may have several. */
  readonly lines?: number | undefined;
  /** What is typed, so that a phone offers the right keys. */
  readonly keyboard?: Keyboard | undefined;
  /** What a number is measured in. */
  readonly unit?: string | undefined;
  readonly placeholder?: string | undefined;
  /** Called when the user leaves the field after typing. */
  readonly onLeave?: (() => unknown) | undefined;
  /** Marks a value that may be wrong. */
  readonly isDoubtful?: boolean | undefined;
}

const NUMBERS: readonly (Keyboard | undefined)[] = ['numeric', 'decimal', 'signed'];

/** Calls `change` at every key, so that nothing typed is lost. */
export function textField(field: TextField): TemplateResult {
  const { id, value, change, isRequired, longest, lines, keyboard, unit, placeholder } = field;
  const { onLeave, isDoubtful } = field;
  const isNumber = NUMBERS.includes(keyboard);
  // Not every phone's keyboard for numbers has a minus sign.
  const inputmode = (keyboard === 'signed' ? 'text' : keyboard) ?? nothing;
  function type({ target }: Event): void {
    const { value: typed } = target as HTMLInputElement;
    change?.(isNumber ? tidied(typed) : typed);
  }
  function leave({ target }: Event): void {
    const input = target as HTMLInputElement;
    if (isNumber) input.value = tidied(input.value);
    onLeave?.();
  }
  const control = lines
    ? html`<textarea
        id=${id}
        rows=${lines}
        maxlength=${longest ?? nothing}
        inputmode=${inputmode}
        autocapitalize=${keyboard ? 'none' : nothing}
        placeholder=${placeholder ?? nothing}
        aria-required=${isRequired ?? nothing}
        ?readonly=${!change}
        .value=${live(value)}
        @input=${type}
        @change=${leave}
      ></textarea>`
    : html`<input
        id=${id}
        autocomplete="off"
        maxlength=${longest ?? nothing}
        inputmode=${inputmode}
        enterkeyhint=${keyboard === 'search' ? 'search' : nothing}
        autocapitalize=${keyboard ? 'none' : nothing}
        placeholder=${placeholder ?? nothing}
        aria-required=${isRequired ?? nothing}
        aria-invalid=${isDoubtful ?? nothing}
        ?readonly=${!change}
        .value=${live(isNumber ? asTyped(id, value) : value)}
        @focus=${isNumber ? selectWhole : nothing}
        @input=${type}
        @change=${leave}
      />`;
  return html`<label class="field">
    ${caption(field)}
    ${unit ? html`<span class="measure">${control} <span class="unit">${unit}</span></span>` : control}
  </label>`;
}

/**
 * Trims blanks, and replaces a comma before decimals by a point, since some phones offer only the comma. A
 * comma that may separate thousands stays, and the form refuses the text as no number.
 */
const tidied = (text: string) => text.trim().replace(/^([+-]?\d*),(\d{1,2})$/, '$1.$2');

/** The text in the field, as long as it means this number: nothing changes under the user's fingers. */
function asTyped(id: string, number: string): string {
  const field = document.getElementById(id);
  const typed = field instanceof HTMLInputElement ? field.value : number;
  return tidied(typed) === number ? typed : number;
}

interface Tick extends Captioned {
  readonly isTicked: boolean;
  /** Without it the box is only shown. */
  readonly change?: ((isTicked: boolean) => unknown) | undefined;
}

export function tick(box: Tick): TemplateResult {
  const { id, isTicked, change, isRequired } = box;
  return html`<label class="tick">
    <input
      type="checkbox"
      id=${id}
      aria-required=${isRequired ?? nothing}
      ?disabled=${!change}
      .checked=${live(isTicked)}
      @change=${({ target }: Event) => change?.((target as HTMLInputElement).checked)}
    />
    ${caption(box)}
  </label>`;
}

/** Times without a date are read on this day: when the clocks change, a day lacks some of them. */
const ANY_DAY = new Date(2000, 0);

/** By the type of a browser's field: how people write its value, and how that text is read. */
const WRITTEN = {
  date: { read: parseDate, write: formatDate },
  time: { read: (text: string) => parseTime(text, ANY_DAY), write: formatTime },
  'datetime-local': {
    read: parseDt,
    write: (date: Date) => `${formatDate(date)} ${formatTime(date)}`,
  },
} as const;

/** The value of a field for dates or times, as people write it; undefined for other fields. */
export function writtenIn(input: HTMLInputElement): string | undefined {
  if (!(input.type in WRITTEN)) return undefined;
  const chosen = momentIn(input, ANY_DAY);
  return chosen ? WRITTEN[input.type as keyof typeof WRITTEN].write(chosen) : '';
}

/** On a keyboard, 2027 begins as the year 2. Browsers report that as a date, too. */
const isHalfTyped = ({ validity, value }: HTMLInputElement) =>
  validity.badInput || /^0\d{3}-/.test(value);

/**
 * A date as text, such as 08/15/2016. A text that is no date is shown beside the field until a date is
 * chosen.
 */
export const dateField = (field: Field) => writtenField('date', field);

/** The same for a time, such as 01:05 PM. */
export const timeField = (field: Field) => writtenField('time', field);

/** The same for both, such as 08/15/2016 01:05 PM. */
export const momentField = (field: Field) => writtenField('datetime-local', field);

function writtenField(type: keyof typeof WRITTEN, field: Field): TemplateResult {
  const { id, value, change, isRequired } = field;
  const moment = WRITTEN[type].read(value);
  const text = moment ? localText(moment, type) : '';
  const focused = document.activeElement;
  const isTyping = focused instanceof HTMLInputElement && focused.id === id && isHalfTyped(focused);
  /** What the form has, as the field holds it. */
  let known = text;
  function choose({ target }: Event): void {
    const input = target as HTMLInputElement;
    // A half-typed date is reported neither as a date nor as removed.
    if (isHalfTyped(input) || input.value === known) return;
    known = input.value;
    change?.(writtenIn(input)!);
  }
  function leave(event: Event): void {
    const input = event.target as HTMLInputElement;
    // What the form doesn't have must not look as if.
    if (isHalfTyped(input)) input.value = known;
    // Browsers don't tell that the last part of a date was removed.
    else choose(event);
  }
  return html`<label class="field">
    ${caption(field)}
    <input
      id=${id}
      type=${type}
      max=${LAST[type] ?? nothing}
      aria-required=${isRequired ?? nothing}
      ?readonly=${!change}
      .value=${live(isTyping ? focused.value : text)}
      @change=${choose}
      @blur=${leave}
    />
    ${value && !moment ? html`<span>${value}</span>` : nothing}
  </label>`;
}
