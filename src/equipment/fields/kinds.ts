/** The kinds of fields that an organization can make up: how each is shown, filled in, checked and sent. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { STRINGS } from '../../core/strings/strings.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField } from '../../kit/controls/fields.ts';
import type { Field } from './layout.ts';

type Change = (value: string) => void;

interface Kind {
  /** For who only reads. */
  readonly inWords: (field: Field) => string;
  readonly control: (field: Field, change: Change) => TemplateResult;
  readonly isEmpty: (field: Field) => boolean;
  /** What is wrong with what is entered, in words that follow on the field's name. */
  readonly fault?: (field: Field) => string | undefined;
  /** As the server takes it. */
  readonly sent: (field: Field) => string;
}

const entered = (event: Event) => (event.target as HTMLInputElement).value;

const label = ({ label: words, required }: Field) =>
  html`${words}${required ? html` <span class="required" aria-hidden="true">*</span>` : nothing}`;

/** Where there is no option for the value any more, it still has a row. */
function options({ pairValues, value }: Field) {
  const isKnown = value === '' || pairValues.some(({ id }) => id === value);
  return isKnown ? pairValues : [...pairValues, { id: value, name: 'As it was' }];
}

const ticked = ({ value }: Field) => value.split(',').filter(Boolean);

const isTooLong = ({ maxCharacters, value }: Field) =>
  maxCharacters !== '' && value.length > Number(maxCharacters) ? STRINGS.TOO_LONG : undefined;

const text: Kind = {
  inWords: ({ value }) => value,
  control: (field, change) =>
    html`<label class="field">
      <span>${label(field)}</span>
      <input
        id=${field.id}
        autocomplete="off"
        maxlength=${field.maxCharacters || nothing}
        inputmode=${field.widgetType === 'Numeric' ? 'decimal' : nothing}
        .value=${live(field.value)}
        @input=${(event: Event) => change(entered(event))}
      />
    </label>`,
  isEmpty: ({ value }) => value.trim() === '',
  fault: isTooLong,
  sent: ({ value }) => value,
};

/** The number that a text begins with: 12 for "12abc". */
function outOfBounds({ value, minNumeric, maxNumeric }: Field): string | undefined {
  if (value.trim() === '') return undefined;
  const number = Number.parseFloat(value);
  if (minNumeric !== '' && number < Number.parseFloat(minNumeric)) {
    return STRINGS.LESS_THAN + minNumeric;
  }
  if (maxNumeric !== '' && number > Number.parseFloat(maxNumeric)) {
    return STRINGS.GREATER_THAN + maxNumeric;
  }
  return Number.isNaN(number) ? STRINGS.IS_INVALID : undefined;
}

export const KINDS: ReadonlyMap<string, Kind> = new Map(
  Object.entries<Kind>({
    Text: text,
    Numeric: { ...text, fault: outOfBounds },
    TextArea: {
      ...text,
      control: (field, change) =>
        html`<label class="field">
          <span>${label(field)}</span>
          <textarea
            id=${field.id}
            maxlength=${field.maxCharacters || nothing}
            .value=${live(field.value)}
            @input=${(event: Event) => change(entered(event))}
          ></textarea>
        </label>`,
    },
    Date: {
      ...text,
      fault: () => undefined,
      control: (field, change) =>
        dateField({
          id: field.id,
          label: field.label,
          isRequired: field.required,
          value: field.value,
          change,
        }),
    },
    Select: {
      inWords: (field) =>
        (options(field).find(({ id }) => id === field.value) ?? { name: '' }).name,
      control(field, change) {
        const rows = options(field);
        return choice({
          id: field.id,
          label: field.label,
          isRequired: field.required,
          rows,
          chosen: rows.find(({ id }) => id === field.value),
          choose: ({ id }) => change(id),
        });
      },
      // The first one stands for no choice.
      isEmpty: ({ pairValues, value }) => value === '' || value === pairValues[0]?.id,
      sent: ({ pairValues, value }) => (value === pairValues[0]?.id ? '' : value),
    },
    MultiSelect: {
      inWords: (field) =>
        field.pairValues
          .filter(({ id }) => ticked(field).includes(id))
          .map(({ name }) => name)
          .join(', '),
      control(field, change) {
        const chosen = ticked(field);
        const known = field.pairValues.map(({ id }) => id);
        const tick = (id: string, isTicked: boolean) => {
          const now = new Set(isTicked ? [...chosen, id] : chosen.filter((other) => other !== id));
          const others = chosen.filter((other) => !known.includes(other));
          change([...known.filter((other) => now.has(other)), ...others].join());
        };
        return html`<fieldset class="choices" id=${field.id}>
          <legend>${label(field)}<br />${chosen.length}${STRINGS.ITEM_SELECTED}</legend>
          ${field.pairValues.map(
            ({ id, name }) =>
              html`<label>
                <input
                  type="checkbox"
                  id=${id}
                  .checked=${live(chosen.includes(id))}
                  @change=${({ target }: Event) => tick(id, (target as HTMLInputElement).checked)}
                />
                ${name}
              </label>`,
          )}
        </fieldset>`;
      },
      isEmpty: (field) => ticked(field).length === 0,
      sent: ({ value }) => value,
    },
    Checkbox: {
      inWords: ({ value }) => (value === 'true' ? 'Yes' : 'No'),
      control: (field, change) =>
        html`<label class="tick">
          <input
            type="checkbox"
            id=${field.id}
            .checked=${live(field.value === 'true')}
            @change=${({ target }: Event) => change(String((target as HTMLInputElement).checked))}
          />
          <span>${label(field)}</span>
        </label>`,
      isEmpty: ({ value }) => value !== 'true',
      sent: ({ value }) => (value === 'true' ? 'on' : ''),
    },
    Radio: {
      inWords: ({ pairValues, value }) => pairValues.find(({ id }) => id === value)?.name ?? '',
      control: (field, change) =>
        html`<fieldset class="choices" id=${field.id}>
          <legend>${label(field)}</legend>
          ${field.pairValues.map(
            ({ id, name }) =>
              html`<label>
                <input
                  type="radio"
                  name=${field.id}
                  id=${id}
                  .checked=${live(id === field.value)}
                  @change=${() => change(id)}
                />
                ${name}
              </label>`,
          )}
        </fieldset>`,
      isEmpty: ({ value }) => value === '',
      sent: ({ value }) => value,
    },
  }),
);
