/**
 * The PM tasks on the device: whole records, the user's own list, and what the server has answered
 * when they looked for others. Nothing else writes them.
 */
import { getPMO } from '../core/session/session.ts';
import { getKVs, type Steps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { answeredList } from '../records/cache/answered-list.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { decodePMTask, decodeRow, isOpen, type PMTask, type PMTaskRow } from './pm-task.ts';

const listOf = (name: string) => answeredList(() => `${name}${getPMO().id}`, decodeRow);

/** All of the user's own, whatever they look for among them. */
export const myPMTasks = storedList({
  key: () => `pmMyTasks${getPMO().id}`,
  decodeRow,
  toRow: (task: PMTask): PMTaskRow => ({ ...decodeRow(task), fcode: '' }),
  holds: (task) => isOpen(task) && task.assignedToId === getPMO().lprty,
});

/** By kind of list. */
export const answers = {
  mine: listOf('pmMyTasksFiltered'),
  critical: listOf('pmCritical'),
  overdue: listOf('pmByOverdue'),
  building: listOf('pmByBuilding'),
  assignee: listOf('pmByAssignee'),
  equipment: listOf('pmTasksByEquipment'),
} as const;

export const pmTasks = createRecordCache({
  key: (id) => `pm_${getPMO().id}_${id}`,
  decode: decodePMTask,
  documentsOf: ({ documents }: PMTask) => documents,
  lists: [myPMTasks],
  answers: Object.values(answers),
  subTT: 'UpdatePM',
  bucket: () => 'pms',
});

/**
 * The steps that take a task off wherever somebody has looked for it: it has ended, or has been handed
 * on. Who has it now still finds it among their own.
 */
export function leaveAnswers(task: PMTask, isMine = false): Steps {
  const { mine, ...others } = answers;
  return [...Object.values(others), ...(isMine ? [] : [mine])].map((one) => one.without(task));
}

/** The equipment that came with a list, for those of its tasks whose equipment the device lacks. */
export const extrasKey = (listKey: string) => `extras-${listKey}`;

/** What came of one machine, with whatever list; undefined for nothing. */
export async function summaryOf(equipmentId: string): Promise<Fields | undefined> {
  const lists = [myPMTasks, ...Object.values(answers)];
  const kept = await getKVs(lists.map(({ key }) => extrasKey(key)));
  return kept
    .flatMap((extras) => list(record(decodeJSON(extras))['equipment'], record))
    .find((equipment) => id(equipment['id']) === equipmentId);
}
