/** The facts of an inspection, and the questions about it as a whole. */
import { html } from 'lit-html';
import { ref, type Ref } from 'lit-html/directives/ref.js';
import { sayAddress } from '../../../buildings/place.ts';
import { formatDtOnly, sayDay } from '../../../core/text/dates.ts';
import { fact } from '../../../kit/views/facts.ts';
import type { Answering } from '../../answering/answering.ts';
import type { Editor, Props } from '../section.ts';
import { headerQuestions } from './header-questions.ts';

export async function details(editor: Editor, answers: Answering, pane: Ref) {
  const asked = await headerQuestions(editor, answers);
  return (props: Props) => {
    const { record: inspection, building, session } = props;
    const { referToBuildingAs: noun } = session;
    return html`<details id="liInspDetails" open ${ref(pane)}>
      <summary><h2>Details</h2></summary>
      <div class="fields">
        <div class="record-facts">
          <dl class="facts" id="inspDetailsList">
            ${fact('Assigned To', inspection.assignedToName)} ${fact('Status', inspection.status)}
            ${fact('Due Date', formatDtOnly(inspection.dueDate))}
            ${fact('Date of Inspection', sayDay(inspection.dateOfInspection) || 'Not yet complete')}
            ${fact(`${noun} Name`, inspection.buildingName)}
            ${fact(`${noun} Address`, sayAddress(building))}
            ${fact(session.referToTenantAs, inspection.isTenantInspection ? inspection.referToAs : '')}
          </dl>
        </div>
        ${asked(props)}
      </div>
    </details>`;
  };
}
