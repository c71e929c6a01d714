/** What a PM task needs before it can be closed, in the order in which the user is told. */
import type { Building } from '../../../buildings/building.ts';
import type { Session } from '../../../core/session/session.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { hasLabor } from '../../../records/labor/labor.ts';
import { summaryFault } from '../../../records/summary/summary-rules.ts';
import type { PMTask } from '../../pm-task.ts';

export interface Case {
  readonly task: PMTask;
  readonly building: Building | undefined;
  readonly session: Pick<Session, 'onCloseRequireTimePM'>;
}

/** Pending labor counts. */
export const lacksLabor = ({ task, session }: Omit<Case, 'building'>) =>
  session.onCloseRequireTimePM && !hasLabor(task.history);

export function faultsIn({ task, building, session }: Case, text: string): string[] {
  const needsSteps =
    task.onCloseRequireStepsPM &&
    task.steps.some(({ isStepDone, isStepNA }) => !isStepDone && !isStepNA);
  const stepsFault = task.stepsEditable
    ? STRINGS.COMPLETE_STEPS_BEFORE_CLOSE_PM
    : STRINGS.OTHERS_COMPLETE_STEPS;
  return [
    summaryFault(building, text),
    lacksLabor({ task, session }) ? STRINGS.ADD_LABOR_BEFORE_CLOSE_PM : undefined,
    needsSteps ? stepsFault : undefined,
  ].filter((fault) => fault !== undefined);
}
