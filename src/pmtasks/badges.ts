/** What sets a PM task apart, in the same words in a list and on its own screen. */
import { parseQorDate } from '../core/text/dates.ts';
import type { Badge } from '../kit/views/rows.ts';
import type { PMTaskRow } from './pm-task.ts';

export function badgesOf({ isCritical, dueDate }: PMTaskRow, now: number): Badge[] {
  return [
    ...(isCritical ? [{ label: 'Critical', icon: 'flag', tone: 'bad' } as const] : []),
    ...(isOverdue(dueDate, now) ? [{ label: 'Overdue', icon: 'alarm', tone: 'bad' } as const] : []),
  ];
}

/** One that is due on a day, at no time of it, has the whole day. */
function isOverdue(dueDate: string, now: number): boolean {
  const due = parseQorDate(dueDate);
  if (due && !dueDate.trim().includes(' ')) due.setHours(24);
  return due !== undefined && due.getTime() < now;
}
