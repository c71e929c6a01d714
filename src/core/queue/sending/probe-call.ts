/**
 * Finds a call that may go out before its turn, to learn whether the server takes any change at all. It
 * must do without those that wait before it: it is the first about its record, or only adds to it. Of messages to
 * tenants only the next one may go.
 */
import { withDependents } from '../dependents.ts';
import { refusedPlaceholders } from '../refused.ts';
import { queuedCalls, inSendOrder, type QueuedCall } from '../table.ts';
import { onlyAdds } from '../touched-parts.ts';
import { neededPlaceholders } from '../write.ts';
import type { SendContext } from './attempt.ts';

/** Those that have been tried so. Another time it is another's turn: more than one may always fail. */
const tried = new Set<number>();

/** One about another record, if there is any. */
export async function pickProbeCall(
  { owner, skipped }: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const calls = await queuedCalls(owner);
  const dependents = new Set(withDependents(calls, call));
  const refused = await refusedPlaceholders(owner);
  const waiting = new Set(calls.map(({ number }) => number));
  const begun = new Set<string>();
  const nextInOrder = calls.find(({ number, keepsOrder }) => keepsOrder && number !== call.number);
  const candidates = inSendOrder(calls).filter((one) => {
    // The log-out is the last of all.
    if (skipped.has(one.number) || one.write?.module_name === 'logout') return false;
    if (one.keepsOrder && one !== nextInOrder) return false;
    const isFirst = !begun.has(recordOf(one));
    begun.add(recordOf(one));
    const canGoAlone =
      (isFirst || onlyAdds(one.write)) && !one.dependencies.some((it) => waiting.has(it));
    return (
      canGoAlone &&
      !dependents.has(one) &&
      !neededPlaceholders(one.write).some((made) => refused.has(made))
    );
  });
  const isElsewhere = (one: QueuedCall) => recordOf(one) !== recordOf(call);
  const inOrder = [
    ...candidates.filter(isElsewhere),
    ...candidates.filter((one) => !isElsewhere(one)),
  ];
  let next = inOrder.find(({ number }) => !tried.has(number));
  if (!next) {
    tried.clear();
    [next] = inOrder;
  }
  if (next) tried.add(next.number);
  return next;
}

/** Its record; without one, all that the module sends may hang together. */
const recordOf = ({ number, write }: QueuedCall) =>
  write?.recordKey ?? write?.module_name ?? String(number);
