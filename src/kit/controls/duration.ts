/** A span of time, entered in hours and minutes on the number keys. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Fault } from './fault.ts';
import { selectWhole } from './select-whole.ts';

interface Duration {
  readonly id: string;
  readonly label: unknown;
  /** Undefined if nothing was entered. NaN if the text is no number: it stays until the user corrects it. */
  readonly minutes: number | undefined;
  /** Called at every key, so that nothing typed is lost. Without it the time is only shown. */
  readonly change?: (minutes: number | undefined) => void;
  /** The minutes to choose from are its multiples. */
  readonly step?: number;
  /** The label is only for screen readers. */
  readonly isLabelHidden?: boolean;
}

export function duration(span: Duration): TemplateResult {
  const { id, label, minutes, change, step = 1, isLabelHidden = false } = span;
  const typed = fieldsIn(document.getElementById(id)).map(({ value }) => value);
  const meant = read(typed, step);
  // What is typed stays as it is while it means the same time. A form may store NaN as undefined.
  const isSame = Object.is(meant, minutes) || (Number.isNaN(meant) && minutes === undefined);
  const [hours = '', rest = ''] = isSame ? typed : split(minutes);

  function take({ type, target, currentTarget }: Event): void {
    const fields = fieldsIn(currentTarget as HTMLElement);
    // Whoever types 7.5 where 8 h 30 min stands means 7 h 30 min.
    if (target === fields[0] && /[.,]\d/.test(fields[0]!.value)) fields[1]!.value = '';
    const entered = read(
      fields.map(({ value }) => value),
      step,
    );
    if (type === 'input') change?.(entered);
    else if (!Number.isNaN(entered))
      split(entered).forEach((text, index) => (fields[index]!.value = text));
  }

  return html`<fieldset class="duration" id=${id} @input=${take} @change=${take}>
    <legend class=${isLabelHidden ? 'unseen' : nothing}>${label}</legend>
    <label>${number('Hours', hours, !change)} h</label>
    <label>
      ${change && step > 1 ? wheel('Minutes', rest, step) : number('Minutes', rest, !change)} min
    </label>
  </fieldset>`;
}

/** What the user has to mend before the time can be saved. */
export function faultInDuration(id: string, minutes: number | undefined): Fault | undefined {
  return Number.isNaN(minutes) ? { text: STRINGS.ENTER_VALID_HOURS, field: id } : undefined;
}

function number(name: string, text: string, isReadOnly: boolean) {
  return html`<input
    autocomplete="off"
    inputmode="decimal"
    placeholder="0"
    aria-label=${name}
    aria-invalid=${Number.isNaN(numberIn(text)) || nothing}
    ?readonly=${isReadOnly}
    .value=${live(text)}
    @focus=${selectWhole}
  />`;
}

function wheel(name: string, text: string, step: number) {
  const steps = Array.from({ length: Math.ceil(60 / step) }, (_, index) => index * step);
  const texts = steps.map((minutes) => (minutes ? String(minutes) : ''));
  // A time entered elsewhere may lie between the steps.
  const offered = texts.includes(text) ? texts : [text, ...texts];
  return html`<select aria-label=${name}>
    ${offered.map(
      (one) => html`<option value=${one} .selected=${live(one === text)}>${one || '0'}</option>`,
    )}
  </select>`;
}

function fieldsIn(holder: HTMLElement | null) {
  return [...(holder?.querySelectorAll<HTMLInputElement>('input, select') ?? [])];
}

/** Accepts a point or a comma before the decimals, since some phones offer only one of them. */
function numberIn(text: string): number {
  return /^\s*(\d*|\d+[.,]\d*|[.,]\d+)\s*$/.test(text) ? Number(text.replace(',', '.')) : NaN;
}

/** In minutes: "90 min" means the same as "1 h 30 min". */
function read([hours = '', minutes = '']: readonly string[], step: number): number | undefined {
  if (!hours && !minutes) return undefined;
  const entered = numberIn(hours) * 60 + numberIn(minutes);
  return Math.round(entered / step) * step;
}

function split(minutes: number | undefined): readonly string[] {
  if (minutes === undefined) return ['', ''];
  return [Math.floor(minutes / 60), minutes % 60].map((part) => (part ? String(part) : ''));
}
