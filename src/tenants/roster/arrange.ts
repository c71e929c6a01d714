/** Which tenants of a building the user sees, and in which order. */
import { decimal } from '../../core/text/decode.ts';
import type { Tenant } from '../tenant.ts';

const most = (number: (tenant: Tenant) => number) => (one: Tenant, other: Tenant) =>
  number(other) - number(one);

const criticalOf = ({ criticalCois, criticalLeases, criticalWorkOrders }: Tenant): number =>
  criticalCois + criticalLeases + criticalWorkOrders;

export const SORTS = {
  'Sort by Tenant': (one, other) => (one.name < other.name ? -1 : Number(one.name > other.name)),
  'Sort by Satisfaction Level': most(({ satRating }) => decimal(satRating)),
  'Sort by Critical': most(criticalOf),
  'Sort by Work Orders': most(({ workOrders }) => workOrders),
} as const satisfies Record<string, (one: Tenant, other: Tenant) => number>;

export type Sort = keyof typeof SORTS;

export interface Look {
  readonly sorting: Sort;
  /** How the names begin. */
  readonly lookup: string;
}

export function arrange<T extends Tenant>(
  tenants: readonly T[],
  { sorting, lookup }: Look,
): readonly T[] {
  const beginning = lookup.trim() === '' ? '' : lookup.toLowerCase();
  return tenants
    .filter(({ name }) => name.toLowerCase().startsWith(beginning))
    .toSorted(SORTS[sorting]);
}
