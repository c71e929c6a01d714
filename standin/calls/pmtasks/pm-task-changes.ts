/** Changes to a PM task, and the creation of unscheduled ones. */
import { nextCode } from '../../data/data.ts';
import { makeUnscheduled } from '../../data/pm-tasks.ts';
import type { MeterReading, PMTask } from '../../data/records.ts';
import { askedEquipment } from '../equipment/equipment.ts';
import { questionBehind } from '../inspections/inspection-changes.ts';
import { findPMTask, locationId } from './pm-tasks.ts';
import { refuse, type Asked } from '../route.ts';
import { change, changeReply, findAssignee, TASK_ACTIONS, type Action } from '../task-changes.ts';

const DAY = 24 * 60 * 60 * 1000;

const STATES = new Map([
  ['qorrqstcheckbox', 'done'],
  ['qorrqstchecknappl', 'not applicable'],
] as const);
/**
 * The keys that `STATES.get` accepts. The cast to it below lets through whatever was sent; an
 * unknown or missing value simply finds no state.
 */
type Sent = Parameters<typeof STATES.get>[0];

/**
 * The shared actions come first, so an entry below with the same name would replace one. As a Map
 * it finds nothing for names such as `toString`, which a plain object would inherit.
 */
const ACTIONS = new Map(
  Object.entries<Action<PMTask>>({
    ...TASK_ACTIONS,
    // Fields count from 1, so the first step is read from `steps_1`. A step whose field is missing
    // loses its earlier state, so the phone has to send all the steps on each save.
    submitSaveSteps(task, { parameters }) {
      task.steps = task.steps.map((step, index) => ({
        ...step,
        state: STATES.get(parameters.get(`steps_${index + 1}`) as Sent),
      }));
      return 'Steps saved';
    },
    submitSaveReadings(task, { parameters }) {
      // Unlike steps, a reading that is not sent keeps its old value and location. An empty string
      // does count as sent and replaces them. The location field has the name that `taskRecord`
      // gave out through `locationId`.
      const taken = (reading: MeterReading, index: number) => ({
        ...reading,
        value: parameters.get(reading.id) ?? reading.value,
        location: parameters.get(locationId(index)) ?? reading.location,
      });
      task.readings = task.readings.map(taken);
      return 'Meter readings saved';
    },
  }),
);

/**
 * The two creating actions are split off first, because `change` refuses when no existing task is
 * found.
 */
export function changePMTask(asked: Asked): object {
  const action = asked.parameters.get('fsbmt');
  if (action === 'parseUnscheduledByEquipment') return addUnscheduled(asked);
  if (action === 'submitAddUnscheduled') return addForAnswer(asked);
  return change(findPMTask(asked), ACTIONS, asked);
}

function addUnscheduled(asked: Asked): object {
  const { data, user, parameters, at } = asked;
  const equipment = askedEquipment(asked);
  const assignee = findAssignee(data, parameters.get('assign_to'));
  const name = parameters.get('task_name');
  // Checked before the new id and code are drawn, so a refused request uses up neither.
  if (!equipment || !assignee || !name)
    return refuse('Equipment, a name and an assignee are needed.');
  // The due date counts from when the user acted: `qorpmdays` of 3 gives three times 24 hours
  // after `at`. A missing value, zero or text gives one day.
  const task = makeUnscheduled(equipment, {
    id: ++data.lastId,
    code: nextCode(data),
    name,
    note: parameters.get('qorpmnotes') ?? '',
    contact: user.party,
    assignee,
    startAt: at,
    dueAt: at + (Number(parameters.get('qorpmdays')) || 1) * DAY,
  });
  data.pmTasks.set(task.id, task);
  return changeReply(task);
}

/**
 * Creates a task from an answer about a machine: once for each placeholder, however often a phone sends it.
 */
function addForAnswer(asked: Asked): object {
  const { data, user, parameters, at } = asked;
  const externalMapping = parameters.get('sr_externalMapping') ?? '';
  // Looks for an earlier task before checking the other fields, so a repeated send gets the same
  // record back and neither adds a second task nor links it twice.
  const made = [...data.pmTasks.values()].find((task) => task.externalMapping === externalMapping);
  if (made) return changeReply(made);

  const assignee = findAssignee(data, parameters.get('unschedTask_assignto'));
  const name = parameters.get('unschedTask_name');
  const question = questionBehind(asked);
  // The question must have a machine of its own, since the new task takes its equipment from there
  // and not from a field of the request.
  if (!question?.equipment || !assignee || !name) {
    return refuse('An answer about a machine, a name and an assignee are needed.');
  }
  const task = {
    ...makeUnscheduled(question.equipment, {
      id: ++data.lastId,
      code: nextCode(data),
      name,
      note: parameters.get('unschedTask_notes') ?? '',
      contact: user.party,
      assignee,
      startAt: at,
      dueAt: at + (Number(parameters.get('unschedTask_days')) || 1) * DAY,
    }),
    externalMapping,
  };
  data.pmTasks.set(task.id, task);
  // The question and `data.pmTasks` hold the same object, so later changes to the task show in
  // both.
  question.tasks.push(task);
  return changeReply(task);
}
