/** The section with the facts of a PM task. */
import { html } from 'lit-html';
import { getPMO } from '../../../core/session/session.ts';
import { formatDtOnly } from '../../../core/text/dates.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { fact } from '../../../kit/views/facts.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { isPlaceholder } from '../../../records/reference.ts';
import { moduleLink } from '../../../records/module-links.ts';
import type { PMTask } from '../../pm-task.ts';
import { summaryOf } from '../../repository.ts';
import type { Props } from '../section.ts';

/** The name of the equipment, as a link if there is a module that shows it. */
function equipmentLink({ details, equipment, equipmentId: id, buildingId }: PMTask) {
  const name = details || equipment;
  const open = moduleLink('equipment');
  if (!open || !name) return name;
  const openIt = async () => open({ id, buildingId }, await summaryOf(id));
  return html`<button id="btnLoadEquip" class="plain leads" @click=${tap(openIt)}>${name}</button>`;
}

export function details({ record: task }: Props) {
  const isNew = isPlaceholder(task.serviceRequestId);
  const onceKnown = (value: string) => (isNew ? '' : value);
  const groups = [
    [
      fact(STRINGS.TASK_NAME, task.taskName),
      fact(STRINGS.CODE_NO, onceKnown(`#${task.serviceRequestId}`)),
      fact(STRINGS.EQUIPMENT, equipmentLink(task)),
      fact(STRINGS.STATUS, task.status),
    ],
    [fact(getPMO().referToBuildingAs.toUpperCase(), task.buildingName)],
    [
      fact(STRINGS.TASK_NOTE, task.taskNote + task.taskNoteParent),
      fact(STRINGS.DETAILS, task.details),
    ],
    [
      fact(STRINGS.ASSIGNED_TO, task.assignedTo),
      fact(STRINGS.START_DATE, onceKnown(formatDtOnly(task.startDate))),
      fact(STRINGS.DUE_DATE, onceKnown(formatDtOnly(task.dueDate))),
    ],
  ];
  return html`<details id="liPMDetails" open>
    <summary><h2>Details</h2></summary>
    <div class="record-facts" id="pmDetailsList">
      ${groups.map((facts) => html`<dl class="facts">${facts}</dl>`)}
    </div>
  </details>`;
}
