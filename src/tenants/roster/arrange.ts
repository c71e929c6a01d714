/** Filters and sorts the tenants of a building. */
import { decimal } from '../../core/text/decode.ts';
import type { Tenant } from '../tenant.ts';

const descending = (number: (tenant: Tenant) => number) => (one: Tenant, other: Tenant) =>
  number(other) - number(one);

const criticalOf = ({ criticalCois, criticalLeases, criticalWorkOrders }: Tenant): number =>
  criticalCois + criticalLeases + criticalWorkOrders;

export const SORTS = {
  'Sort by Tenant': (one, other) => (one.name < other.name ? -1 : Number(one.name > other.name)),
  'Sort by Satisfaction Level': descending(({ satRating }) => decimal(satRating)),
  'Sort by Critical': descending(criticalOf),
  'Sort by Work Orders': descending(({ workOrders }) => workOrders),
} as const satisfies Record<string, (one: Tenant, other: Tenant) => number>;

export type Sort = keyof typeof SORTS;

export interface RosterView {
  readonly sorting: Sort;
  /** The beginning of the names to show. */
  readonly lookup: string;
}

export function arrange<T extends Tenant>(
  tenants: readonly T[],
  { sorting, lookup }: RosterView,
): readonly T[] {
  const beginning = lookup.trim() === '' ? '' : lookup.toLowerCase();
  return tenants
    .filter(({ name }) => name.toLowerCase().startsWith(beginning))
    .toSorted(SORTS[sorting]);
}
