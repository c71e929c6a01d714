/**
 * The transaction queue: every change that the user makes, kept on the device until the server has
 * it. A write is kept together with the stored values that it changes, or not at all; writes go out
 * one at a time, in the order in which they were made, after a restart too.
 *
 * `makeCall` is done once everything is on the disk; only then may a screen say "saved". `onQueue`
 * tells whose changes have arrived or were refused; once it tells `drained`, they may be read again.
 */
import { modes } from '../modes.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import type { StoreOps } from '../store/store.ts';
import { currentUser } from './access.ts';
import { withDependents } from './dependents.ts';
import { onQueue, emitQueueEvent } from './events.ts';
import { allRefused, deleteCalls, requeue, retryMoveToRefused } from './refused.ts';
import { refuseWithDependents } from './sending/delivery.ts';
import { drain } from './sending/drain.ts';
import {
  queuedCalls,
  countByBucket,
  hasChangesOfAnybody,
  hasFailedCalls,
  hasWaitingCalls,
  enqueue,
  recordsWaiting,
  type QueuedCall,
} from './table.ts';
import { createdPlaceholder, readContent, type Bucket, type QueuedWrite } from './write.ts';

export { hasChangesOfAnybody, onQueue };
export type { QueueEvent } from './events.ts';
export {
  getCalls,
  getHeldUpMessages,
  getRefusedDependencies,
  getRefusedCalls,
  getUnseenRefusals,
  markRefusalsSeen,
  type QueueCallInfo,
  type RefusedCallInfo,
  type RefusedChange,
} from './listing.ts';

/** Writes are kept in the order in which they were made, however long each takes to seal. */
let previous: Promise<unknown> = Promise.resolve();

/**
 * Keeps a write, or several that belong together, with the values that it changes. Fails when the
 * disk is full; nothing is kept then and nothing will be sent.
 */
export async function makeCall(
  writes: QueuedWrite | readonly QueuedWrite[],
  steps: StoreOps = [],
): Promise<void> {
  const user = currentUser();
  const kept = previous.then(() => enqueue(user, [writes].flat(), steps));
  previous = kept.catch(() => {});
  await kept;
  for (const { deletes } of [writes].flat()) if (deletes) await deleteRefusedCreation(deletes);
  sendKept();
}

function sendKept(isAgain = false): void {
  emitQueueEvent({ type: 'kept', isAgain });
  sendNow();
}

function sendNow(): void {
  if (getPMO().syncMode === 'AUTO' && !modes.emulatedOffline) void drain();
}

/** Lets the queue send what it holds; then whether writes of the user still wait. Who doesn't ask for photos waits for none. */
export async function hasCalls(includePhotos = false): Promise<boolean> {
  await retryMoveToRefused(ownerOf(getPMO()));
  const controller = new AbortController();
  const drained = new Promise<void>((resolve) => {
    onQueue(({ type }) => {
      if (type === 'drained' && !includePhotos) resolve();
    }, controller.signal);
  });
  try {
    if (!(await hasCallsInstant(includePhotos))) return false;
    await Promise.race([drain(), drained]);
    return await hasCallsInstant(includePhotos);
  } finally {
    controller.abort();
  }
}

/**
 * Refuses what this device has lost of the user's writes: they hear of it without a network, too, while they may
 * still be where they can enter it again.
 */
export async function refuseLostCalls(): Promise<void> {
  const owner = ownerOf(getPMO());
  for (const call of await queuedCalls(owner)) {
    const isLost = !call.write || (await readContent(call.write)) === 'gone';
    if (isLost) await refuseWithDependents(owner, call, { isLost: true });
  }
}

/** Whether writes of the user wait; nothing is sent. */
export function hasCallsInstant(includePhotos = false): Promise<boolean> {
  return hasWaitingCalls(ownerOf(getPMO()), includePhotos);
}

/** How many of the user's writes wait, photos included. */
export function countUnsentCalls(): Promise<Record<Bucket, number>> {
  return countByBucket(ownerOf(getPMO()));
}

