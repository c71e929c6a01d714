/**
 * Pending photos: taken on this device, and not listed by the server yet. They are shown among the files of
 * their record as soon as they are saved. A pending photo is removed once the server lists it, a day after it
 * was sent, or when the user deletes its upload.
 */
import { CONST } from '../core/constants.ts';
import { getCalls, getRefusedCalls, onQueue, type RefusedChange } from '../core/queue/queue.ts';
import { photoOf } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit, storedUnder, type StoreOp, type StoreOps } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { record } from '../core/text/decode.ts';
import { device } from '../device/bridge.ts';
import { decodeAttachment, thumbnail, usualSize, type Attachment } from './attachment.ts';
import { adopt } from './files/server-files.ts';

/** Like any file of the record. */
export interface PendingPhoto {
  readonly title: string;
  readonly notes: string;
  readonly isPhoto: true;
  /** The photo's address on this device, three times. */
  readonly link: string;
  readonly smallPhoto: string;
  readonly thumbPhoto: string;
  readonly dateAdded: string;
  readonly isInProgress: true;
  readonly doid: string;
  /** Sent with the upload; the server lists the document under the same id. */
  readonly uniqueDocumentId: string;
  /** Where a photo was taken, if that is known. */
  readonly implLatitude: string;
  readonly implLongetude: string;
  /** When the server had it, in milliseconds since 1970. */
  readonly sentAt?: number;
}

type ByRecord = Readonly<Record<string, readonly PendingPhoto[]>>;

/** In bytes. Photos from the camera are smaller; of a larger one, the server's reduced copy is better. */
const LARGEST_COPY = 1_000_000;

/** The key of the pending photos, without the id of their user. */
const KEY = 'lowPendingPhotos';

/** By record, under the id that it had when the photo was taken. */
const pendingPhotos = new Stored<ByRecord>(
  () => KEY + getPMO().id,
  (json) => record(json) as ByRecord,
  {},
);

/** When the value of this key changes, so do the files of some record. */
export const pendingPhotosKey = () => pendingPhotos.key;

interface Numbered {
  /** Of a part of a record, such as an answer, its own id. */
  readonly serviceRequestId: string;
  /** The placeholder under which a phone created it, '' for others. */
  readonly externalMapping: string;
  /** For a kind of record with numbers of its own: a machine may have the same number as a work order. */
  readonly numberedAs?: string;
}

export interface RecordWithFiles extends Numbered {
  readonly documents: readonly unknown[];
}

/** The store operation for the transaction that queues the uploads. */
export function logPendingPhotos(
  { serviceRequestId, numberedAs = '' }: Numbered,
  added: readonly PendingPhoto[],
): StoreOp {
  const name = numberedAs + serviceRequestId;
  return pendingPhotos.updateOp((photos) => ({
    ...photos,
    [name]: [...(photos[name] ?? []), ...added],
  }));
}

/** A file of a record, or a pending photo. */
export interface RecordFile extends Attachment {
  readonly isWaiting?: true;
  /** The upload that the server has refused for good. */
  readonly refused?: RefusedChange;
}

/** The record's files and after them its pending photos, in the order in which they were taken. */
export async function filesOfRecord(of: RecordWithFiles): Promise<readonly RecordFile[]> {
  const listed = of.documents.map(decodeAttachment);
  const byId = new Map(listed.map((file) => [file.uniqueDocumentId, file]));
  const pending = await photosOf(of);
  // Not awaited, so that the screen can show the files at once.
  void replaceByCopies(
    pending.filter(({ uniqueDocumentId: id, sentAt }) => sentAt && byId.has(id)),
    byId,
  );
  return [
    ...listed,
    ...pending.filter(({ uniqueDocumentId }) => !byId.has(uniqueDocumentId)).map(fileOf),
  ];
}

/** A pending photo as one of the record's files. */
export function fileOf(photo: PendingPhoto): RecordFile {
  return {
    ...decodeAttachment(photo),
    ...(photo.sentAt === undefined && { isWaiting: true }),
  };
}

/** The same, with those marked that the server has refused for good. */
export function withRefused<File extends RecordFile>(
  files: readonly File[],
  refused: readonly RefusedChange[],
): readonly File[] {
  if (refused.length === 0) return files;
  const refusedByPhoto = new Map(refused.map((change) => [photoOf(change.write), change]));
  return files.map((file) => {
    const change = refusedByPhoto.get(file.link);
    return change ? { ...file, refused: change } : file;
  });
}

export async function photosOf({
  serviceRequestId,
  externalMapping,
  numberedAs = '',
}: Numbered): Promise<readonly PendingPhoto[]> {
  const photos = await pendingPhotos.read();
  const ids = new Set([externalMapping, serviceRequestId]);
  return [...ids].flatMap((id) => photos[numberedAs + id] ?? []);
}

