/** The section that reassigns a PM task. My Tasks and the other lists change at once. */
import { addMyTasksItem, removeMyTasksItem } from '../../../records/stored-tasks.ts';
import { reassignSection } from '../../../records/reassign/reassign-section.ts';
import { toTask } from '../../pm-task.ts';
import { reassign } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const assignment: MakeSection = reassignSection(
  {
    section: 'liPMAssign',
    assignee: 'ddAssignToPM',
    text: 'txtAssignCommentPM',
    isInternal: 'chkInternalOnlyCommentPM',
    isInternalHolder: 'keepInternalWrapCommentPM',
    channels: { email: 'chkNotifyEmailPM', text: 'chkNotifySMSPM', fax: 'chkNotifyFaxPM' },
    assign: 'btnAssignPM',
  },
  {
    offer: (props) => (offersOf(props).assign ? 'closed' : undefined),
    nameOf: ({ taskName }) => taskName,
    changes(assignment, { record: task, session }) {
      const isMine = assignment.assignee.id === session.lprty;
      const item = isMine ? addMyTasksItem(toTask(task)) : removeMyTasksItem(task);
      return { writes: reassign(assignment), alongside: [item] };
    },
  },
);
