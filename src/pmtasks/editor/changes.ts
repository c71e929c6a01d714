/**
 * All changes of a PM task: the parameters for the server, the parts of the record that they touch, how the
 * task changes, and the pending entry in its history.
 */
import { ASSIGNMENT, addition, CLOSE } from '../../core/queue/touched-parts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { asBuildingBills } from '../../records/charges/billing-fields.ts';
import { addHoursAsLabor, type PlainLabor } from '../../records/labor/labor.ts';
import { assignmentParameters, type Assignment } from '../../records/reassign/assignment.ts';
import type * as records from '../../records/save.ts';
import type { WorkSummary } from '../../records/summary/work-summary.ts';
import type { Building } from '../../buildings/building.ts';
import type { PMTask } from '../pm-task.ts';
import { withEntries, type Entries } from './work/entries.ts';
import { withTicks, type Ticks } from './work/ticks.ts';

type Write = records.Write<PMTask>;

/** Comments on PM tasks are never internal. */
export const addComment = (comment: string): Write => ({
  parameters: { fsbmt: 'submitComment', comment },
  touches: addition('comment'),
  pending: `Comment "${comment}" pending`,
});

export function saveSteps(shown: PMTask, ticks: Ticks): Write {
  const change = (task: PMTask) => ({ ...task, steps: withTicks(task.steps, ticks) });
  return {
    parameters: { fsbmt: 'submitSaveSteps' },
    touches: 'steps',
    formValues: change(shown).steps.map(({ text, isStepDone, isStepNA }) => [
      text,
      isStepDone ? 'Done' : isStepNA ? 'N/A' : '',
    ]),
    change,
    pending: STRINGS.SAVE_STEPS_PENDING,
  };
}

export function saveReadings(shown: PMTask, entries: Entries): Write {
  const change = (task: PMTask) => ({
    ...task,
    meterReadings: withEntries(task.meterReadings, entries),
  });
  return {
    parameters: { fsbmt: 'submitSaveReadings' },
    touches: 'readings',
    formValues: change(shown).meterReadings.flatMap(({ text, value, units, locationValue }) => [
      [text, value && `${value} ${units}`.trim()],
      [`${text}, location`, locationValue],
    ]),
    change,
    pending: STRINGS.SAVE_READINGS_PENDING,
  };
}

export const reassign = (assignment: Assignment): Write => {
  const { assignee } = assignment;
  return {
    parameters: assignmentParameters(assignment),
    touches: ASSIGNMENT,
    change: (task) => ({ ...task, assignedToId: assignee.id, assignedTo: assignee.name }),
    pending: STRINGS.TASK_REASSIGNED + assignee.name + STRINGS.PENDING,
  };
};

export const addLabor = (labor: PlainLabor, building: Building | undefined): Write =>
  asBuildingBills(addHoursAsLabor(labor, building), building);

/** How the building closes a task, and what it calls that. */
export function closingOf(building: Building | undefined) {
  return building?.hasPMMobileComplete
    ? ({ fsbmt: 'submitCommentandComplete', status: 'Completed', verb: 'Complete' } as const)
    : ({ fsbmt: 'submitCommentandClose', status: 'Closed', verb: 'Close' } as const);
}

/** If others have closed the task meanwhile, the summary becomes a comment. */
export function closeWork(
  building: Building | undefined,
  { text: workSummary, formValues }: Pick<WorkSummary, 'text' | 'formValues'>,
): Write {
  const { fsbmt, status } = closingOf(building);
  return {
    parameters: { fsbmt, workSummary, qorsrstatus: status },
    touches: CLOSE,
    formValues,
    dependsOn: ['photo', 'steps', 'readings', 'labor', 'material'],
    onConflict: workSummary.trim() ? addComment(workSummary).parameters : 'drop',
    change: (task) => ({ ...task, status, workSummary }),
  };
}
