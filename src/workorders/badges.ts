/** What sets a work order apart, in the same words in a list and on its own screen. */
import { formatDtShort, parseQorDate } from '../core/text/dates.ts';
import type { Badge } from '../kit/views/rows.ts';
import type { Target, WorkOrderRow } from './work-order.ts';

export function badgesOf(
  row: WorkOrderRow,
  { mustAcknowledge, now }: { mustAcknowledge: boolean; now: number },
): Badge[] {
  const next = row.targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  return [
    ...(mustAcknowledge && !row.hasAcknowledged ? [{ label: 'New' }] : []),
    ...(row.alert ? [{ label: 'Critical', icon: 'flag', tone: 'bad' } as const] : []),
    ...(row.isHeld ? [{ label: 'On Hold', icon: 'hold' } as const] : []),
    ...(next ? [promise(next, now)] : []),
  ];
}

function promise(target: Target, now: number): Badge {
  const label = `${target.requirement} By ${formatDtShort(target.dueDate)}`;
  return isPast(target, now) ? { label, icon: 'alarm', tone: 'bad' } : { label, icon: 'clock' };
}

export function isPast({ dueDate }: Target, now: number): boolean {
  const due = parseQorDate(dueDate);
  return due !== undefined && due.getTime() < now;
}
