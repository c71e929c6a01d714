/**
 * What the server is told of new photos, and what stands for them here until it lists them. Both go
 * into one transaction, with whatever else belongs together:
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

/** `of` is what they belong to: the record itself, or a part of it that has files of its own. */
export async function uploadPhotos<T extends Editable>(
  record: RecordWithFiles,
  photos: readonly NewPhoto[],
  of = record,
): Promise<Upload<T>> {
  const { serviceRequestId: recordId } = record;
  const taken = new Set(
    [...of.documents.map(decodeAttachment), ...(await photosOf(of))].map(
      ({ uniqueDocumentId }) => uniqueDocumentId,
    ),
  );
  const at = new Date();
  const all = photos.map((photo) => {
    const id = drawId(recordId, taken);
    taken.add(id);
    const title = titleOf(recordId, at);
    return { write: writeOf<T>(photo, id, title), pending: pendingOf(photo, id, title, at) };
  });
  return {
    writes: all.map(({ write }) => write),
    alongside: [
      logPendingPhotos(
        of,
        all.map(({ pending }) => pending),
      ),
    ],
  };
}

/** So many digits that two phones, which don't know each other's, hardly ever draw the same. */
const DIGITS = 9;
/** With more in all, an id that the server lists as a number would come back as another one. */
const MOST_DIGITS = 15;

/** An id for a new file: its record's id and a number, but none of those that are `taken`. */
export function drawId(recordId: string, taken: ReadonlySet<string> = new Set()): string {
  const room = isPlaceholder(recordId) ? DIGITS : MOST_DIGITS - recordId.length;
  const id = recordId + Math.floor(Math.random() * 10 ** Math.min(DIGITS, Math.max(room, 3)));
  return taken.has(id) ? drawId(recordId, taken) : id;
}

/** A placeholder would tell nobody anything. */
function titleOf(recordId: string, at: Date): string {
  const when = `${formatDate(at)} : ${formatTime(at)}`;
  return isPlaceholder(recordId) ? when : `${recordId} : ${when}`;
}

function writeOf<T extends Editable>(
  { address, comment, isPublic, position }: NewPhoto,
  id: string,
  title: string,
): Write<T> {
  const where = position && { latitude: position.latitude, longitude: position.longitude };
  const whereInWords = where
    ? `, geolocation coordinates [${where.latitude},${where.longitude}]`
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
      ...where,
      uniqueDocumentId: id,
    },
    touches: addition('photo'),
    formValues: [
      [STRINGS.PHOTO_COMMENT, comment],
      [STRINGS.PHOTO_FOR_TENANT, isPublic ? 'Yes' : ''],
    ],
    enclosed: { photo: address },
    pending: `Document ${comment} pending${whereInWords}`,
  };
}

/** It stands among the files of what it belongs to until the server lists it. */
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
