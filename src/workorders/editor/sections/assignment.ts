/** Gives a work order to somebody else, or lets the user take it. My Tasks follows at once. */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { addMyTasksItem, removeMyTasksItem } from '../../../records/stored-tasks.ts';
import { SILENTLY, type Assignment } from '../../../records/reassign/assignment.ts';
import { reassignSection } from '../../../records/reassign/reassign-section.ts';
import { isOpen, toTask } from '../../work-order.ts';
import { reassign } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Known, Scene } from '../section.ts';

const IDS = {
  section: 'liAssign',
  assignee: 'ddAssignTo',
  text: 'txtAssignComment',
  isInternal: 'chkInternalOnlyComment',
  isInternalHolder: 'keepInternalWrapComment',
  channels: { email: 'chkNotifyEmail', text: 'chkNotifySMS', fax: 'chkNotifyFax' },
  assign: 'btnAssign',
};

function changes(assignment: Assignment, { record: order, session }: Scene) {
  const isMine = assignment.assignee.id === session.lprty;
  const task = isMine && isOpen(order) ? addMyTasksItem(toTask(order)) : removeMyTasksItem(order);
  return { writes: reassign(assignment, session), alongside: [task] };
}

const byChoice = reassignSection<Scene['record'], Known>(IDS, {
  offer(scene) {
    if (!offersOf(scene).assign) return undefined;
    const isMine = scene.record.assignToSelected === scene.session.lprty;
    return isMine || isHandedOver(scene) ? 'closed' : 'open';
  },
  nameOf: ({ categoryIssue }) => categoryIssue,
  changes,
});

/** Nothing of it comes up by itself then: the thumb may be on its way to the end of the work. */
const isHandedOver = ({ handedTo }: Scene) => handedTo !== undefined;

export async function assignment(editor: Editor) {
  async function take(scene: Scene): Promise<void> {
    const { lprty: id, username: name, syncMode } = scene.session;
    const mine = { assignee: { id, name }, channels: SILENTLY, comment: '', isInternal: false };
    const { writes, alongside } = changes(mine, scene);
    await editor.save(writes, alongside);
    say('Assigned to you');
    if (syncMode === 'ON-DEMAND') await editor.leave();
  }

  const byThemselves = (scene: Scene) =>
    html`<div id="divAssignMeOnly" tabindex="-1">
      <button id="btnAssignToMe" class="main" @click=${tap(() => take(scene))}>Assign To Me</button>
    </div>`;

  const chosen = await byChoice(editor);
  return {
    content(scene: Scene) {
      if (!offersOf(scene).take || !isHandedOver(scene)) return chosen(scene);
      return html`<details id=${IDS.section}>
        <summary><h2>Reassign Task</h2></summary>
        <div class="fields">${byThemselves(scene)}</div>
      </details>`;
    },
    next: (scene: Scene) =>
      offersOf(scene).take && !isHandedOver(scene) ? byThemselves(scene) : nothing,
  };
}
