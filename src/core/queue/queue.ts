/**
 * The transaction queue: every change that the user makes, kept on the device until the server has
 * it. A write is kept together with the stored values that it changes, or not at all; writes go out
 * one at a time, in the order in which they were made, after a restart too.
 *
 * `makeCall` is done once everything is on the disk; only then may a screen say "saved". `onQueue`
 * tells whose changes have arrived or were refused; once it tells `drained`, they may be read again.
 */
import { exec } from '../../device/bridge.ts';
import { mask } from '../log/mask.ts';
import { modes } from '../modes.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import type { Steps } from '../store/store.ts';
import { currentUser } from './access.ts';
import { onQueue, tellQueue } from './news.ts';
import { allRefused, deleteRefused, putBack, takeUntold, type Refused } from './refused.ts';
import { drain, getFTime, getLastAnswers } from './sending.ts';
import { all, count, isWaiting, keep, recordsWaiting, remove, type Kept } from './table.ts';
import { addressOf, photoOf, type Bucket, type QueuedWrite } from './write.ts';

export { onQueue };
export type { QueueNews } from './news.ts';

/** What the queue screens show of a call. */
export interface QueueCallInfo {
  readonly reqId: string;
  /** Seconds since the user acted, 0 when that is not known. */
  readonly fTime: number;
  readonly reqStatus: string;
  readonly subTT: string;
  readonly fsbmt: string;
  readonly url: string;
  /** Of the first waiting call, the server's last reply; of a refused one, what it said to it. */
  readonly serverResponse?: string;
  /** Undefined when the device can't read it any more. */
  readonly call: QueuedWrite | undefined;
}

/** Writes are kept in the order in which they were made, however long each takes to seal. */
let previous: Promise<unknown> = Promise.resolve();

/**
 * Keeps a write, or several that belong together, with the values that it changes. Fails when the
 * disk is full; nothing is kept then and nothing will be sent.
 */
export async function makeCall(
  writes: QueuedWrite | readonly QueuedWrite[],
  steps: Steps = [],
): Promise<void> {
  const user = currentUser();
  const kept = previous.then(() => keep(user, [writes].flat(), steps));
  previous = kept.catch(() => {});
  await kept;
  tellKept();
}

function tellKept(): void {
  tellQueue({ type: 'kept' });
  if (getPMO().syncMode === 'AUTO' && !modes.emulatedOffline) void drain();
}

/** Lets the queue send what it holds; then whether writes of the user still wait. */
export async function hasCalls(includePhotos = false): Promise<boolean> {
  if (!(await hasCallsInstant(includePhotos))) return false;
  await drain();
  return hasCallsInstant(includePhotos);
}

/** Whether writes of the user wait; nothing is sent. */
export function hasCallsInstant(includePhotos = false): Promise<boolean> {
  return isWaiting(ownerOf(getPMO()), includePhotos);
}

/** How many of the user's writes wait, photos included. */
export function uploads(): Promise<Record<Bucket, number>> {
  return count(ownerOf(getPMO()));
}

/** Where the records are stored whose changes wait. */
export function unsentRecords(): Promise<ReadonlySet<string>> {
  return recordsWaiting(ownerOf(getPMO()));
}

/** The user's waiting calls, the first to be sent first, without passwords and tokens. */
export async function getCalls(): Promise<QueueCallInfo[]> {
  const { reply, trouble } = getLastAnswers();
  const waiting = await all(ownerOf(getPMO()));
  return waiting.map((call, index) =>
    index === 0 ? describe(call, trouble || 'Pending', reply) : describe(call, 'Pending'),
  );
}

/** The user's calls that the server has refused for good. */
export async function getRefusedCalls(): Promise<QueueCallInfo[]> {
  return (await allRefused(ownerOf(getPMO()))).map(describeRefused);
}

/** Those of them that the user has not heard of; from now on they have. */
export async function takeRefusedCalls(): Promise<QueueCallInfo[]> {
  return (await takeUntold(ownerOf(getPMO()))).map(describeRefused);
}

const describeRefused = (call: Refused) => describe(call, 'Refused', call.reply);

function describe({ number, write }: Kept, reqStatus: string, reply = ''): QueueCallInfo {
  const call = write && (JSON.parse(mask(JSON.stringify(write))) as QueuedWrite);
  return {
    reqId: String(number),
    fTime: write ? getFTime(write) : 0,
    reqStatus,
    subTT: String(call?.parameters['subTT'] ?? ''),
    fsbmt: String(call?.parameters['fsbmt'] ?? ''),
    url: call ? addressOf(call, { utoken: number }) : '',
    ...(reply && { serverResponse: mask(reply) }),
    call,
  };
}

/** Has a refused call sent once more. */
export async function sendAgain(reqId: string): Promise<void> {
  await putBack(Number(reqId));
  tellKept();
}

/** Deletes a call that the user has given up, a photo with it; what it changed on the device is read anew. */
export async function delTransact(reqId: string): Promise<void> {
  const owner = ownerOf(getPMO());
  const calls = await Promise.all([all(owner), allRefused(owner)]);
  const given = calls.flat().find(({ number }) => String(number) === reqId);
  if (!given) return;
  const photo = photoOf(given.write);
  if (photo) await exec('Files', 'remove', [photo]);
  const { isOwing } = await remove(owner, given.number);
  await deleteRefused(given.number);
  tellQueue({ type: 'deleted', about: given.write?.about, photo });
  if (!isOwing) tellQueue({ type: 'drained' });
}
