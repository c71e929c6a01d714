/**
 * Fields for a moment and for a duration with a limited range. Each change is reported at once. A value
 * outside the range is only refused when the user leaves the field, since it may be half-typed until then.
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { caption, type Captioned } from '../kit/controls/caption.ts';
import { duration } from '../kit/controls/duration.ts';
import { showFault } from '../kit/controls/fault.ts';
import { LAST, localText, momentIn } from '../kit/controls/moments.ts';

interface Field extends Captioned {
  readonly label: string;
  /** Undefined if the field is empty. */
  readonly value: number | undefined;
  readonly change: (value: number | undefined) => void;
  /** Says why a value is not allowed; undefined if it is. */
  readonly faultIn: (value: number) => string | undefined;
  /** Restores the value from before the user changed the field. */
  readonly reset: () => void;
}

/** The id of the field that has the focus and was changed. */
let changedField: string | undefined;
let refusal: Promise<void> | undefined;

function leave({ id, value, faultIn, reset }: Field): void {
  const isChecked = changedField === id && value !== undefined;
  changedField = undefined;
  const fault = isChecked ? faultIn(value) : undefined;
  if (!fault) return;
  reset();
  refusal = showFault({ text: fault, field: id }).finally(() => (refusal = undefined));
}

/** Leaves the field that has the focus. False if its value was refused, which the user is shown. */
export async function finishTyping(): Promise<boolean> {
  // On some phones, a tap on a button doesn't take the focus from the field.
  document.querySelector<HTMLInputElement>('input:focus')?.blur();
  const refused = refusal;
  await refused;
  return refused === undefined;
}

/** Earlier dates are half-typed: 2027 begins as the year 2. */
const FIRST_YEAR = new Date(1000, 0).getTime();

/** In milliseconds since 1970. */
export function limitedMoment(field: Field) {
  const { id, value, change, isRequired = false } = field;
  const text = value === undefined ? '' : localText(new Date(value), 'datetime-local');
  const input = document.activeElement;
  const type = ({ target }: Event) => {
    changedField = id;
    const at = momentIn(target as HTMLInputElement)?.getTime();
    if (at === undefined || at >= FIRST_YEAR) change(at);
  };
  return html`<label class="field">
    ${caption(field)}
    <input
      id=${id}
      type="datetime-local"
      max=${LAST['datetime-local']}
      aria-required=${isRequired}
      .value=${live(input?.id === id ? (input as HTMLInputElement).value : text)}
      @input=${type}
      @blur=${() => leave(field)}
    />
  </label>`;
}

/** In minutes. */
export function limitedSpan(field: Field) {
  const { id, value: minutes } = field;
  function change(entered: number | undefined): void {
    changedField = id;
    field.change(Number.isNaN(entered) ? undefined : entered);
  }
  function left({ currentTarget, relatedTarget }: FocusEvent): void {
    if (!isWithin(currentTarget, relatedTarget)) leave(field);
  }
  return html`<div @focusout=${left}>
    ${duration({ id, label: caption(field), minutes, change })}
  </div>`;
}

/** Whether the focus stays within the field, for instance when it moves from the hours to the minutes. */
export const isWithin = (field: EventTarget | null, other: EventTarget | null) =>
  (field as HTMLElement).contains(other as Node | null);
