/** Changes of a PM task on the one road that all records take. */
import { serviceRequest } from '../records/reference.ts';
import type { EditableKind } from '../records/save.ts';
import type { PMTask } from './pm-task.ts';
import { pmTasks } from './repository.ts';

export const PM_TASKS: EditableKind<PMTask> = {
  subTT: 'UpdatePM',
  bucket: () => 'pms',
  reference: ({ serviceRequestId }) => serviceRequest(serviceRequestId),
  key: pmTasks.key,
  change: (task, change) => pmTasks.change(task.serviceRequestId, change, task),
};
