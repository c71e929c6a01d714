/** Calls that hang on others: what happens to something new happens to all that was done with it. */
import type { QueuedCall } from './table.ts';
import { createdPlaceholder, neededPlaceholders } from './write.ts';

interface Dependent extends QueuedCall {
  /** The server has been told all of it anew: no end misses it, and an end of which that is so misses nothing. */
  readonly isOutdated?: boolean;
}

/**
 * Of these, in the order of their numbers, the call itself and those that can't go without it: they
 * name what it makes, or what hangs on that, or are an end that was checked for it.
 */
export function withDependents<C extends Dependent>(
  calls: readonly C[],
  { number, outline }: QueuedCall,
): C[] {
  const placeholders = new Set([createdPlaceholder(outline)]);
  const numbers = new Set<number>();
  return calls.filter((call) => {
    const needs =
      neededPlaceholders(call.write).some((one) => placeholders.has(one)) ||
      (!call.isOutdated && call.dependencies.some((one) => numbers.has(one)));
    if (!needs && call.number !== number) return false;
    placeholders.add(createdPlaceholder(call.outline));
    if (!call.isOutdated) numbers.add(call.number);
    return true;
  });
}
