/**
 * Photos taken on this device that the server doesn't list yet, so that they are seen beside the
 * record's documents at once. One is kept in the same transaction as its upload, and goes when the
 * server lists it or when the user deletes the upload.
 */
import { record } from '../text/decode.ts';
import { commit, type Step } from '../store/store.ts';
import { Stored } from '../store/stored.ts';

/** Drawn like any document of the record. */
export interface PendingPhoto {
  readonly title: string;
  readonly notes: string;
  readonly isPhoto: true;
  /** The photo's address on this device, three times. */
  readonly link: string;
  readonly smallPhoto: string;
  readonly thumbPhoto: string;
  /** Shown until the file is ready. */
  readonly tempPhoto?: string;
  readonly dateAdded: string;
  readonly isInProgress: true;
  readonly doid: string;
  /** Sent with the upload; the server lists the document under the same id. */
  readonly uniqueDocumentId: string;
  /** Where a photo was taken, if that is known. */
  readonly implLatitude?: string;
  readonly implLongetude?: string;
}

type ByRecord = Readonly<Record<string, readonly PendingPhoto[]>>;

const pendingPhotos = new Stored<ByRecord>(
  'lowPendingPhotos',
  (json) => record(json) as ByRecord,
  {},
);

/** A step for the transaction that queues the upload. */
export function logPendingPhoto(recordId: string, photo: PendingPhoto): Step {
  return pendingPhotos.step((photos) => ({
    ...photos,
    [recordId]: [...(photos[recordId] ?? []), photo],
  }));
}

/** A step for the transaction that removes photos: those whose id is one of these. */
export function dropPendingPhotos(uniqueDocumentIds: ReadonlySet<string>): Step {
  return pendingPhotos.step((photos) => {
    const left = Object.entries(photos).map(
      ([recordId, list]) =>
        [recordId, list.filter((photo) => !uniqueDocumentIds.has(photo.uniqueDocumentId))] as const,
    );
    return Object.fromEntries(left.filter(([, list]) => list.length > 0));
  });
}

/**
 * The record's documents and after them its pending photos, in the order in which they were taken.
 * A record made on this device goes by its placeholder and, later, by the server's id: give both.
 */
export async function insertPendingPhotos<Document extends { readonly uniqueDocumentId: string }>(
  recordIds: readonly string[],
  documents: readonly Document[],
): Promise<(Document | PendingPhoto)[]> {
  const photos = await pendingPhotos.read();
  const listed = new Set(documents.map(({ uniqueDocumentId }) => uniqueDocumentId));
  const own = [...new Set(recordIds)].flatMap((recordId) => photos[recordId] ?? []);
  const pending = own.filter((photo) => !listed.has(photo.uniqueDocumentId));
  if (pending.length < own.length) await commit([dropPendingPhotos(listed)]);
  return [...documents, ...pending];
}
