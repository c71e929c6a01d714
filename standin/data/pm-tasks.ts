/** Makes the tasks of preventive maintenance that an organization has open on an ordinary day. */
import { careFor } from './equipment/equipment.ts';
import type { Equipment, Party, PMTask } from './records.ts';

const DAY = 24 * 60 * 60 * 1000;

/** When it is due, in days from now: some are late already. */
const DUE = [2, -1, 5, 0, 9, -4, 14];
/** In days: how long before it is due a task may begin. All may begin at once. */
const TIME_FOR_IT = 14;

interface Given {
  readonly to: Party;
  readonly count: number;
  readonly about: readonly Equipment[];
}

/** Makes the tasks of each person, spread over the equipment in their buildings. */
export function makePMTasks(
  firstId: number,
  given: readonly Given[],
  by: Party,
  now: number,
): PMTask[] {
  const plans = given.flatMap(({ to, count, about }, place) =>
    Array.from({ length: count }, (_, index) => {
      const due = DUE[index % DUE.length]!;
      return {
        assignee: to,
        equipment: about[(place * 3 + index * 5) % about.length]!,
        startAt: morning(now + (due - TIME_FOR_IT) * DAY),
        dueAt: morning(now + due * DAY),
      };
    }),
  );
  return plans.map((plan, index) => makePMTask({ ...plan, id: firstId + index, by, code: now }));
}

interface Plan {
  readonly id: number;
  readonly code: number;
  readonly equipment: Equipment;
  readonly assignee: Party;
  /** Who has planned it. */
  readonly by: Party;
  readonly startAt: number;
  readonly dueAt: number;
}

export function makePMTask({ id, code, equipment, assignee, by, startAt, dueAt }: Plan): PMTask {
  const { name, note, steps, readings = [], partsAndTools = [] } = careFor(equipment);
  return {
    id,
    code,
    building: equipment.building,
    name,
    equipment,
    details: [equipment.name, `${equipment.details['make']} ${equipment.details['model']}`].join(
      ', ',
    ),
    note,
    tenant: undefined,
    contact: by,
    assignee,
    status: 'Open',
    startAt,
    dueAt,
    steps: steps.map((text) => ({ text, state: undefined })),
    readings: readings.map((reading) => ({ ...reading, value: '', location: '' })),
    partsAndTools,
    workSummary: '',
    hours: 0,
    history: [{ details: `Task assigned to ${assignee.name}`, at: startAt, by: by.name }],
    documents: [],
  };
}

/** A task that somebody adds for a machine, beside the planned ones. */
export function makeUnscheduled(
  equipment: Equipment,
  task: Pick<
    PMTask,
    'id' | 'code' | 'name' | 'note' | 'contact' | 'assignee' | 'dueAt' | 'startAt'
  >,
): PMTask {
  return {
    ...task,
    building: equipment.building,
    equipment,
    details: equipment.name,
    tenant: undefined,
    status: 'Open',
    steps: [],
    readings: [],
    partsAndTools: [],
    workSummary: '',
    hours: 0,
    history: [{ details: 'Unscheduled task added', at: task.startAt, by: task.contact.name }],
    documents: [],
  };
}

const morning = (at: number) => new Date(at).setHours(9, 0, 0, 0);
