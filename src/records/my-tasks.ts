/**
 * The work that was given to the user, whatever its kind. Who gives them a task or takes it away
 * says so in the transaction of that write:
 *
 *     await save(workOrders, order, closeTask, [removeMyTasksItem(order)]);
 *
 * What the server has answered before it knew of the write doesn't undo that.
 */
import { onQueue } from '../core/queue/news.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { ifRoom } from '../core/store/room.ts';
import { commit, type Step } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { id, list, record, text } from '../core/text/decode.ts';
import { readWhole } from '../sync/engine/meant.ts';
import type { Run } from '../sync/engine/run.ts';
import type { ModuleName } from '../sync/modules.ts';
import { isOpenable, moduleNamed } from './modules.ts';
import { goesBy, isPlaceholder, type Identified } from './reference.ts';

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

const stored = new Stored<Tasks | undefined>(() => `myTasks${getPMO().id}`, decode, undefined);

export const myTasks = {
  get key(): string {
    return stored.key;
  },
  get keys(): readonly string[] {
    return [stored.key];
  },
  /** Those that the client can open; undefined while the list has never been loaded. */
  async read(): Promise<readonly MyTask[] | undefined> {
    const tasks = await stored.read();
    return tasks?.data.filter(({ objectType }) => isOpenable(TASK_MODULES[objectType]));
  },
};

type Named = Omit<Identified, 'fcode'>;

/** The step that gives the user the task of a record, once however often it is given. */
export function addMyTasksItem({ externalMapping, ...task }: MyTask & Named): Step {
  return stored.step((tasks) => ({
    data: [...without(tasks, { ...task, externalMapping }), task],
  }));
}

/** The step that takes it away. */
export function removeMyTasksItem(of: Named): Step {
  return stored.step((tasks) => {
    const left = without(tasks, of);
    return left.length === tasks?.data.length ? tasks : tasks && { data: left };
  });
}

/** Whether or not the list knows the number that the record got since. */
const without = (tasks: Tasks | undefined, of: Named) =>
  tasks?.data.filter((one) => !goesBy(of, one.serviceRequestId)) ?? [];

export async function loadMyTasks(run: Run): Promise<void> {
  run.progress('Loading My Tasks');
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetMyTasksList' }, 'OBMBPM');
  const sent = await readWhole(run, { key: stored.key, request, subject: 'Tasks.' });
  if (!sent) return;
  await run.store((isNewer) => {
    if (isNewer(stored.key)) return [];
    const isOwn = ({ objectType, serviceRequestId: id }: MyTask) => {
      const records = isPlaceholder(id) && moduleNamed(TASK_MODULES[objectType])?.records;
      return records && isNewer(records.key(id), 'own');
    };
    return [
      stored.step((tasks) => {
        const own = tasks?.data.filter(isOwn) ?? [];
        return { data: [...own, ...decode(decodeJSON(sent.text))!.data] };
      }),
    ];
  });
}

// Nor is there a task in a record whose creation the user has given up.
onQueue((news) => {
  if (news.type !== 'deleted' || !news.creates) return;
  const { creates } = news;
  void ifRoom(commit([removeMyTasksItem({ serviceRequestId: creates, externalMapping: creates })]));
});

function decode(json: unknown): Tasks | undefined {
  const { data } = record(json);
  if (!Array.isArray(data)) return undefined;
  const tasks = list(data, (row): MyTask => {
    const fields = record(row);
    return {
      serviceRequestId: id(fields['serviceRequestId']),
      objectType: text(fields['objectType']) as TaskType,
      buildingName: text(fields['buildingName']),
      buildingId: id(fields['buildingId']),
      dateCreated: text(fields['dateCreated']),
      taskDescription: text(fields['taskDescription']),
    };
  });
  return { data: tasks.filter(({ objectType }) => Object.hasOwn(TASK_MODULES, objectType)) };
}
