/** Finds the calls that depend on another one: they are refused, sent again or deleted together with it. */
import type { QueuedCall } from './table.ts';
import { createdPlaceholder, neededPlaceholders } from './write.ts';

interface Dependent extends QueuedCall {
  /** Newer changes have overwritten all of it, so that nothing depends on it any more. */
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
  const numbers = new Set<number>();
  return calls.filter((call) => {
    const needs =
      neededPlaceholders(call.write).some((one) => placeholders.has(one)) ||
      (!call.isSuperseded && call.dependencies.some((one) => numbers.has(one)));
    if (!needs && call.number !== number) return false;
    placeholders.add(createdPlaceholder(call.outline));
    if (!call.isSuperseded) numbers.add(call.number);
    return true;
  });
}
