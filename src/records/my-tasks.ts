/**
 * The user's tasks of all kinds. A reply that the server sent before it knew of a task's closing doesn't
 * bring that task back.
 */
import { onQueue } from '../core/queue/events.ts';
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
  const sent = await readRawList(run, { key: storedTasks.key, request, subject: 'Tasks.' });
  if (!sent) return;
  await run.store((isNewer) => {
    if (isNewer(storedTasks.key)) return [];
    const isOwn = ({ objectType, serviceRequestId: id }: MyTask) => {
      const records = isPlaceholder(id) && moduleNamed(TASK_MODULES[objectType])?.records;
      return records && isNewer(records.key(id), 'own');
    };
    return [
      storedTasks.updateOp((tasks) => {
        const own = tasks?.data.filter(isOwn) ?? [];
        return { data: [...own, ...decodeTasks(decodeJSON(sent.text))!.data] };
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
