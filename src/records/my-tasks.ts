/**
 * The user's tasks of all kinds. A reply that the server sent before it knew of a task's closing doesn't
 * bring that task back.
 */
import { onQueue, unsentRecords } from '../core/queue/queue.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { readRawList } from '../sync/engine/empty-lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { isOpenable, moduleNamed } from './modules.ts';
import { isPlaceholder } from './reference.ts';
import {
  decodeTasks,
  removeMyTasksItem,
  storedTasks,
  TASK_MODULES,
  type MyTask,
} from './stored-tasks.ts';

export const myTasks = {
  get key(): string {
    return storedTasks.key;
  },
  get keys(): readonly string[] {
    return [storedTasks.key];
  },
  /** Those that the user can open; undefined if the list was never loaded. */
  async read(): Promise<readonly MyTask[] | undefined> {
    const tasks = await storedTasks.read();
    return tasks?.data.filter(({ objectType }) => isOpenable(TASK_MODULES[objectType]));
  },
};

export async function loadMyTasks(run: Run): Promise<void> {
  run.progress('Loading My Tasks');
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetMyTasksList' }, 'OBMBPM');
  const idName = 'serviceRequestId';
  const sent = await readRawList(run, { key: storedTasks.key, request, subject: 'Tasks.', idName });
  if (!sent) return;
  const { data } = decodeTasks(decodeJSON(sent.text))!;
  const hasUnsentNew = [...(await unsentRecords())].some((key) => key.includes('VANTRO'));
  await run.store((isNewer) => {
    const isChangedHere = ({ objectType, serviceRequestId: id }: MyTask, also?: 'own') => {
      const records = moduleNamed(TASK_MODULES[objectType])?.records;
      return records !== undefined && isNewer(records.key(id), also);
    };
    const isNew = (task: MyTask) => isPlaceholder(task.serviceRequestId) && isChangedHere(task);
    return [
      storedTasks.updateOp((tasks) => {
        // The server lists a new record by its number, which isn't known here yet.
        if (tasks && (hasUnsentNew || tasks.data.some(isNew))) return tasks;
        const kept = tasks?.data.filter((task) => isChangedHere(task, 'own')) ?? [];
        return { data: [...kept, ...data.filter((task) => !isChangedHere(task))] };
      }),
    ];
  });
}

// If the user deletes the unsent creation of a record, its task goes, too.
onQueue((event) => {
  if (event.type !== 'deleted' || !event.creates) return;
  const { creates } = event;
  void tryStore(
    commit([removeMyTasksItem({ serviceRequestId: creates, externalMapping: creates })]),
  );
});
