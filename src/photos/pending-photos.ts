/**
 * Photos taken on this device that the server doesn't list yet: they stand with the files of their
 * record from the moment they are saved. Each goes when the server lists it, or a day after it was
 * sent, or with an upload that the user deletes; its file stays as long as the upload may need it.
 */
import { getCalls, getRefusedCalls, onQueue, type RefusedChange } from '../core/queue/queue.ts';
import { photoOf } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit, type StoreOp, type StoreOps } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { record } from '../core/text/decode.ts';
import { exec } from '../device/bridge.ts';
import { decodeAttachment, usualSize, type Attachment } from './attachment.ts';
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

const A_DAY = 24 * 60 * 60 * 1000;
/** In bytes, what a camera's photo never reaches; of a larger one the server's own copy is better. */
const LIGHT = 1_000_000;

/** Under the ids that the records had when the photos were taken. */
const pendingPhotos = new Stored<ByRecord>(
  () => `lowPendingPhotos${getPMO().id}`,
  (json) => record(json) as ByRecord,
  {},
);

/** Where the photos are kept: whatever changes there changes the files of some record. */
export const pendingPhotosKey = () => pendingPhotos.key;

interface Numbered {
  /** Of a part of a record, such as an answer, its own id. */
  readonly serviceRequestId: string;
  /** The placeholder under which a phone created it, '' for others. */
  readonly externalMapping: string;
  /** For a kind of record that is numbered by itself: a machine may have the number of a work order. */
  readonly numberedAs?: string;
}

export interface RecordWithFiles extends Numbered {
  readonly documents: readonly unknown[];
}

/** A step for the transaction that queues the uploads. */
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

/** A file of a record, or a photo on its way there. */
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
  // It lets go of what the server lists while the screen shows the rest.
  void letGo(
    pending.filter(({ uniqueDocumentId: id, sentAt }) => sentAt && byId.has(id)),
    byId,
  );
  return [
    ...listed,
    ...pending.filter(({ uniqueDocumentId }) => !byId.has(uniqueDocumentId)).map(fileOf),
  ];
}

/** A photo as it stands among the files. */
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
  const noes = new Map(refused.map((change) => [photoOf(change.write), change]));
  return files.map((file) => {
    const no = noes.get(file.link);
    return no ? { ...file, refused: no } : file;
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

/** The server's copy may be far away when the user is back in the basement: theirs takes its place. */
async function letGo(
  photos: readonly PendingPhoto[],
  listed: ReadonlyMap<string, Attachment>,
): Promise<void> {
  for (const { link, uniqueDocumentId } of photos) {
    const file = await exec('Files', 'read', [link]);
    const path = usualSize(listed.get(uniqueDocumentId)!, false);
    if (file && file.size < LIGHT) await tryStore(adopt(path, file));
  }
  await drop(({ link }) => photos.some((photo) => photo.link === link));
}

/**
 * For photos that the server lists under ids of its own: those that it had when the list was read are in
 * it. Answers the steps for the transaction that stores the list.
 */
export async function letGoOfListed(of: readonly Numbered[], readAt: number): Promise<StoreOps> {
  const all = (await Promise.all(of.map(photosOf))).flat();
  const listed = new Set(
    all.flatMap(({ link, sentAt = Infinity }) => (sentAt <= readAt ? link : [])),
  );
  if (listed.size === 0) return [];
  for (const link of listed) await exec('Files', 'remove', [link]);
  return [change((photos) => photos.filter(({ link }) => !listed.has(link)))];
}

/** Follows the uploads, in every window. */
export function followUploads(): void {
  onQueue((news) => {
    if (!('photo' in news) || !news.photo) return;
    const { photo } = news;
    if (news.type === 'sent') void letSentGo(photo, Date.now());
    if (news.type === 'deleted') void drop(({ link }) => link === photo);
  });
}

/** Lets go of those that were sent long ago, and finds out what happened while nobody followed. */
export async function tidyPendingPhotos(): Promise<void> {
  // Read before the queue: a photo that is saved meanwhile is no concern of this.
  const known = new Set(Object.values(await pendingPhotos.read()).flat());
  if (known.size === 0) return;
  const calls = await Promise.all([getCalls(), getRefusedCalls()]);
  const needed = new Set(calls.flat().map(({ write }) => photoOf(write)));
  const done = new Set([...known].flatMap(({ link }) => (needed.has(link) ? [] : link)));
  await markSent(({ link }) => done.has(link), Date.now());
  // Also where the phone's time was set back since.
  const isOld = ({ sentAt = Date.now() }: PendingPhoto) => Math.abs(Date.now() - sentAt) > A_DAY;
  await drop((photo) => done.has(photo.link) && isOld(photo));
}

/** Whoever keeps no copy of a photo needs it no more. */
async function letSentGo(photo: string, at: number): Promise<void> {
  const isKept = Object.values(await pendingPhotos.read())
    .flat()
    .some(({ link }) => link === photo);
  await (isKept ? markSent(({ link }) => link === photo, at) : exec('Files', 'remove', [photo]));
}

type Picks = (photo: PendingPhoto) => boolean;

async function markSent(picks: Picks, sentAt: number): Promise<void> {
  const mark = (photo: PendingPhoto) =>
    picks(photo) && !photo.sentAt ? { ...photo, sentAt } : photo;
  await tryStore(commit([change((photos) => photos.map(mark))]));
}

/** The bytes go first: on a full disk nothing else could be stored, and the list stays for another time. */
async function drop(picks: Picks): Promise<void> {
  const photos = Object.values(await pendingPhotos.read())
    .flat()
    .filter(picks);
  if (photos.length === 0) return;
  for (const { link } of photos) await exec('Files', 'remove', [link]);
  await tryStore(commit([change((all) => all.filter((photo) => !picks(photo)))]));
}

/** The step that changes the photos of every record. */
function change(change: (photos: readonly PendingPhoto[]) => readonly PendingPhoto[]): StoreOp {
  return pendingPhotos.updateOp((photos) =>
    Object.fromEntries(
      Object.entries(photos)
        .map(([id, list]) => [id, change(list)] as const)
        .filter(([, list]) => list.length > 0),
    ),
  );
}
