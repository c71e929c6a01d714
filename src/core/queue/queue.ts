/**
 * The transaction queue: it keeps every change of the user's on this device until the server has it. A change
 * comes as a `QueuedWrite`, and is a call once it has its number in the queue. Calls are sent one at a time, in the
 * order in which they were made, also after a restart; photos and signatures are sent beside them.
 *
 * `makeCall` stores a change, and resolves once it is on the disk; only then may a screen say "saved". It
 * doesn't wait for the server: `onQueue` reports what was sent or refused. After `drained`, records may be
 * read from the server again.
 */
import { CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import type { StoreOps } from '../store/store.ts';
import { currentUser } from './access.ts';
import { withDependents, type Dependent } from './dependents.ts';
import { onQueue, emitQueueEvent } from './events.ts';
import { allRefused, deleteCalls, rebaseWithout, requeue, retryMoveToRefused } from './refused.ts';
import { emitIfDrained, refuseWithDependents } from './sending/delivery.ts';
import { drain, whenSettled } from './sending/drain.ts';
import { nextRetryAt } from './sending/failed-tries.ts';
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
  getHeldUpByPictures,
  getHeldUpMessages,
  getRefusedDependencies,
  getRefusedCalls,
  getUnseenRefusals,
  markRefusalsSeen,
  type HeldUpCall,
  type QueueCallInfo,
  type RefusedCallInfo,
  type RefusedChange,
} from './listing.ts';

/** Writes are stored in the order in which they were made, however long each takes to encrypt. */
let previous: Promise<unknown> = Promise.resolve();

/**
 * Stores one write, or several that belong together, with the values that they change, in one transaction.
 * Fails on a full disk; nothing is stored then.
 */
export async function makeCall(
  writes: QueuedWrite | readonly QueuedWrite[],
  ops: StoreOps = [],
): Promise<void> {
  const user = currentUser();
  const kept = previous.then(() => enqueue(user, [writes].flat(), ops));
  previous = kept.catch(() => {});
  await kept;
  for (const { deletes } of [writes].flat()) if (deletes) await deleteRefusedCreation(deletes);
  announceAndSend();
}

function announceAndSend(isSentAgain = false): void {
  emitQueueEvent({ type: 'kept', isSentAgain });
  sendNow();
}

function sendNow(): void {
  if (getPMO().syncMode === 'AUTO' && !modes.emulatedOffline) void drain();
}

/**
 * Sends what waits, then tells whether any of the user's calls are left. Without `includePictures`, those of the
 * pictures' lane neither count nor are waited for.
 */
export async function hasCalls(includePictures = false): Promise<boolean> {
  await retryMoveToRefused(ownerOf(getPMO()));
  if (!(await hasCallsInstant(includePictures))) return false;
  await drain(includePictures);
  return hasCallsInstant(includePictures);
}

/**
 * Whether changes are left that a read would lack. It waits for what is being sent, but what has just failed isn't
 * sent again for a read before its time.
 */
export async function hasCallsLeft(): Promise<boolean> {
  await whenSettled();
  return nextRetryAt('changes') > Date.now() ? hasCallsInstant() : hasCalls();
}

/**
 * Moves calls that this device has lost to the refused ones. That needs no network: the user is told while
 * they may still be where they can enter the change again.
 */
export async function refuseLostCalls(): Promise<void> {
  const owner = ownerOf(getPMO());
  for (const call of await queuedCalls(owner)) {
    const isLost = !call.write || (await readContent(call.write)) === 'gone';
    if (isLost) await refuseWithDependents(owner, call, { isLost: true });
  }
}

/** Whether any of the user's calls wait; sends nothing. */
export function hasCallsInstant(includePictures = false): Promise<boolean> {
  return hasWaitingCalls(ownerOf(getPMO()), includePictures ? undefined : 'changes');
}

/** The number of the user's waiting calls, photos included. */
export function countUnsentCalls(): Promise<Record<Bucket, number>> {
  return countByBucket(ownerOf(getPMO()));
}

