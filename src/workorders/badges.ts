/** What sets a work order apart, in the same words in a list and on its own screen. */
import { isPast, sayMoment } from '../core/text/deadlines.ts';
import { CRITICAL, deadline, type Badge } from '../kit/views/rows.ts';
import { isAbout, isScheduled, type Target, type RowWithStatus } from './work-order.ts';

interface Seen {
  readonly mustAcknowledge: boolean;
  readonly now: number;
  /** Where there is room for it, the moment stands beside how long there is to it. */
  readonly isDated?: boolean;
}

export function badgesOf(
  row: RowWithStatus,
  { mustAcknowledge, now, isDated = false }: Seen,
): Badge[] {
  const critical = row.alert ? [CRITICAL] : [];
  if (isScheduled(row)) return [...critical, { label: 'Scheduled', icon: 'plan' }];
  const next = row.targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  const awaits = mustAcknowledge && !row.hasAcknowledged;
  // Until when it must be acknowledged says already that it is not.
  const saysSo = next && isAbout(next, 'acknowledge');
  return [
    ...critical,
    ...(row.isHeld ? [{ label: 'On Hold', icon: 'hold' } as const] : []),
    ...(awaits && !saysSo ? [{ label: 'Not Acknowledged' }] : []),
    ...(next ? [promise(next, now, isDated)] : []),
  ];
}

function promise({ requirement, dueDate }: Target, now: number, isDated: boolean): Badge {
  const badge = deadline(requirement, dueDate, now);
  return isDated ? { ...badge, label: `${badge.label}, ${sayMoment(dueDate, now)}` } : badge;
}

/** Also one that was kept late. A held work order has no dates to keep until it goes on. */
export function isOverdue(target: Target, { isHeld }: { isHeld: boolean }, now: number): boolean {
  return !isHeld && (target.overDue || (!target.hasBeenMet && isPast(target.dueDate, now)));
}
