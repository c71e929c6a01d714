/** Sorts rows by name, as people expect it: capitals make no difference. */
import type { Named } from './decode.ts';

/** Created at the first use, since that takes long. */
let collator: Intl.Collator | undefined;

export function byName(one: Pick<Named, 'name'>, other: Pick<Named, 'name'>): number {
  collator ??= new Intl.Collator(undefined, { sensitivity: 'base' });
  return collator.compare(one.name, other.name);
}

const sorted = new WeakMap<object, unknown>();

/** Sorts each list once, however often it is drawn. */
export function sortedByName<Row extends Pick<Named, 'name'>>(
  rows: readonly Row[],
): readonly Row[] {
  if (!sorted.has(rows)) sorted.set(rows, rows.toSorted(byName));
  return sorted.get(rows) as readonly Row[];
}
