/** What sets a PM task apart, in the same words in a list and on its own screen. */
import { isPast } from '../core/text/dates.ts';
import { CRITICAL, OVERDUE, type Badge } from '../kit/views/rows.ts';
import type { PMTaskRow } from './pm-task.ts';

export function badgesOf({ isCritical, dueDate }: PMTaskRow, now: number): Badge[] {
  return [...(isCritical ? [CRITICAL] : []), ...(isPast(dueDate, now) ? [OVERDUE] : [])];
}