/** The store keys of records with waiting changes. */
export function unsentRecords(): Promise<ReadonlySet<string>> {
  return recordsWaiting(ownerOf(getPMO()));
}

/**
 * Sends refused calls again, in their old order, with the calls that depend on them. A closing that also
 * depends on other refused calls stays until the last of those is sent.
 */
export async function sendAgain(...reqIds: readonly string[]): Promise<void> {
  const refused = await allRefused(ownerOf(getPMO()));
  const group = reqIds.flatMap((reqId) => groupOf(refused, reqId));
  const left = refused.filter((one) => !one.isSuperseded && !group.includes(one));
  const ready = group.filter(
    ({ dependencies }) => !left.some(({ number }) => dependencies.includes(number)),
  );
  await requeue(ownerOf(getPMO()), ready);
  announceAndSend(true);
}

/**
 * Deletes a call, with all that depend on it and their photos. The records that they changed are read anew.
 * False if it was sent or deleted meanwhile.
 */
export async function delTransact(reqId: string): Promise<boolean> {
  const owner = ownerOf(getPMO());
  const group = await withAllDependents(owner, reqId);
  await rebaseWithout(owner, group);
  await deleteCalls(group);
  if (group.length > 0) await emitIfDrained(owner);
  // Other calls may have waited for it.
  sendNow();
  return group.length > 0;
}

/**
 * For something that the user has deleted: the refused calls that created and changed it are deleted, too.
 */
async function deleteRefusedCreation(placeholder: string): Promise<void> {
  const refused = await allRefused(ownerOf(getPMO()));
  const creation = refused.find(({ outline }) => createdPlaceholder(outline) === placeholder);
  if (creation) await delTransact(String(creation.number));
}

/** The other calls that would be deleted with this one. */
export async function getDependents(
  reqId: string,
): Promise<readonly Pick<QueuedCall, 'subject' | 'write'>[]> {
  const group = await withAllDependents(ownerOf(getPMO()), reqId);
  return group.filter(({ number }) => String(number) !== reqId);
}

async function withAllDependents(owner: string, reqId: string): Promise<readonly Dependent[]> {
  const calls = (await Promise.all([queuedCalls(owner), allRefused(owner)])).flat();
  return groupOf(calls.toSorted(byNumber), reqId);
}

const byNumber = (one: QueuedCall, other: QueuedCall) => one.number - other.number;

function groupOf<C extends QueuedCall>(calls: readonly C[], reqId: string): C[] {
  const call = calls.find(({ number }) => String(number) === reqId);
  return call ? withDependents(calls, call) : [];
}

let isDeclined = false;
onQueue(({ type }) => {
  if (type === 'declined') isDeclined = true;
  if (type === 'sent' || type === 'drained') isDeclined = false;
});

/** Sends what waits while the user looks on. They wait for changes, but for pictures five seconds at most. */
export async function sendQuickly(): Promise<void> {
  if (await hasCalls()) return;
  const late = new Promise((resolve) => {
    setTimeout(resolve, CONST.FIVE_SECONDS);
  });
  await Promise.race([hasCalls(true), late]);
}

/** Whether the server works, but takes no changes for now. */
export function isServerDeclining(): boolean {
  return isDeclined;
}

/** Whether a read would lack changes that will be sent in a moment. */
export async function isReadTooEarly(): Promise<boolean> {
  return !isDeclined && (await hasCallsInstant());
}

/** Whether the creation of the record with this store key was refused. */
export async function isRefusedRecord(key: string): Promise<boolean> {
  const refused = await allRefused(ownerOf(getPMO()));
  return refused.some(({ outline }) => outline.creates !== undefined && outline.recordKey === key);
}

/** Whether any of the user's calls were refused, or have failed while the server was reached. */
export async function hasStuckCalls(): Promise<boolean> {
  const owner = ownerOf(getPMO());
  return (await allRefused(owner)).length > 0 || hasFailedCalls(owner);
}
