/**
 * Merges the values of a record that a change sends: those that the server has, those of the user, and
 * `base`, the ones that the user has started from.
 */
import type { Parameters } from '../../requests/builders.ts';

/** Undefined if nothing is left to send. */
export type Merge = (
  server: Parameters,
  base: Parameters,
  own: Parameters,
) => Parameters | undefined;

/** The names of all values in which the two differ. */
export const difference = (one: Parameters, other: Parameters): readonly string[] =>
  Object.keys({ ...one, ...other }).filter((name) => String(one[name]) !== String(other[name]));

/** The user's value where they have changed or removed it, else the server's; in the user's order. */
export function mergeChanges(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const changed = difference(own, base);
  const names = Object.keys({ ...own, ...server });
  return pick(names, (name) => (changed.includes(name) ? own : server)[name]);
}

/** `own` with the values of `others` under these names; those that are absent there are removed. */
export const withValues = (
  own: Parameters,
  others: Parameters,
  names: readonly string[],
): Parameters =>
  pick(
    [...new Set([...Object.keys(own), ...names])],
    (name) => (names.includes(name) ? others : own)[name],
  );

/** The parameters without those under these names, and these alone. */
export function split(parameters: Parameters = {}, names: readonly string[] = []) {
  const those = (areNamed: boolean) =>
    pick(
      Object.keys(parameters).filter((name) => names.includes(name) === areNamed),
      (name) => parameters[name],
    );
  return [those(false), those(true)] as const;
}

/** These values, in this order; absent ones are left out. */
function pick(names: readonly string[], valueOf: (name: string) => Parameters[string] | undefined) {
  const all = names.map((name) => [name, valueOf(name)] as const);
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}

/**
 * After the server has accepted `own`: what it should have, if it has values of `base` back. Any other value
 * stays, since somebody has changed it on purpose. Undefined if nothing is lost.
 */
export function restore(
  server: Parameters,
  base: Parameters,
  own: Parameters,
  merge: Merge = mergeChanges,
): Parameters | undefined {
  // With the roles exchanged: what the server has by now counts where it differs from `base`.
  const restored = merge(own, base, server) ?? server;
  return difference(restored, server).length > 0 ? restored : undefined;
}

interface Change {
  readonly parameters: Parameters;
  readonly decided?: Parameters;
  readonly base?: Parameters;
}

/** The `base` that a later change would have if this one had never been made. */
export function baseWithout(
  base: Parameters,
  { parameters, decided, base: older = {} }: Change,
): Parameters {
  const left = { ...parameters, ...decided };
  const names = Object.keys({ ...base, ...older });
  return withValues(
    base,
    older,
    names.filter((name) => String(base[name]) === String(left[name])),
  );
}
