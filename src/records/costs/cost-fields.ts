/** The fields of a job's costs, and of one coding. */
import { html, nothing } from 'lit-html';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { canBeChosen, type Named } from '../../core/text/decode.ts';
import { choice, type Choice } from '../../kit/controls/choice.ts';
import { dateField, textField } from '../../kit/controls/fields.ts';
import { CODING_PARTS, type Coding, type CodingLists, type Costs } from './job-cost.ts';

/** An organization without such a list has no field for it. */
const choiceIn = (field: Choice<Named>) => (field.rows.some(canBeChosen) ? choice(field) : nothing);

/** A booked value that is no longer in the list has no name, but stays in the field. */
function withBooked(rows: readonly Named[], chosen: string): readonly Named[] {
  const isListed = !canBeChosen({ id: chosen }) || rows.some(({ id }) => id === chosen);
  return isListed || !rows.some(canBeChosen) ? rows : [{ id: chosen, name: 'As booked' }, ...rows];
}

export function costFields(
  ids: Readonly<Record<keyof Costs, string>>,
  costs: Costs,
  { costTypes, jobStatus: states }: Session,
  change: (fields: Partial<Costs>) => void,
) {
  const { cost, costType, targetCompletion, jobStatus } = costs;
  const [types, statuses] = [withBooked(costTypes, costType), withBooked(states, jobStatus)];
  return html`<div class="pair">
    ${textField({
      id: ids.cost,
      label: 'COST',
      isRequired: true,
      value: cost,
      change: (text) => change({ cost: text }),
      keyboard: 'numeric',
    })}
    ${choiceIn({
      id: ids.costType,
      label: 'COST TYPE',
      isRequired: true,
      rows: types,
      chosen: types.find(({ id }) => id === costType),
      choose: ({ id }) => change({ costType: id }),
    })}
    ${dateField({
      id: ids.targetCompletion,
      label: 'TARGET COMPLETION',
      isRequired: true,
      value: targetCompletion,
      change: (date) => change({ targetCompletion: date }),
    })}
    ${choiceIn({
      id: ids.jobStatus,
      label: 'JOB STATUS',
      isRequired: true,
      rows: statuses,
      chosen: statuses.find(({ id }) => id === jobStatus),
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
    isRequired: true,
    value: coding.amount,
    change: (amount) => change({ amount }),
    keyboard: 'numeric',
  })}
  ${CODING_PARTS.map(([part, label]) =>
    choiceIn({
      id: ids[part],
      label,
      isRequired: part === 'propertyId' || part === 'accountNum',
      rows: lists[part],
      chosen: lists[part].find(({ id }) => id === coding[part]),
      choose: ({ id }) => change({ [part]: id }),
    }),
  )}`;
}
