/** Calls that hang on others: what happens to something new happens to all that was done with it. */
import type { Kept } from './table.ts';
import { madeBy, needsOf } from './write.ts';

interface Follower extends Kept {
  /** An end that was made anew is missed by nobody. */
  readonly isOutdated?: boolean;
}

/**
 * Of these, in the order of their numbers, the call itself and those that can't go without it: they
 * name what it makes, or what hangs on that, or are an end that was checked for it.
 */
export function withFollowers<C extends Follower>(
  calls: readonly C[],
  { number, write }: Kept,
): C[] {
  const made = new Set([madeBy(write)]);
  const numbers = new Set([number]);
  return calls.filter((call) => {
    const needs =
      needsOf(call.write).some((one) => made.has(one)) ||
      (!call.isOutdated && call.after.some((one) => numbers.has(one)));
    if (!needs && call.number !== number) return false;
    made.add(madeBy(call.write));
    numbers.add(call.number);
    return true;
  });
}
