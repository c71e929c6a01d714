/** Turns the form of an unscheduled PM task into its record and its writes, or says what is wrong with it. */
import type { Assignee } from '../../buildings/building.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import { addMyTasksItem } from '../../records/stored-tasks.ts';
import type { New } from '../../records/new-record.ts';
import { serviceRequest } from '../../records/reference.ts';
import type { Alongside } from '../../records/save.ts';
import type { TaskSeed } from '../../records/module-links.ts';
import { decodePMTask, toTask, type PMTask } from '../pm-task.ts';

export interface Entered {
  readonly name: string;
  readonly assignee: string;
  readonly days: string;
  readonly notes: string;
}

const LONGEST_NAME = 50;
const MOST_DAYS = 99_999;

export function faultIn(
  { name, days }: Entered,
  assignee: Assignee | undefined,
): Fault | undefined {
  const isWhole = /^\s*[-+]?\d+(\.0*)?\s*$/.test(days);
  const checks: readonly (readonly [isWrong: boolean, text: string, field: string])[] = [
    [name.length > LONGEST_NAME, STRINGS.LONG_TASK_NAME, 'txtNameAddUnscheduledTask'],
    [name === '', STRINGS.TASK_NAME_REQUIRED, 'txtNameAddUnscheduledTask'],
    [!assignee || assignee.id === '0', STRINGS.SELECT_ASSIGNEE, 'ddAssignToAddUnscheduledTask'],
    [!isWhole, STRINGS.DYS_COMPLETE_INVALID, 'txtDaysAddUnscheduledTask'],
    [Number(days) > MOST_DAYS, STRINGS.DYS_COMPLETE_LESS_5DIGIT, 'txtDaysAddUnscheduledTask'],
  ];
  const [, text, field] = checks.find(([isWrong]) => isWrong) ?? [];
  return text && field ? { text, field } : undefined;
}

/** The task is added to the user's lists only if they are its assignee. */
export function newTaskOf(
  { opener, answerId, scheduledIssueId }: TaskSeed,
  { name, days, notes, placeholder }: Entered & { readonly placeholder: string },
  assignee: Assignee,
  alongside: Alongside,
): New<PMTask> {
  const { buildingId, buildingName } = opener;
  const record = decodePMTask({
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    taskName: name,
    taskNote: notes,
    status: 'New',
    buildingId,
    buildingName,
    assignedToId: assignee.id,
    assignedTo: assignee.name,
  });
  const isMine = assignee.id === getPMO().lprty;
  return {
    record,
    writes: {
      parameters: {
        fsbmt: 'submitAddUnscheduled',
        unschedTask_name: name,
        unschedTask_assignto: assignee.id,
        unschedTask_days: days,
        unschedTask_notes: notes,
        unschedTask_id: 'undefined',
        si_id: scheduledIssueId,
        srrobjtype: 'Q',
      },
      touches: addition('record'),
      references: [
        serviceRequest(opener.serviceRequestId),
        { name: 'srrobjid', objectType: 'ANSWER', id: answerId },
      ],
    },
    alongside: async (created, at) => [
      ...(await alongside(created, at)),
      ...(isMine ? [addMyTasksItem(toTask(created))] : []),
    ],
  };
}
