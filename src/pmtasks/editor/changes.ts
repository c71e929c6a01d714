/**
 * All that can be done with a PM task here: what the server is told, how the task changes with it, and
 * what the history says until the server has answered.
 */
import { escapeValue } from '../../core/requests/builders.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { assignmentParameters, type Assignment } from '../../records/reassign/assignment.ts';
import type * as records from '../../records/save.ts';
import type { Building } from '../../buildings/building.ts';
import type { PMTask } from '../pm-task.ts';
import { entered, type Entries } from './work/entries.ts';
import { ticked, type Ticks } from './work/ticks.ts';

type Write = records.Write<PMTask>;

/** A comment on a PM task is always for everybody. */
export const addComment = (comment: string, { status }: PMTask): Write => ({
  parameters: { fsbmt: 'submitComment', comment, qorsrstatus: status },
  pending: `Comment "${comment}" pending`,
});

/** The server knows steps by their place, and those that nobody has ticked by their absence. */
export function saveSteps({ steps }: PMTask, ticks: Ticks): Write {
  const sent = ticked(steps, ticks).flatMap(({ isStepDone, isStepNA }, place) =>
    isStepDone || isStepNA
      ? [[`steps_${place + 1}`, isStepDone ? 'qorrqstcheckbox' : 'qorrqstchecknappl'] as const]
      : [],
  );
  return {
    parameters: { fsbmt: 'submitSaveSteps', ...Object.fromEntries(sent) },
    change: (task) => ({ ...task, steps: ticked(task.steps, ticks) }),
    pending: STRINGS.SAVE_STEPS_PENDING,
  };
}

/** The server has a name for each reading, and one for where it was read. */
export function saveReadings({ meterReadings }: PMTask, entries: Entries): Write {
  const readings = entered(meterReadings, entries);
  const places = readings.filter(({ isLocation }) => isLocation);
  return {
    parameters: {
      fsbmt: 'submitSaveReadings',
      ...Object.fromEntries(readings.map(({ id, value }) => [escapeValue(id), value])),
      ...Object.fromEntries(places.map((one) => [one.locationId, one.locationValue])),
    },
    change: (task) => ({ ...task, meterReadings: entered(task.meterReadings, entries) }),
    pending: STRINGS.SAVE_READINGS_PENDING,
  };
}

export const reassign = (assignment: Assignment): Write => {
  const { assignee } = assignment;
  return {
    parameters: assignmentParameters(assignment),
    change: (task) => ({ ...task, assignedToId: assignee.id, assignedTo: assignee.name }),
    pending: STRINGS.TASK_REASSIGNED + assignee.name + STRINGS.PENDING,
  };
};

/** As its building calls the end of a task. */
export function endOf(building: Building | undefined) {
  return building?.hasPMMobileComplete
    ? ({ fsbmt: 'submitCommentandComplete', status: 'Completed', verb: 'Complete' } as const)
    : ({ fsbmt: 'submitCommentandClose', status: 'Closed', verb: 'Close' } as const);
}

export function endWork(building: Building | undefined, workSummary: string): Write {
  const { fsbmt, status } = endOf(building);
  return {
    parameters: { fsbmt, workSummary, qorsrstatus: status },
    change: (task) => ({ ...task, status, workSummary }),
  };
}
