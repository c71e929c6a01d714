/**
 * Picks another call to send as a probe, when the first one keeps failing: it shows whether the server takes
 * any changes. It must not overtake an earlier call about the same record, unless it only adds something, nor
 * an earlier message to tenants.
 */
import { withDependents } from '../dependents.ts';
import { allRefused, createdBy } from '../refused.ts';
import { queuedCalls, type QueuedCall } from '../table.ts';
import { onlyAdds } from '../touched-parts.ts';
import { neededPlaceholders, sendsPicture } from '../write.ts';
import type { SendContext } from './attempt.ts';

/** Calls that have been probes already: the next probe is another one, since several may always fail. */
const tried = new Set<number>();

/** Prefers a call without a picture, since others wait meanwhile, and one about another record. */
export async function pickProbeCall(
  { owner, skipped, only }: SendContext,
  call: QueuedCall,
): Promise<QueuedCall | undefined> {
  const calls = await queuedCalls(owner);
  const dependents = new Set(withDependents(calls, call));
  const refusedPlaceholders = createdBy(await allRefused(owner));
  const waiting = new Set(calls.map(({ number }) => number));
  const recordsSeen = new Set<string>();
  const nextInOrder = calls.find(({ number, keepsOrder }) => keepsOrder && number !== call.number);
  const candidates = calls.filter((one) => {
    if (only?.has(one.number) === false) return false;
    // The log-out must stay the last call.
    if (skipped.has(one.number) || one.write?.module_name === 'logout') return false;
    if (one.keepsOrder && one !== nextInOrder) return false;
    const isFirst = !recordsSeen.has(recordOf(one));
    recordsSeen.add(recordOf(one));
    const canGoAlone =
      (isFirst || onlyAdds(one.write)) && !one.dependencies.some((it) => waiting.has(it));
    return (
      canGoAlone &&
      // A picture from before may be on its way; later ones wait.
      one.number > call.number &&
      !dependents.has(one) &&
      !neededPlaceholders(one.write).some((made) => refusedPlaceholders.has(made))
    );
  });
  const isElsewhere = (one: QueuedCall) => recordOf(one) !== recordOf(call);
  const inOrder = [
    ...candidates.filter(isElsewhere),
    ...candidates.filter((one) => !isElsewhere(one)),
  ].toSorted((one, other) => Number(sendsPicture(one.write)) - Number(sendsPicture(other.write)));
  let next = inOrder.find(({ number }) => !tried.has(number));
  if (!next) {
    tried.clear();
    [next] = inOrder;
  }
  if (next) tried.add(next.number);
  return next;
}

/** Calls without a record may depend on each other if the same module has made them. */
const recordOf = ({ number, write }: QueuedCall) =>
  write?.recordKey ?? write?.module_name ?? String(number);
