/**
 * The PM tasks on the device: whole records, the user's own list, and what the server has found when
 * they looked for others. Nothing else writes them.
 */
import { getPMO } from '../core/session/session.ts';
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { foundRows } from '../records/cache/found-rows.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { isPlaceholder } from '../records/reference.ts';
import { decodePMTask, decodeRow, isOpen, type PMTask, type PMTaskRow } from './pm-task.ts';
import { FULL_PARAMETERS } from './full-parameters.ts';

const toRow = (task: PMTask): PMTaskRow => ({ ...decodeRow(task), fcode: '' });

/** Whether it is still open, and the same person's. */
const stays = (after: PMTask, before: PMTask) =>
  isOpen(after) && after.assignedToId === before.assignedToId;

/** All of the user's own, whatever they look for among them. */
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
    // Who has been given one finds it among their own.
    stays,
  });

/** What the user has looked up, by kind of list. */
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
  fullParameters: FULL_PARAMETERS,
});

/** The equipment that came with a list, for those of its tasks whose equipment the device lacks. */
export const extrasKey = (listKey: string) => `extras-${listKey}`;

/** What came of one machine, with whatever list; undefined for nothing. */
export async function summaryOf(equipmentId: string): Promise<Fields | undefined> {
  const lists = [myPMTasks, ...Object.values(foundPMTasks)];
  const kept = await getKVs(lists.map(({ key }) => extrasKey(key)));
  return kept
    .flatMap((extras) => list(record(decodeJSON(extras))['equipment'], record))
    .find((equipment) => id(equipment['id']) === equipmentId);
}
