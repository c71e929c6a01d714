/** The badges of a PM task, the same in lists and on its own screen. */
import { CRITICAL, overdue, type Badge } from '../kit/views/rows.ts';
import type { PMTaskRow } from './pm-task.ts';

export function badgesOf({ isCritical, dueDate }: PMTaskRow, now: number): Badge[] {
  return [...(isCritical ? [CRITICAL] : []), ...overdue(dueDate, now)];
}
