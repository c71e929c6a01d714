/** A photo that the user has taken: a draft until it is kept where it belongs. */
import type { StoreOps } from '../../core/store/store.ts';
import { exec } from '../../device/bridge.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
import { lastPosition } from '../../records/position/position.ts';
import type { NewPhoto } from '../upload.ts';

/** With what they say of it. */
export interface TakenPhoto {
  /** Its address on this device. */
  readonly address: string;
  readonly comment: string;
  /** Whether tenants see it. */
  readonly isPublic: boolean;
  /** Taken now, and not chosen from the library. */
  readonly isFromCamera: boolean;
}

export const NO_PHOTO: TakenPhoto = {
  address: '',
  comment: '',
  isPublic: false,
  isFromCamera: false,
};

/** Keeps a photo for good, and the steps in the same transaction. */
export type KeepPhoto = (photo: NewPhoto, alongside: StoreOps) => Promise<unknown>;

/** Hands it over to whom it is for. */
export async function keepTaken(
  unsaved: Draft<TakenPhoto>,
  picture: File,
  keep: KeepPhoto,
): Promise<void> {
  // There may have been no room for it, or another window has given up what it is for.
  const [isKept] = await exec('Files', 'have', [[unsaved.value.address]]);
  if (!isKept) unsaved.change({ address: await exec('Files', 'write', [picture]) });
  const { isFromCamera, comment, ...photo } = unsaved.value;
  // One from the library may have been taken anywhere.
  const position = isFromCamera ? lastPosition() : undefined;
  await keep({ ...photo, comment: comment.trim(), position }, [unsaved.removal]);
  await unsaved.discard();
}

/** Removes photos that nobody wants any more, and the one that waits under this key. */
export async function forgetTaken(draftKey: string, photos: readonly string[] = []): Promise<void> {
  const unsaved = await draft(draftKey, NO_PHOTO, AbortSignal.abort());
  const { address } = unsaved.value;
  await unsaved.discard();
  for (const photo of [...photos, address]) await exec('Files', 'remove', [photo]);
}
