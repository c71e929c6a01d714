/**
 * A file that belongs to a record. The server has each photo in three sizes. Any other file can change under
 * the same address, so its change code is part of the request.
 */
import { flag, id, list, record, text } from '../core/text/decode.ts';

export type Attachment = ReturnType<typeof decodeAttachment>;

export function decodeAttachment(value: unknown) {
  const fields = record(value);
  return {
    /** Set by the phone that has uploaded the file; '' for others. */
    uniqueDocumentId: id(fields['uniqueDocumentId']),
    isPhoto: flag(fields['isPhoto']),
    isSignature: flag(fields['isSignature']),
    /** Addresses at the server or on this device, '' for none. */
    link: text(fields['link']),
    smallPhoto: text(fields['smallPhoto']),
    thumbPhoto: text(fields['thumbPhoto']),
    photoUrlFcode: id(fields['photoUrlFcode']),
    /** The caption of a photo or a signature. */
    notes: text(fields['notes']),
    filename: text(fields['filename']),
    dateAdded: text(fields['dateAdded']),
    /** Of a signature: the type of its picture, and the picture itself in Base64. */
    datapair: list(fields['datapair'], (part) => text(part)),
  } as const;
}

/** The name that the user sees. */
export function captionOf({ isPhoto, isSignature, notes, filename }: Attachment): string {
  if (isPhoto || isSignature) return notes || (isPhoto ? 'Photo' : 'Signature');
  return filename || 'Document';
}

/** The address with the file's change code. */
export function withCode(link: string, code: string): string {
  return Number(code) === 0 ? link : link.replace('.', `-fcode${code}-.`);
}

/** Photos never change. */
export function fullSize({ isPhoto, link, photoUrlFcode }: Attachment): string {
  return isPhoto ? link : withCode(link, photoUrlFcode);
}

/** The size that the user sees first. It is stored on the device for use without a network. */
export function usualSize(file: Attachment, isHighRes: boolean): string {
  return (file.isPhoto && !isHighRes && file.smallPhoto) || fullSize(file);
}

/** The size for lists. Only photos have one. */
export function thumbnail(file: Attachment, isHighRes: boolean): string {
  return file.isPhoto ? file.thumbPhoto || usualSize(file, isHighRes) : '';
}

/** All sizes that are stored on the device in advance. */
export function usualPaths(file: Attachment, isHighRes: boolean): readonly string[] {
  return [thumbnail(file, isHighRes), usualSize(file, isHighRes)];
}
