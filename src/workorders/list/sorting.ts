/** The sort orders of a list. The first one has the most urgent work orders on top. */
import { dateToQor } from '../../core/text/dates.ts';
import { isScheduled, type RowWithStatus, type WorkOrderRow } from '../work-order.ts';

export const SORTS = [
  'Sort by urgency',
  'Sort by Created Date (oldest)',
  'Sort by Created Date (newest)',
  'Sort by Critical then newest',
  'Sort by On Hold then newest',
] as const;
export type Sort = (typeof SORTS)[number];

/** A row with what it is sorted by, computed once. The server's dates can be compared as text. */
interface Ranked {
  readonly row: WorkOrderRow;
  readonly awaiting: boolean;
  /** When its first missed target was due; '' if none was missed. */
  readonly missed: string;
}

type Order = (a: Ranked, b: Ranked) => number;

const yesFirst = (a: boolean, b: boolean) => Number(b) - Number(a);
const earlier = (a: string, b: string) => Number(a > b) - Number(a < b);
const oldest: Order = (a, b) => earlier(a.row.dateCreated, b.row.dateCreated);
const newest: Order = (a, b) => oldest(b, a);

const urgency: Order = (a, b) =>
  yesFirst(a.awaiting, b.awaiting) ||
  yesFirst(a.row.alert, b.row.alert) ||
  yesFirst(a.missed !== '', b.missed !== '') ||
  earlier(a.missed, b.missed) ||
  (a.awaiting || a.row.alert ? oldest(a, b) : newest(a, b));

const ORDERS: Readonly<Record<Sort, Order>> = {
  'Sort by urgency': urgency,
  'Sort by Created Date (oldest)': oldest,
  'Sort by Created Date (newest)': newest,
  'Sort by Critical then newest': (a, b) => yesFirst(a.row.alert, b.row.alert) || newest(a, b),
  'Sort by On Hold then newest': (a, b) => yesFirst(a.row.isHeld, b.row.isHeld) || newest(a, b),
};

export function sortRows(
  rows: readonly RowWithStatus[],
  sort: Sort,
  { mustAcknowledge, now }: { mustAcknowledge: boolean; now: number },
): WorkOrderRow[] {
  const today = dateToQor(new Date(now));
  const ranked = rows.map((row) => ({
    row,
    awaiting: mustAcknowledge && !row.hasAcknowledged && !isScheduled(row),
    missed:
      row.targetThresholdArray.find(
        ({ hasBeenMet, dueDate }) => !hasBeenMet && dueDate !== '' && dueDate < today,
      )?.dueDate ?? '',
  }));
  return ranked.sort(ORDERS[sort]).map(({ row }) => row);
}
