/** The stored PM tasks: records, the user's own list and the results of lookups. Nothing else writes them. */
import { getPMO } from '../core/session/session.ts';
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { foundRows } from '../records/cache/found-rows.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { isPlaceholder } from '../records/reference.ts';
import { decodePMTask, decodeRow, isOpen, type PMTask, type PMTaskRow } from './pm-task.ts';
import { REBASING } from './rebasing.ts';

const toRow = (task: PMTask): PMTaskRow => ({ ...decodeRow(task), fcode: '' });

/** Whether it is still open and has the same assignee. */
const stays = (after: PMTask, before: PMTask) =>
  isOpen(after) && after.assignedToId === before.assignedToId;

/** All of the user's own tasks. Filtered, they are a lookup. */
export const myPMTasks = storedList({
  key: () => `pmMyTasks${getPMO().id}`,
  decodeRow,
  toRow,
  holds: (task) => isOpen(task) && task.assignedToId === getPMO().lprty,
  stays,
});

const found = (name: string) =>
  foundRows({
    key: () => `${name}${getPMO().id}`,
    decodeRow,
    toRow,
    // Users find a task that was assigned to them in their own list.
    stays,
  });

/** The results of the user's lookups, by kind of list. */
export const foundPMTasks = {
  mine: found('pmMyTasksFiltered'),
  critical: found('pmCritical'),
  overdue: found('pmByOverdue'),
  building: found('pmByBuilding'),
  assignee: found('pmByAssignee'),
  equipment: found('pmTasksByEquipment'),
} as const;

export const pmTasks = createRecordCache({
  key: (id) => `pm_${getPMO().id}_${id}`,
  decode: decodePMTask,
  documentsOf: ({ documents }: PMTask) => documents,
  isOpen,
  lists: [myPMTasks],
  found: Object.values(foundPMTasks),
  subTT: 'UpdatePM',
  bucket: () => 'pms',
  displayName: ({ serviceRequestId, taskName }) =>
    isPlaceholder(serviceRequestId) ? taskName : '',
  ...REBASING,
});

/** The key of the equipment data that came with a list, for tasks whose equipment isn't stored. */
export const extrasKey = (listKey: string) => `extras-${listKey}`;

/** What is known of a machine from any of these lists; undefined if nothing is. */
export async function summaryOf(equipmentId: string): Promise<Fields | undefined> {
  const lists = [myPMTasks, ...Object.values(foundPMTasks)];
  const kept = await getKVs(lists.map(({ key }) => extrasKey(key)));
  return kept
    .flatMap((extras) => list(record(decodeJSON(extras))['equipment'], record))
    .find((equipment) => id(equipment['id']) === equipmentId);
}
