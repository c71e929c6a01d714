/** The section for job costs and codings, for buildings that book jobs. */
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { touchesKind } from '../../../core/queue/touched-parts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { changedFrom, draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { ask } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { badge, WAITING } from '../../../kit/views/rows.ts';
import { costFields } from '../../../records/costs/cost-fields.ts';
import {
  codingLists,
  withChangedCosts,
  faultInCosts,
  sayCoding,
  type Coding,
  type Costs,
} from '../../../records/costs/job-cost.ts';
import { refusedRows } from '../../../records/refused-rows.ts';
import { isPlaceholder } from '../../../records/reference.ts';
import { addCoding, removeCoding, saveCosts } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

const IDS = {
  cost: 'txtEditWOCost',
  costType: 'ddEditWOCostType',
  targetCompletion: 'dateEditWOTargetCompletion',
  jobStatus: 'ddEditWOJobStatus',
};

/** Null for the record's own values. */
const AS_BOOKED = { costs: null as Partial<Costs> | null };

export async function codingsSection({ draftKey, signal, save, saveTyped, redraw }: Editor) {
  const typed = await draft(`${draftKey}_costs`, AS_BOOKED, signal);
  const startsOpen = typed.isUnsaved;

  function costsOf({ record: { jobCostData }, session }: Props): Costs {
    const { codings: _, ...booked } = jobCostData!;
    return withChangedCosts(booked, typed.value.costs ?? {}, session);
  }

  function take(props: Props) {
    const costs = costsOf(props);
    return faultInCosts(IDS, costs, props.session) ?? saveCosts(costs);
  }

  async function add({ record: order, building, session }: Props): Promise<void> {
    const { serviceRequestId: id, categoryIssueId } = order;
    const answer = await ask('pageCodings', {
      of: isPlaceholder(id) ? 'Ofline Work Order' : `Work Order #${id}`,
      draftKey: `${draftKey}_coding`,
      lists: codingLists(session, building, categoryIssueId),
    });
    if (!answer) return;
    const { coding, typed: entered } = answer;
    const isSaved = await entered.save(entered.value, (removal) =>
      save(addCoding(coding), [removal]),
    );
    if (isSaved) say(STRINGS.NEW_CODINGS_CRT);
  }

  function row(coding: Coding, isUnsent: boolean) {
    const { id, amount } = coding;
    const [whole, ...parts] = sayCoding(coding)
      .filter(([, value]) => value)
      .map((part) => part.join(' : '));
    return html`<li class="row">
      <span class="row-what">
        <span class="row-title">${whole}</span>
        <span class="lines">${parts.join('\n')}</span>
      </span>
      ${
        isPlaceholder(id)
          ? html`<span class="badges">${isUnsent ? badge(WAITING) : nothing}</span>`
          : html`<button class="plain" @click=${tap(() => save(removeCoding(coding)))}>
              ${icon('trash', `Remove the coding of $${amount}`)}
            </button>`
      }
    </li>`;
  }

  return (props: Props) => {
    const { record: order, building, session } = props;
    if (!building?.jobCosting || !order.jobCostData) return nothing;
    const { codings } = order.jobCostData;
    return html`<details id="liCodings" ?open=${startsOpen}>
      <summary><h2>Codings</h2></summary>
      <div class="fields">
        ${costFields(IDS, costsOf(props), session, (fields) => {
          const costs = changedFrom<Costs>(order.jobCostData!, { ...typed.value.costs, ...fields });
          typed.change({ costs: Object.keys(costs).length > 0 ? costs : null });
          redraw();
        })}
        <button
          id="btnSaveCostWoEdit"
          @click=${tap(() => saveTyped('liCodings', typed, () => take(props), 'Costs saved'))}
        >
          Save
        </button>
        ${
          codings.length > 0
            ? html`<strong>${STRINGS.JOB_CODES}</strong>
                <ul class="rows" id="edit_wo_coding_section">
                  ${repeat(
                    codings,
                    ({ id }) => id,
                    (coding) => row(coding, props.isUnsent),
                  )}
                </ul>`
            : nothing
        }
        ${refusedRows(props.refused.filter(({ write }) => touchesKind('coding', write)))}
        <button id="btnAddCodingWoEdit" @click=${tap(() => add(props))}>Add Coding</button>
      </div>
    </details>`;
  };
}
