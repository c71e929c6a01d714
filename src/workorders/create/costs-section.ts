/** The section for the costs of a new work order, with the codings that split them. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { codingFields, costFields } from '../../records/costs/cost-fields.ts';
import {
  newCoding,
  type Coding,
  type CodingLists,
  type JobCost,
} from '../../records/costs/job-cost.ts';
import './create.css';
import { codingIds, COST_IDS } from './costs.ts';
import type { Entered } from './entered.ts';

export function costsSection(
  shown: JobCost,
  typed: Entered['costs'],
  lists: CodingLists,
  session: Session,
  enter: (fields: Partial<Entered>) => unknown,
) {
  const { codings, ...costs } = shown;
  const change = (id: string, fields: Partial<Coding>) =>
    enter({ codings: codings.map((one) => (one.id === id ? { ...one, ...fields } : one)) });

  return html`<section class="fields" id="divJobCosting">
    ${costFields(COST_IDS, costs, session, (fields) => enter({ costs: { ...typed, ...fields } }))}
    ${repeat(
      codings,
      ({ id }) => id,
      (coding, index) => {
        const heading = `${STRINGS.JOB_COST} ${index + 1}`;
        const remove = () => enter({ codings: codings.filter((one) => one !== coding) });
        return html`<section class="card fields coding" id="newCodingSection_${index}">
          <header>
            <h2>${heading}</h2>
            <button class="plain" id="btnRemoveCoding_${index}" @click=${tap(remove)}>
              ${icon('trash', `Remove ${heading}`)}
            </button>
          </header>
          ${codingFields(codingIds(index), coding, lists, (fields) => change(coding.id, fields))}
        </section>`;
      },
    )}
    <button id="btnAddCoding" @click=${tap(() => enter({ codings: [...codings, newCoding()] }))}>
      Add Coding
    </button>
  </section>`;
}
