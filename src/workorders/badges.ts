/** The badges of a work order, the same in lists and on its own screen. */
import { isPast, sayMoment } from '../core/text/deadlines.ts';
import { CRITICAL, deadline, type Badge } from '../kit/views/rows.ts';
import { isAbout, isScheduled, type Target, type RowWithStatus } from './work-order.ts';

interface View {
  readonly mustAcknowledge: boolean;
  readonly now: number;
  /** Whether a deadline also says its date, where there is room for that. */
  readonly isDated?: boolean;
}

export function badgesOf(
  row: RowWithStatus,
  { mustAcknowledge, now, isDated = false }: View,
): Badge[] {
  const critical = row.alert ? [CRITICAL] : [];
  if (isScheduled(row)) return [...critical, { label: 'Scheduled', icon: 'plan' }];
  const next = row.targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  const awaits = mustAcknowledge && !row.hasAcknowledged;
  // The deadline for acknowledging it says already that it isn't acknowledged.
  const saysSo = next && isAbout(next, 'acknowledge');
  return [
    ...critical,
    ...(row.isHeld ? [{ label: 'On Hold', icon: 'hold' } as const] : []),
    ...(awaits && !saysSo ? [{ label: 'Not Acknowledged' }] : []),
    ...(next ? [deadlineBadge(next, now, isDated)] : []),
  ];
}

function deadlineBadge({ requirement, dueDate }: Target, now: number, isDated: boolean): Badge {
  const badge = deadline(requirement, dueDate, now);
  return isDated ? { ...badge, label: `${badge.label}, ${sayMoment(dueDate, now)}` } : badge;
}

/** Whether the deadline was missed, even if it was met later. On hold, a work order has no deadlines. */
export function isOverdue(target: Target, { isHeld }: { isHeld: boolean }, now: number): boolean {
  return !isHeld && (target.overDue || (!target.hasBeenMet && isPast(target.dueDate, now)));
}
