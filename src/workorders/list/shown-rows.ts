/** What a page of work orders shows, wherever the rows come from. */
import type { Watched } from '../../records/watch.ts';
import type { WorkOrderRow } from '../work-order.ts';

export interface ShownRows {
  readonly rows: Watched<readonly WorkOrderRow[] | undefined>;
  readonly renew: () => Promise<unknown>;
  /** Fields above the list. A choice draws it again, and reads it anew where the server picks. */
  readonly filters: (again: () => unknown) => unknown;
  readonly arrange: (rows: readonly WorkOrderRow[]) => readonly WorkOrderRow[];
  readonly open: (order: WorkOrderRow) => unknown;
}