/** Where the records are stored whose changes wait. */
export function unsentRecords(): Promise<ReadonlySet<string>> {
  return recordsWaiting(ownerOf(getPMO()));
}

/**
 * Has refused calls sent once more, in their old order, and all that hangs on them; an end goes with the last
 * that it waits for.
 */
export async function sendAgain(...reqIds: readonly string[]): Promise<void> {
  const refused = await allRefused(ownerOf(getPMO()));
  const group = reqIds.flatMap((reqId) => groupOf(refused, reqId));
  const left = refused.filter((one) => !one.isOutdated && !group.includes(one));
  const ready = group.filter(
    ({ dependencies }) => !left.some(({ number }) => dependencies.includes(number)),
  );
  await requeue(ready.map(({ number }) => number));
  sendKept(true);
}

/**
 * Deletes a call that the user has given up, with all that hangs on it and their photos; what they
 * changed on the device is read anew.
 */
export async function delTransact(reqId: string): Promise<void> {
  const owner = ownerOf(getPMO());
  const group = await withAllDependents(owner, reqId);
  await deleteCalls(group);
  if (group.length > 0 && !(await hasWaitingCalls(owner, false)))
    emitQueueEvent({ type: 'drained' });
  // Others may have waited for it.
  sendNow();
}

/** Of what the user has deleted. All that depends on it goes with it. */
async function deleteRefusedCreation(placeholder: string): Promise<void> {
  const refused = await allRefused(ownerOf(getPMO()));
  const creation = refused.find(({ outline }) => createdPlaceholder(outline) === placeholder);
  if (creation) await delTransact(String(creation.number));
}

/** How many others would be deleted with it. */
export async function countDependents(reqId: string): Promise<number> {
  const group = await withAllDependents(ownerOf(getPMO()), reqId);
  return group.filter(({ number }) => String(number) !== reqId).length;
}

async function withAllDependents(owner: string, reqId: string): Promise<readonly QueuedCall[]> {
  const calls = (await Promise.all([queuedCalls(owner), allRefused(owner)])).flat();
  return groupOf(calls.toSorted(byNumber), reqId);
}

const byNumber = (one: QueuedCall, other: QueuedCall) => one.number - other.number;

function groupOf<C extends QueuedCall>(calls: readonly C[], reqId: string): C[] {
  const call = calls.find(({ number }) => String(number) === reqId);
  return call ? withDependents(calls, call) : [];
}

let isDeclined = false;
let isSlow = false;
onQueue(({ type }) => {
  if (type === 'declined') isDeclined = true;
  if (type === 'sent' || type === 'drained') isDeclined = false;
  if (type === 'slow') isSlow = true;
  if (type === 'sent' || type === 'refused' || type === 'stopped') isSlow = false;
});

/** Lets the queue send what it holds, and waits for no photo that takes long. */
export async function sendQuickly(): Promise<void> {
  const controller = new AbortController();
  const slow = new Promise<void>((resolve) => {
    if (isSlow) resolve();
    onQueue(({ type }) => {
      if (type === 'slow') resolve();
    }, controller.signal);
  });
  await Promise.race([hasCalls(true), slow]).finally(() => controller.abort());
}

/** Whether the server takes no changes now. */
export function isServerDeclining(): boolean {
  return isDeclined;
}

/** Whether a read would lack changes that are on their way. One that isn't taken now may wait for hours. */
export async function isReadTooEarly(): Promise<boolean> {
  return !isDeclined && (await hasCallsInstant());
}

/** Whether the record stored there was made here, and the server has refused it. */
export async function isRefusedRecord(key: string): Promise<boolean> {
  const refused = await allRefused(ownerOf(getPMO()));
  return refused.some(({ outline }) => outline.creates !== undefined && outline.recordKey === key);
}

/** Whether anything of the user's waits although the server has answered it. */
export async function hasStuckCalls(): Promise<boolean> {
  const owner = ownerOf(getPMO());
  return (await allRefused(owner)).length > 0 || hasFailedCalls(owner);
}
