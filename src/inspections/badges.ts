/** The badges of an inspection, the same in lists and on its own screen. */
import { overdue, type Badge } from '../kit/views/rows.ts';
import type { InspectionRow } from './inspection.ts';

export function badgesOf({ mobileFailureAlert, dueDate }: InspectionRow, now: number): Badge[] {
  return [
    ...(mobileFailureAlert ? [{ label: 'Alert', icon: 'warning', tone: 'bad' } as const] : []),
    ...overdue(dueDate, now),
  ];
}
