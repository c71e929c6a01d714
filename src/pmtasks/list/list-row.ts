/** The row of a PM task in a list: what, on which equipment, where, how urgent and by when. */
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import type { Status } from '../../timer/clock.ts';
import { clockBadges } from '../../timer/marked.ts';
import { badgesOf } from '../badges.ts';
import type { PMTaskRow } from '../pm-task.ts';
import { pmTasks } from '../repository.ts';

export function listRow(
  task: PMTaskRow & { readonly clock?: Status },
  index: number,
  { now, unsentBadges }: RowProps,
  open: () => unknown,
) {
  return row({
    id: `pmli_${index}`,
    title: task.taskName,
    lines: [task.equipment, task.buildingName, task.equipmentLocation],
    when: dueAt(task.dueDate),
    badges: [
      ...clockBadges(task.clock),
      ...badgesOf(task, now),
      ...unsentBadges(keysOf(pmTasks.key, task)),
    ],
    isCritical: task.isCritical,
    open,
  });
}

/** Day and time, or the day alone if the server sends no time. */
function dueAt(text: string): string[] {
  const date = parseQorDate(text);
  if (!date) return [];
  return ['Due', formatDate(date), ...(text.trim().includes(' ') ? [formatTime(date)] : [])];
}
