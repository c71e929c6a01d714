/**
 * The transaction queue: every change that the user makes, kept on the device until the server has
 * it. A write is kept together with the stored values that it changes, or not at all; writes go out
 * one at a time, in the order in which they were made, after a restart too.
 *
 * `makeCall` is done once everything is on the disk; only then may a screen say "saved". When the
 * server has all, `onQueue` tells `drained`: with the signal of the page visit it is the moment to
 * read the record again. `stopped` tells why not.
 */
import { exec } from '../../device/bridge.ts';
import { mask } from '../log/mask.ts';
import { modes } from '../modes.ts';
import { dropPendingPhotos } from './pending-photos.ts';
import type { Bucket, WriteProps } from '../requests/builders.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import type { Steps } from '../store/store.ts';
import { currentUser } from './access.ts';
import { onQueue, tellQueue } from './news.ts';
import { drain, getFTime, getLastAnswers } from './sending.ts';
import { all, count, isWaiting, keep, remove } from './table.ts';

export { onQueue };
export type { QueueNews } from './news.ts';

/** What the queue screens show of a waiting call. */
export interface QueueCallInfo {
  readonly reqId: string;
  /** Seconds since the user acted, 0 when that is not known. */
  readonly fTime: number;
  readonly reqStatus: string;
  readonly subTT: string;
  readonly fsbmt: string;
  readonly url: string;
  /** Of the first call only: the reply to the call sent before it. */
  readonly serverResponse?: string;
  readonly call: WriteProps;
}

/** Writes are kept in the order in which they were made, however long each takes to seal. */
let previous: Promise<unknown> = Promise.resolve();

/**
 * Keeps a write, or several that belong together, with the values that it changes. Fails when the
 * disk is full; nothing is kept then and nothing will be sent.
 */
export async function makeCall(
  writes: WriteProps | readonly WriteProps[],
  changes: Steps = [],
): Promise<void> {
  const user = currentUser();
  const kept = previous.then(() => keep(user, [writes].flat(), changes));
  previous = kept.catch(() => {});
  await kept;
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

/** The user's waiting calls, the first to be sent first, without passwords and tokens. */
export async function getCalls(): Promise<QueueCallInfo[]> {
  const { reply, trouble } = getLastAnswers();
  const waiting = await all(ownerOf(getPMO()));
  return waiting.map(({ number, write }, index) => {
    const call = JSON.parse(mask(JSON.stringify(write))) as WriteProps;
    const parameters = new URLSearchParams(call.url.slice(call.url.indexOf('?') + 1));
    return {
      reqId: String(number),
      fTime: getFTime(write),
      reqStatus: (index === 0 && trouble) || 'Pending',
      subTT: parameters.get('subTT') ?? '',
      fsbmt: parameters.get('fsbmt') ?? '',
      url: call.url,
      ...(index === 0 && reply && { serverResponse: mask(reply) }),
      call,
    };
  });
}

/** Deletes a call that the user has given up, a photo with it; what it changed on the device is read anew. */
export async function delTransact(reqId: string): Promise<void> {
  const owner = ownerOf(getPMO());
  const waiting = (await all(owner)).find(({ number }) => String(number) === reqId);
  if (!waiting) return;
  const { next } = await remove(owner, waiting, await dropPhoto(waiting.write));
  tellQueue({ type: 'deleted' });
  if (!next) tellQueue({ type: 'drained' });
}

/** The bytes go first: on a full disk nothing else could be stored. */
async function dropPhoto({ fileToUpload, url }: WriteProps): Promise<Steps> {
  if (!fileToUpload) return [];
  await exec('Files', 'remove', [fileToUpload]);
  const id = new URL(url).searchParams.get('uniqueDocumentId');
  return id ? [dropPendingPhotos(new Set([id]))] : [];
}
