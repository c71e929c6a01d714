/** The order in which people look for a name, capitals or not. */
import type { Named } from './decode.ts';

/** Compares thousands quickly, but takes long to make: whoever sorts first has it made. */
let collator: Intl.Collator | undefined;

export function byName(one: Pick<Named, 'name'>, other: Pick<Named, 'name'>): number {
  collator ??= new Intl.Collator(undefined, { sensitivity: 'base' });
  return collator.compare(one.name, other.name);
}

const sorted = new WeakMap<object, unknown>();

/** A list of hundreds is sorted once, however often it is drawn. */
export function sortedByName<Row extends Pick<Named, 'name'>>(
  rows: readonly Row[],
): readonly Row[] {
  if (!sorted.has(rows)) sorted.set(rows, rows.toSorted(byName));
  return sorted.get(rows) as readonly Row[];
}
