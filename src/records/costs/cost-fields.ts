/** The fields of a job's costs, and of one coding. */
import { html } from 'lit-html';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField, textField } from '../../kit/controls/fields.ts';
import { CODING_PARTS, type Coding, type CodingLists, type Costs } from './job-cost.ts';

export function costFields(
  ids: Readonly<Record<keyof Costs, string>>,
  costs: Costs,
  { costTypes, jobStatus: states }: Session,
  change: (fields: Partial<Costs>) => void,
) {
  const { cost, costType, targetCompletion, jobStatus } = costs;
  return html`<div class="pair">
    ${textField({
      id: ids.cost,
      label: 'COST',
      value: cost,
      change: (text) => change({ cost: text }),
      keyboard: 'numeric',
    })}
    ${choice({
      id: ids.costType,
      label: 'COST TYPE',
      rows: costTypes,
      chosen: costTypes.find(({ id }) => id === costType),
      choose: ({ id }) => change({ costType: id }),
    })}
    ${dateField({
      id: ids.targetCompletion,
      label: 'TARGET COMPLETION',
      value: targetCompletion,
      change: (date) => change({ targetCompletion: date }),
    })}
    ${choice({
      id: ids.jobStatus,
      label: 'JOB STATUS',
      rows: states,
      chosen: states.find(({ id }) => id === jobStatus),
      choose: ({ id }) => change({ jobStatus: id }),
    })}
  </div>`;
}

export function codingFields(
  ids: Readonly<Record<keyof CodingLists | 'amount', string>>,
  coding: Coding,
  lists: CodingLists,
  change: (fields: Partial<Coding>) => void,
) {
  return html`${textField({
    id: ids.amount,
    label: STRINGS.AMOUNT,
    value: coding.amount,
    change: (amount) => change({ amount }),
    keyboard: 'numeric',
  })}
  ${CODING_PARTS.map(([part, label]) =>
    choice({
      id: ids[part],
      label,
      rows: lists[part],
      chosen: lists[part].find(({ id }) => id === coding[part]),
      choose: ({ id }) => change({ [part]: id }),
    }),
  )}`;
}
