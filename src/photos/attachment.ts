/**
 * A file that belongs to a record. Of a photo the server has three sizes; any other file can change
 * under its address, and is asked for together with the code of what it is now.
 */
import { flag, id, list, record, text } from '../core/text/decode.ts';

export type Attachment = ReturnType<typeof decodeAttachment>;

export function decodeAttachment(value: unknown) {
  const fields = record(value);
  return {
    /** A phone has given it to the file that it has sent; '' for others. */
    uniqueDocumentId: id(fields['uniqueDocumentId']),
    isPhoto: flag(fields['isPhoto']),
    isSignature: flag(fields['isSignature']),
    /** Addresses at the server or on this device, '' for none. */
    link: text(fields['link']),
    smallPhoto: text(fields['smallPhoto']),
    thumbPhoto: text(fields['thumbPhoto']),
    photoUrlFcode: id(fields['photoUrlFcode']),
    /** What is said of a photo or a signature. */
    notes: text(fields['notes']),
    filename: text(fields['filename']),
    dateAdded: text(fields['dateAdded']),
    /** Of a signature: the type of its picture, and the picture itself in Base64. */
    datapair: list(fields['datapair'], (part) => text(part)),
  } as const;
}

/** How it is called wherever it is shown. */
export function captionOf({ isPhoto, isSignature, notes, filename }: Attachment): string {
  if (isPhoto || isSignature) return notes || (isPhoto ? 'Photo' : 'Signature');
  return filename || 'Document';
}

/** The address of a file as it is now. */
export function withCode(link: string, code: string): string {
  return Number(code) === 0 ? link : link.replace('.', `-fcode${code}-.`);
}

/** Photos never change. */
export function fullSize({ isPhoto, link, photoUrlFcode }: Attachment): string {
  return isPhoto ? link : withCode(link, photoUrlFcode);
}

/** What the user gets to see first, and finds on the device without a network. */
export function usualSize(file: Attachment, isHighRes: boolean): string {
  return (file.isPhoto && !isHighRes && file.smallPhoto) || fullSize(file);
}

/** Small enough to stand in a list. Only photos have one. */
export function thumbnail(file: Attachment, isHighRes: boolean): string {
  return file.isPhoto ? file.thumbPhoto || usualSize(file, isHighRes) : '';
}

/** What the user sees of it without asking for more. */
export function usualPaths(file: Attachment, isHighRes: boolean): readonly string[] {
  return [thumbnail(file, isHighRes), usualSize(file, isHighRes)];
}
