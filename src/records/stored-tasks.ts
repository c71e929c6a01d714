/**
 * The stored list of the user's tasks. A change that gives them a task or takes one away updates the list in
 * the same transaction:
 *
 *     await save(workOrders, order, closeTask, [removeMyTasksItem(order)]);
 */
import { getPMO } from '../core/session/session.ts';
import type { StoreOp } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { id, list, record, text } from '../core/text/decode.ts';
import type { ModuleName } from '../sync/modules.ts';
import { hasId, type Identified } from './reference.ts';

/** The server's names for the kinds of tasks. */
type TaskType = 'Work Order' | 'PM' | 'Inspection';

export const TASK_MODULES: Readonly<Record<TaskType, ModuleName>> = {
  'Work Order': 'workorders',
  PM: 'pms',
  Inspection: 'inspections',
};

export interface MyTask {
  /** A placeholder until the server has the record. */
  readonly serviceRequestId: string;
  readonly objectType: TaskType;
  readonly buildingName: string;
  readonly buildingId: string;
  readonly dateCreated: string;
  readonly taskDescription: string;
}

interface Tasks {
  readonly data: readonly MyTask[];
}

export const storedTasks = new Stored<Tasks | undefined>(
  () => `myTasks${getPMO().id}`,
  decodeTasks,
  undefined,
);

type Named = Omit<Identified, 'fcode'>;

/** A record as My Tasks lists it. Each kind of record has a `toTask` for it. */
export type RecordAsTask = MyTask & Named;

/** The operation that adds a record to the user's tasks, or replaces its task. */
export function addMyTasksItem(task: RecordAsTask): StoreOp {
  return storedTasks.updateOp((tasks) => ({ data: [...without(tasks, task), decodeTask(task)] }));
}

/** The operation that removes a record from the user's tasks. */
export function removeMyTasksItem(of: Named): StoreOp {
  return storedTasks.updateOp((tasks) => {
    const others = without(tasks, of);
    return others.length === tasks?.data.length ? tasks : tasks && { data: others };
  });
}

/** The list may have the record under its number or still under its placeholder. */
const without = (tasks: Tasks | undefined, of: Named) =>
  tasks?.data.filter((one) => !hasId(of, one.serviceRequestId)) ?? [];

export function decodeTasks(json: unknown): Tasks | undefined {
  const { data } = record(json);
  if (!Array.isArray(data)) return undefined;
  const tasks = list(data, decodeTask);
  return { data: tasks.filter(({ objectType }) => Object.hasOwn(TASK_MODULES, objectType)) };
}

function decodeTask(row: unknown): MyTask {
  const fields = record(row);
  return {
    serviceRequestId: id(fields['serviceRequestId']),
    objectType: text(fields['objectType']) as TaskType,
    buildingName: text(fields['buildingName']),
    buildingId: id(fields['buildingId']),
    dateCreated: text(fields['dateCreated']),
    taskDescription: text(fields['taskDescription']),
  };
}
