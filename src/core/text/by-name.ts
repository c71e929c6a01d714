/** The order in which people look for a name, capitals or not. One collator compares thousands of them quickly. */
import type { Named } from './decode.ts';

const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' });

export const byName = (one: Pick<Named, 'name'>, other: Pick<Named, 'name'>): number =>
  compare(one.name, other.name);
