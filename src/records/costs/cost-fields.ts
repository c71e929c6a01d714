/** The fields of a job's costs, and of one coding. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { isDate } from '../../core/text/validators.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Coding, CodingLists, Costs } from './job-cost.ts';

const isoOf = (date: string) =>
  isDate(date) ? `${date.slice(6)}-${date.slice(0, 2)}-${date.slice(3, 5)}` : '';
const dateOf = (iso: string) => iso && `${iso.slice(5, 7)}/${iso.slice(8)}/${iso.slice(0, 4)}`;

export function costFields(
  ids: Readonly<Record<keyof Costs, string>>,
  costs: Costs,
  { costTypes, jobStatus: states }: Session,
  change: (fields: Partial<Costs>) => void,
) {
  const { cost, costType, targetCompletion, jobStatus } = costs;
  return html`<div class="pair">
    <label class="field">
      COST
      <input
        id=${ids.cost}
        inputmode="numeric"
        autocomplete="off"
        .value=${live(cost)}
        @input=${({ target }: Event) => change({ cost: (target as HTMLInputElement).value })}
      />
    </label>
    ${choice({
      id: ids.costType,
      label: 'COST TYPE',
      rows: costTypes,
      chosen: costTypes.find(({ id }) => id === costType),
      choose: ({ id }) => change({ costType: id }),
    })}
    <label class="field">
      TARGET COMPLETION
      <input
        type="date"
        id=${ids.targetCompletion}
        .value=${live(isoOf(targetCompletion))}
        @change=${({ target }: Event) =>
          change({ targetCompletion: dateOf((target as HTMLInputElement).value) })}
      />
    </label>
    ${choice({
      id: ids.jobStatus,
      label: 'JOB STATUS',
      rows: states,
      chosen: states.find(({ id }) => id === jobStatus),
      choose: ({ id }) => change({ jobStatus: id }),
    })}
  </div>`;
}

const PARTS = [
  ['propertyId', STRINGS.PROPERTY_ID],
  ['accountNum', STRINGS.ACCOUNT_NUMBER],
  ['jobNumber', STRINGS.JOB_NUMBER],
  ['costCode', STRINGS.COST_CODE],
] as const;

export function codingFields(
  ids: Readonly<Record<keyof CodingLists | 'amount', string>>,
  coding: Coding,
  lists: CodingLists,
  change: (fields: Partial<Coding>) => void,
) {
  return html`<label class="field">
      ${STRINGS.AMOUNT}
      <input
        id=${ids.amount}
        inputmode="numeric"
        autocomplete="off"
        .value=${live(coding.amount)}
        @input=${({ target }: Event) => change({ amount: (target as HTMLInputElement).value })}
      />
    </label>
    ${PARTS.map(([part, label]) =>
      choice({
        id: ids[part],
        label,
        rows: lists[part],
        chosen: lists[part].find(({ id }) => id === coding[part]),
        choose: ({ id }) => change({ [part]: id }),
      }),
    )}`;
}
