/**
 * Fields for a moment and for a span of which each offers only some. They tell every value that the user
 * comes by, and refuse in words the one that they leave there. What follows from other fields is mended in those.
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { caption, type Captioned } from '../kit/controls/caption.ts';
import { duration } from '../kit/controls/duration.ts';
import { showFault } from '../kit/controls/fault.ts';
import { localText, momentIn } from '../kit/controls/moments.ts';

interface Field extends Captioned {
  readonly label: string;
  /** Undefined for none. */
  readonly value: number | undefined;
  readonly change: (value: number | undefined) => void;
  /** Why it can't be had, in words. */
  readonly faultIn: (value: number) => string | undefined;
  /** Brings back what stood there before. */
  readonly refuse: () => void;
}

/** The field that the user is in, once they have changed it. */
let changed: string | undefined;
let refusal: Promise<void> | undefined;

function leave({ id, value, faultIn, refuse }: Field): void {
  const isJudged = changed === id && value !== undefined;
  changed = undefined;
  const fault = isJudged ? faultIn(value) : undefined;
  if (!fault) return;
  refuse();
  refusal = showFault({ text: fault, field: id }).finally(() => (refusal = undefined));
}

/** Leaves the field that the user is in; false when its value was refused, which they were told. */
export async function finishTyping(): Promise<boolean> {
  // Not every phone gives the focus to the button that was tapped.
  document.querySelector<HTMLInputElement>('input:focus')?.blur();
  const refused = refusal;
  await refused;
  return refused === undefined;
}

/** Who types 2027 is in the year 2 first. */
const FIRST_YEAR = new Date(1000, 0).getTime();

/** In milliseconds since 1970. */
export function limitedMoment(field: Field) {
  const { id, value, change, isRequired = false } = field;
  const text = value === undefined ? '' : localText(new Date(value), 'datetime-local');
  const input = document.activeElement;
  const type = ({ target }: Event) => {
    changed = id;
    const at = momentIn(target as HTMLInputElement)?.getTime();
    if (at === undefined || at >= FIRST_YEAR) change(at);
  };
  return html`<label class="field">
    ${caption(field)}
    <input
      id=${id}
      type="datetime-local"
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
    changed = id;
    field.change(Number.isNaN(entered) ? undefined : entered);
  }
  function left({ currentTarget, relatedTarget }: FocusEvent): void {
    if (!isWithin(currentTarget, relatedTarget)) leave(field);
  }
  return html`<div @focusout=${left}>
    ${duration({ id, label: caption(field), minutes, change })}
  </div>`;
}

/** Whether the focus only moves from the hours to the minutes, or back. */
export const isWithin = (field: EventTarget | null, other: EventTarget | null) =>
  (field as HTMLElement).contains(other as Node | null);
