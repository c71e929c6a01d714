/** Assigns a work order to somebody, or lets users take it themselves. My Tasks changes at once. */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { addMyTasksItem, removeMyTasksItem } from '../../../records/stored-tasks.ts';
import { SILENTLY, type Assignment } from '../../../records/reassign/assignment.ts';
import { reassignSection } from '../../../records/reassign/reassign-section.ts';
import { isOpen, toTask } from '../../work-order.ts';
import { reassign } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Known, Props } from '../section.ts';

const IDS = {
  section: 'liAssign',
  assignee: 'ddAssignTo',
  text: 'txtAssignComment',
  isInternal: 'chkInternalOnlyComment',
  isInternalHolder: 'keepInternalWrapComment',
  channels: { email: 'chkNotifyEmail', text: 'chkNotifySMS', fax: 'chkNotifyFax' },
  assign: 'btnAssign',
};

function changes(assignment: Assignment, { record: order, session }: Props) {
  const isMine = assignment.assignee.id === session.lprty;
  const task = isMine && isOpen(order) ? addMyTasksItem(toTask(order)) : removeMyTasksItem(order);
  return { writes: reassign(assignment, session), alongside: [task] };
}

const byChoice = reassignSection<Props['record'], Known>(IDS, {
  offer(props) {
    if (!offersOf(props).assign) return undefined;
    const isMine = props.record.assignToSelected === props.session.lprty;
    return isMine || isHandedOver(props) ? 'closed' : 'open';
  },
  nameOf: ({ categoryIssue }) => categoryIssue,
  changes,
});

/** Then no button appears by itself: the user may just be about to tap the one that closes the order. */
const isHandedOver = ({ handedTo }: Props) => handedTo !== undefined;

export async function assignment(editor: Editor) {
  async function take(props: Props): Promise<void> {
    const { lprty: id, username: name, syncMode } = props.session;
    const mine = { assignee: { id, name }, channels: SILENTLY, comment: '', isInternal: false };
    const { writes, alongside } = changes(mine, props);
    await editor.save(writes, alongside);
    say('Assigned to you');
    if (syncMode === 'ON-DEMAND') await editor.leave();
  }

  const byThemselves = (props: Props) =>
    html`<div id="divAssignMeOnly" tabindex="-1">
      <button id="btnAssignToMe" class="main" @click=${tap(() => take(props))}>Assign To Me</button>
    </div>`;

  const chosen = await byChoice(editor);
  return {
    content(props: Props) {
      if (!offersOf(props).take || !isHandedOver(props)) return chosen(props);
      return html`<details id=${IDS.section}>
        <summary><h2>Reassign Task</h2></summary>
        <div class="fields">${byThemselves(props)}</div>
      </details>`;
    },
    next: (props: Props) =>
      offersOf(props).take && !isHandedOver(props) ? byThemselves(props) : nothing,
  };
}
