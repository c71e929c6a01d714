/** Calls that hang on others: what happens to something new happens to all that was done with it. */
import type { Kept } from './table.ts';
import { madeBy, needsOf } from './write.ts';

/**
 * Of these, in the order of their numbers, the call itself and those that can't go without it: they
 * name what it makes, or what hangs on that.
 */
export function withFollowers<C extends Kept>(calls: readonly C[], { number, write }: Kept): C[] {
  const made = new Set([madeBy(write)]);
  return calls.filter((call) => {
    const hangs = call.number === number || needsOf(call.write).some((one) => made.has(one));
    if (hangs) made.add(madeBy(call.write));
    return hangs;
  });
}
