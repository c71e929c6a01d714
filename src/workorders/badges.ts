/** What sets a work order apart, in the same words in a list and on its own screen. */
import { formatDtShort, isPast } from '../core/text/dates.ts';
import { CRITICAL, type Badge } from '../kit/views/rows.ts';
import { isAbout, type Target, type WorkOrderRow } from './work-order.ts';

export function badgesOf(
  row: WorkOrderRow,
  { mustAcknowledge, now }: { mustAcknowledge: boolean; now: number },
  format = formatDtShort,
): Badge[] {
  const next = row.targetThresholdArray.find(({ hasBeenMet }) => !hasBeenMet);
  const awaits = mustAcknowledge && !row.hasAcknowledged;
  // Until when it must be acknowledged says already that it is not.
  const saysSo = next && isAbout(next, 'acknowledge');
  return [
    ...(row.alert ? [CRITICAL] : []),
    ...(row.isHeld ? [{ label: 'On Hold', icon: 'hold' } as const] : []),
    ...(awaits && !saysSo ? [{ label: 'Not Acknowledged' }] : []),
    ...(next ? [promise(next, now, format)] : []),
  ];
}

function promise(target: Target, now: number, format: (date: string) => string): Badge {
  const label = `${target.requirement} By ${format(target.dueDate)}`;
  return isPast(target.dueDate, now)
    ? { label, icon: 'alarm', tone: 'bad' }
    : { label, icon: 'clock' };
}

/** Also one that was kept late. A held work order has no dates to keep until it goes on. */
export function isOverdue(target: Target, { isHeld }: { isHeld: boolean }, now: number): boolean {
  return !isHeld && (target.overDue || (!target.hasBeenMet && isPast(target.dueDate, now)));
}
