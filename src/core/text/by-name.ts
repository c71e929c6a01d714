/** The order in which people look for a name, capitals or not. One collator compares thousands of them quickly. */
import type { Named } from './decode.ts';

const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' });

export const byName = (one: Pick<Named, 'name'>, other: Pick<Named, 'name'>): number =>
  compare(one.name, other.name);

const sorted = new WeakMap<object, unknown>();

/** A list of hundreds is sorted once, however often it is drawn. */
export function sortedByName<Row extends Pick<Named, 'name'>>(
  rows: readonly Row[],
): readonly Row[] {
  if (!sorted.has(rows)) sorted.set(rows, rows.toSorted(byName));
  return sorted.get(rows) as readonly Row[];
}
