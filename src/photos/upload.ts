/**
 * Prepares the upload of new photos: the writes for the queue, and the pending photos that are shown until
 * the server lists them. Save both in one transaction:
 *
 *     const { writes, alongside } = await uploadPhotos(order, [photo]);
 *     await save(writes, alongside);
 */
import { addition } from '../core/queue/touched-parts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import type { StoreOps } from '../core/store/store.ts';
import { dateToQor, formatDate, formatTime } from '../core/text/dates.ts';
import type { Coordinates } from '../device/services.ts';
import { isPlaceholder } from '../records/reference.ts';
import type { Editable, Write } from '../records/save.ts';
import { decodeAttachment } from './attachment.ts';
import {
  logPendingPhotos,
  photosOf,
  type PendingPhoto,
  type RecordWithFiles,
} from './pending-photos.ts';

/** A photo that the user has taken or chosen. */
export interface NewPhoto {
  /** Its address on this device. */
  readonly address: string;
  readonly comment: string;
  /** Whether tenants see it. */
  readonly isPublic: boolean;
  /** Where it was taken, if that is known. */
  readonly position?: Coordinates | undefined;
}

export interface Upload<T extends Editable> {
  /** In the order of the photos. */
  readonly writes: readonly Write<T>[];
  readonly alongside: StoreOps;
}

/** `of` is the record itself, or a part of it that has files of its own, such as an answer. */
export async function uploadPhotos<T extends Editable>(
  record: RecordWithFiles,
  photos: readonly NewPhoto[],
  of = record,
): Promise<Upload<T>> {
  const { serviceRequestId: recordId } = record;
  const usedIds = new Set(
    [...of.documents.map(decodeAttachment), ...(await photosOf(of))].map(
      ({ uniqueDocumentId }) => uniqueDocumentId,
    ),
  );
  const at = new Date();
  const uploads = photos.map((photo) => {
    const id = drawId(recordId, usedIds);
    usedIds.add(id);
    const title = titleOf(recordId, at);
    return { write: writeOf<T>(photo, id, title), pending: pendingOf(photo, id, title, at) };
  });
  return {
    writes: uploads.map(({ write }) => write),
    alongside: [
      logPendingPhotos(
        of,
        uploads.map(({ pending }) => pending),
      ),
    ],
  };
}

/** Enough that two phones hardly ever draw the same number, since neither knows the other's. */
const DIGITS = 9;
/** Of the whole id. The server may list it as a number, and longer ones lose digits in JavaScript. */
const MOST_DIGITS = 15;

/** An id for a new file, which none of the others has: its record's id followed by a random number. */
export function drawId(recordId: string, usedIds: ReadonlySet<string> = new Set()): string {
  const room = isPlaceholder(recordId) ? DIGITS : MOST_DIGITS - recordId.length;
  const id = recordId + Math.floor(Math.random() * 10 ** Math.min(DIGITS, Math.max(room, 3)));
  return usedIds.has(id) ? drawId(recordId, usedIds) : id;
}

/** Without a placeholder id, since it means nothing to people. */
function titleOf(recordId: string, at: Date): string {
  const when = `${formatDate(at)} : ${formatTime(at)}`;
  return isPlaceholder(recordId) ? when : `${recordId} : ${when}`;
}

function writeOf<T extends Editable>(
  { address, comment, isPublic, position }: NewPhoto,
  id: string,
  title: string,
): Write<T> {
  const coordinates = position && { latitude: position.latitude, longitude: position.longitude };
  const coordinatesInWords = coordinates
    ? `, geolocation coordinates [${coordinates.latitude},${coordinates.longitude}]`
    : '';
  return {
    parameters: {
      fsbmt: 'AddDocument',
      md: 'e',
      submitAttach: 'true',
      dotyp: 'SERVICE_REQUEST',
      qorBT: 'I',
      dfiletype: 'upload',
      doid: id,
      dtitle: title,
      phototyp: 'T',
      ...(isPublic && { dprtof: 'WOTenDisp' }),
      ...(comment && { usrcmt: comment }),
      ...coordinates,
      uniqueDocumentId: id,
    },
    touches: addition('photo'),
    formValues: [
      [STRINGS.PHOTO_COMMENT, comment],
      [STRINGS.PHOTO_FOR_TENANT, isPublic ? 'Yes' : ''],
    ],
    enclosed: { photo: address },
    pending: `Document ${comment} pending${coordinatesInWords}`,
  };
}

/** The pending photo that is shown until the server lists the uploaded one. */
export function pendingOf(
  { address, comment, position }: Omit<NewPhoto, 'isPublic'>,
  id: string,
  title: string,
  at: Date,
): PendingPhoto {
  return {
    title,
    notes: comment || `new_photo_${formatDate(at)}`,
    isPhoto: true,
    link: address,
    smallPhoto: address,
    thumbPhoto: address,
    dateAdded: dateToQor(at),
    isInProgress: true,
    doid: id,
    uniqueDocumentId: id,
    implLatitude: String(position?.latitude ?? ''),
    implLongetude: String(position?.longitude ?? ''),
  };
}
