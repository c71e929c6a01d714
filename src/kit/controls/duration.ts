/** A span of time, entered in hours and minutes on the number keys. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';

export interface Duration {
  readonly id: string;
  readonly label: string;
  /** Undefined while nothing was entered. */
  readonly minutes: number | undefined;
  /** Without it the time is only shown. */
  readonly change?: (minutes: number | undefined) => void;
}

export function duration({ id, label, minutes, change }: Duration): TemplateResult {
  const part = (unit: string, name: string, value: number | undefined) =>
    html`<label>
      <input
        type="number"
        inputmode="numeric"
        min="0"
        placeholder="0"
        aria-label=${name}
        ?readonly=${!change}
        .value=${live(value === undefined ? '' : String(value))}
      />
      ${unit}
    </label>`;
  return html`<fieldset
    class="duration"
    id=${id}
    @change=${change ? (event: Event) => change(read(event.currentTarget as HTMLElement)) : nothing}
  >
    <legend>${label}</legend>
    ${part('h', 'Hours', minutes && (Math.floor(minutes / 60) || undefined))}
    ${part('min', 'Minutes', minutes && minutes % 60)}
  </fieldset>`;
}

/** 90 minutes are as good as an hour and 30. */
function read(fieldset: HTMLElement): number | undefined {
  const [hours, minutes] = [...fieldset.querySelectorAll('input')];
  if (!hours?.value && !minutes?.value) return undefined;
  return Number(hours?.value) * 60 + Number(minutes?.value);
}
