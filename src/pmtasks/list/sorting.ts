/** The orders in which a user can read their own tasks. */
import type { PMTaskRow } from '../pm-task.ts';

export const SORTS = { dueDate: 'Sort by Due Date', startDate: 'Sort by Start Date' } as const;

export interface Sort {
  readonly sortingPmType: keyof typeof SORTS;
  readonly isDesc: boolean;
}

/** The server's dates sort as the texts they are. Tasks without one come last either way. */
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