/**
 * Removes pending photos that the server lists. Their files stay on the device as copies of the server's,
 * since it may soon be offline again.
 */
async function replaceByCopies(
  photos: readonly PendingPhoto[],
  listed: ReadonlyMap<string, Attachment>,
): Promise<void> {
  for (const { link, uniqueDocumentId } of photos) {
    const file = await device.files.read(link);
    if (!file) continue;
    const atServer = listed.get(uniqueDocumentId)!;
    const path = usualSize(atServer, false);
    const smallPath = thumbnail(atServer, false);
    const hasThumbnail = ![path, atServer.link].includes(smallPath);
    const small = hasThumbnail && (await device.files.readThumbnail(link));
    // Stored before the photo, which lists would show if they found that alone.
    if (small) await tryStore(adopt(smallPath, new File([small], file.name, { type: small.type })));
    if (file.size < LARGEST_COPY) await tryStore(adopt(path, file));
  }
  await drop(({ link }) => photos.some((photo) => photo.link === link));
}

/**
 * For photos that the server lists under ids of its own: all that were sent before the list was read are in
 * it. Returns the store operations for the transaction that stores the list.
 */
export async function removeListedPhotos(
  of: readonly Numbered[],
  readAt: number,
): Promise<StoreOps> {
  const all = (await Promise.all(of.map(photosOf))).flat();
  const listed = new Set(
    all.flatMap(({ link, sentAt = Infinity }) => (sentAt <= readAt ? link : [])),
  );
  if (listed.size === 0) return [];
  for (const link of listed) await device.files.remove(link);
  return [changeAllOp((photos) => photos.filter(({ link }) => !listed.has(link)))];
}

/** Updates the pending photos when an upload was sent or deleted, in this window or another one. */
export function followUploads(): void {
  onQueue((news) => {
    if (!('photo' in news) || !news.photo) return;
    const { photo } = news;
    if (news.type === 'sent') void finishUpload(photo, Date.now());
    if (news.type === 'deleted') void drop(({ link }) => link === photo);
  });
}

/**
 * Removes pending photos that were sent more than a day ago. Marks those as sent whose uploads have left the
 * queue while the client was closed.
 */
export async function tidyPendingPhotos(): Promise<void> {
  // Read before the queue, so that a photo that is saved meanwhile isn't taken for sent.
  const known = new Set(Object.values(await pendingPhotos.read()).flat());
  if (known.size === 0) return;
  const calls = await Promise.all([getCalls(), getRefusedCalls()]);
  const needed = new Set(calls.flat().map(({ write }) => photoOf(write)));
  const done = new Set([...known].flatMap(({ link }) => (needed.has(link) ? [] : link)));
  await markSent(({ link }) => done.has(link), Date.now());
  // A time in the future counts as old, too: the phone's clock was set back.
  const isOld = ({ sentAt = Date.now() }: PendingPhoto) =>
    Math.abs(Date.now() - sentAt) > CONST.ONE_DAY;
  await drop((photo) => done.has(photo.link) && isOld(photo));
}

/** Marks a pending photo as sent. The file of any other photo isn't needed any more, and is deleted. */
async function finishUpload(photo: string, at: number): Promise<void> {
  const isPending = await isPendingOfAnybody(photo);
  await (isPending ? markSent(({ link }) => link === photo, at) : device.files.remove(photo));
}

/** Its author may have logged out since, or be in through another window while this one shows the log-in. */
async function isPendingOfAnybody(photo: string): Promise<boolean> {
  for await (const texts of storedUnder(KEY)) {
    if ([...texts.values()].some((text) => text.includes(JSON.stringify(photo)))) return true;
  }
  return false;
}

type Picks = (photo: PendingPhoto) => boolean;

async function markSent(picks: Picks, sentAt: number): Promise<void> {
  const mark = (photo: PendingPhoto) =>
    picks(photo) && !photo.sentAt ? { ...photo, sentAt } : photo;
  await tryStore(commit([changeAllOp((photos) => photos.map(mark))]));
}

/** Deletes the files first: a full disk has no room for the shorter list, which is then stored later. */
async function drop(picks: Picks): Promise<void> {
  const photos = Object.values(await pendingPhotos.read())
    .flat()
    .filter(picks);
  if (photos.length === 0) return;
  for (const { link } of photos) await device.files.remove(link);
  await tryStore(commit([changeAllOp((all) => all.filter((photo) => !picks(photo)))]));
}

/** The store operation that changes the pending photos of every record. */
function changeAllOp(
  change: (photos: readonly PendingPhoto[]) => readonly PendingPhoto[],
): StoreOp {
  return pendingPhotos.updateOp((photos) =>
    Object.fromEntries(
      Object.entries(photos)
        .map(([id, list]) => [id, change(list)] as const)
        .filter(([, list]) => list.length > 0),
    ),
  );
}
