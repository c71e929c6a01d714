/** Calls that hang on others: what happens to something new happens to all that was done with it. */
import type { QueuedCall } from './table.ts';
import { createdPlaceholder, neededPlaceholders } from './write.ts';

interface Follower extends QueuedCall {
  /** The server has been told all of it anew: no end misses it, and an end of which that is so misses nothing. */
  readonly isOutdated?: boolean;
}

/**
 * Of these, in the order of their numbers, the call itself and those that can't go without it: they
 * name what it makes, or what hangs on that, or are an end that was checked for it.
 */
export function withDependents<C extends Follower>(
  calls: readonly C[],
  { number, write }: QueuedCall,
): C[] {
  const made = new Set([createdPlaceholder(write)]);
  const awaited = new Set<number>();
  return calls.filter((call) => {
    const needs =
      neededPlaceholders(call.write).some((one) => made.has(one)) ||
      (!call.isOutdated && call.dependencies.some((one) => awaited.has(one)));
    if (!needs && call.number !== number) return false;
    made.add(createdPlaceholder(call.write));
    if (!call.isOutdated) awaited.add(call.number);
    return true;
  });
}
