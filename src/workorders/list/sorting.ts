/** The orders that a list can be read in. The first puts on top what has to be seen to first. */
import { parseQorDate } from '../../core/text/dates.ts';
import type { WorkOrderRow } from '../work-order.ts';

export const SORTS = [
  'Sort by urgency',
  'Sort by Created Date (oldest)',
  'Sort by Created Date (newest)',
  'Sort by Critical then newest',
  'Sort by On Hold then newest',
] as const;

/** What decides over a row's place, read once for each. */
interface Place {
  readonly row: WorkOrderRow;
  readonly created: number;
  readonly awaiting: boolean;
  /** When its first broken promise was due. */
  readonly missed: number | undefined;
}

type Order = (a: Place, b: Place) => number;

const yesFirst = (a: boolean, b: boolean) => Number(b) - Number(a);
const oldest: Order = (a, b) => a.created - b.created;
const newest: Order = (a, b) => b.created - a.created;

const urgency: Order = (a, b) =>
  yesFirst(a.awaiting, b.awaiting) ||
  yesFirst(a.row.alert, b.row.alert) ||
  yesFirst(a.missed !== undefined, b.missed !== undefined) ||
  (a.missed ?? 0) - (b.missed ?? 0) ||
  (a.awaiting || a.row.alert ? oldest(a, b) : newest(a, b));

const ORDERS: readonly Order[] = [
  urgency,
  oldest,
  newest,
  (a, b) => yesFirst(a.row.alert, b.row.alert) || newest(a, b),
  (a, b) => yesFirst(a.row.isHeld, b.row.isHeld) || newest(a, b),
];

/** `sort` is a place in `SORTS`. */
export function sortRows(
  rows: readonly WorkOrderRow[],
  sort: number,
  { mustAcknowledge, now }: { mustAcknowledge: boolean; now: number },
): WorkOrderRow[] {
  const places = rows.map((row) => ({
    row,
    created: timeOf(row.dateCreated),
    awaiting: mustAcknowledge && !row.hasAcknowledged,
    missed: row.targetThresholdArray
      .filter(({ hasBeenMet }) => !hasBeenMet)
      .map(({ dueDate }) => timeOf(dueDate))
      .find((due) => due > 0 && due < now),
  }));
  return places.sort(ORDERS[sort] ?? urgency).map(({ row }) => row);
}

function timeOf(text: string): number {
  return parseQorDate(text)?.getTime() ?? 0;
}
