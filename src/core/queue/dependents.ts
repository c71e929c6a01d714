/** Finds the calls that depend on another one: they are refused, sent again or deleted together with it. */
import type { QueuedCall } from './table.ts';
import { createdPlaceholder, neededPlaceholders } from './write.ts';

export interface Dependent extends QueuedCall {
  /** Newer changes have overwritten all of it. Only others that are overwritten, too, still depend on it. */
  readonly isSuperseded?: boolean;
}

/**
 * The call itself and all that depend on it, directly or through others: they refer to what it creates, or
 * list it among their dependencies. `calls` must be in the order of their numbers.
 */
export function withDependents<C extends Dependent>(
  calls: readonly C[],
  { number, outline }: QueuedCall,
): C[] {
  const placeholders = new Set([createdPlaceholder(outline)]);
  const [current, superseded] = [new Set<number>(), new Set<number>()];
  return calls.filter((call) => {
    const numbers = call.isSuperseded ? superseded : current;
    const needs =
      neededPlaceholders(call.write).some((one) => placeholders.has(one)) ||
      call.dependencies.some((one) => numbers.has(one));
    if (!needs && call.number !== number) return false;
    placeholders.add(createdPlaceholder(call.outline));
    numbers.add(call.number);
    return true;
  });
}
