/** The sort orders for the user's own tasks. */
import type { PMTaskRow } from '../pm-task.ts';

export const SORTS = { dueDate: 'Sort by Due Date', startDate: 'Sort by Start Date' } as const;

export interface Sort {
  readonly sortingPmType: keyof typeof SORTS;
  readonly isDesc: boolean;
}

/** The server's dates can be compared as text. Tasks without a date come last in both directions. */
export function sortTasks<Row extends PMTaskRow>(
  rows: readonly Row[],
  { sortingPmType: field, isDesc }: Sort,
): Row[] {
  return rows.toSorted((a, b) => {
    const [one, other] = [a[field], b[field]];
    if (!one || !other) return Number(!one) - Number(!other);
    return (Number(one > other) - Number(one < other)) * (isDesc ? -1 : 1);
  });
}
