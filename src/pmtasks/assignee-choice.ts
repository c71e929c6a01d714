/** The field for the assignee of an unscheduled task, who has to be chosen. */
import type { Assignee, Building } from '../buildings/building.ts';
import { sayBuildingMissing } from '../buildings/not-here.ts';
import { getPMO } from '../core/session/session.ts';
import { canBeChosen } from '../core/text/decode.ts';
import { choice } from '../kit/controls/choice.ts';
import { blocker, sayNone } from '../kit/views/missing-data.ts';

/** The chosen assignee, or else the first of the list. Undefined if the device doesn't have the building. */
export function assigneeIn(building: Building | undefined, chosenId: string): Assignee | undefined {
  const assignees = building?.assignees ?? [];
  return assignees.find(({ id }) => id === chosenId) ?? assignees[0];
}

interface AssigneeChoice {
  readonly id: string;
  /** Undefined if the device doesn't have it. */
  readonly building: Building | undefined;
  readonly chosen: Assignee | undefined;
  readonly choose: (assignee: Assignee) => unknown;
}

export function assigneeChoice({ building, ...field }: AssigneeChoice) {
  if (!building) return blocker(sayBuildingMissing());
  const { assignees } = building;
  if (!assignees.some(canBeChosen))
    return blocker(sayNone(getPMO().referToBuildingAs, 'assignees'));
  return choice({ ...field, label: 'ASSIGNEE', isRequired: true, rows: assignees });
}
