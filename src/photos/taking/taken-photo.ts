/** A photo that the user has taken but not saved yet: it is stored as a draft. */
import type { StoreOps } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
import { lastPosition } from '../../records/position/position.ts';
import type { NewPhoto } from '../upload.ts';

export interface TakenPhoto {
  /** Its address on this device. */
  readonly address: string;
  readonly comment: string;
  /** Whether tenants see it. */
  readonly isPublic: boolean;
  /** Taken just now, not chosen from the library. */
  readonly isFromCamera: boolean;
}

export const NO_PHOTO: TakenPhoto = {
  address: '',
  comment: '',
  isPublic: false,
  isFromCamera: false,
};

/** Saves a photo, together with the store operations in `alongside`. */
export type KeepPhoto = (photo: NewPhoto, alongside: StoreOps) => Promise<unknown>;

/** Saves the photo with `keep`, and removes its draft. */
export async function keepTaken(
  unsaved: Draft<TakenPhoto>,
  picture: File,
  keep: KeepPhoto,
): Promise<void> {
  // Its file is missing if the disk was full, or if another window has discarded the new record.
  const [isKept] = await device.files.have([unsaved.value.address]);
  if (!isKept) unsaved.change({ address: await device.files.write(picture) });
  const { isFromCamera, comment, ...photo } = unsaved.value;
  // A photo from the library may have been taken anywhere.
  const position = isFromCamera ? lastPosition() : undefined;
  await keep({ ...photo, comment: comment.trim(), position }, [unsaved.removal]);
  await unsaved.discard();
}

/** Deletes these photos, and the draft under this key with its photo. */
export async function forgetTaken(draftKey: string, photos: readonly string[] = []): Promise<void> {
  const unsaved = await draft(draftKey, NO_PHOTO, AbortSignal.abort());
  const { address } = unsaved.value;
  await unsaved.discard();
  for (const photo of [...photos, address]) await device.files.remove(photo);
}
