/** Puts failures into words, so that the user hears why something could not be done. */
import { logError } from '../core/errors.ts';
import { LoadFailure, NoRoomForData } from '../core/reads/failure.ts';
import { RequestFailure, type Reason } from '../core/requests/failure.ts';
import { nalert } from './dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { CameraFailure, StorageFailure } from '../device/services.ts';

const REASONS: Readonly<Record<Reason, string>> = {
  offline: STRINGS.REQUIRES_NETWORK,
  timeout: STRINGS.REQUIRES_NETWORK,
  refused: STRINGS.BAD_RESPONSE,
  unreadable: STRINGS.BAD_RESPONSE,
  pending: STRINGS.FILTER_UNAVAILABLE,
  held: STRINGS.RELOAD_DATA_ONLINE,
  login: STRINGS.MUST_LOGIN,
  missing: STRINGS.BAD_RESPONSE,
  failed: STRINGS.BAD_RESPONSE,
};

const NO_PHOTO: Readonly<Record<CameraFailure['reason'], string>> = {
  'no camera': STRINGS.NO_CAMERA,
  'not allowed': STRINGS.NOT_ALLOWED_CAMERA,
  'in use': STRINGS.CAMERA_IN_USE,
  'no picture': STRINGS.NO_PICTURE,
  'too large': STRINGS.MAX_IMAGE_SIZE_ERROR,
};

/** Does what the user has asked for. If that fails, they are told why. */
export async function attempt(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    await tellFailure(error);
  }
}

/** Whether work was aborted, as when its user has turned to something else or logged out. */
export function isAbortError(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}

/** Also logs the error if it is a fault of the client. Work that was aborted is none. */
export async function tellFailure(error: unknown): Promise<void> {
  if (isAbortError(error)) return;
  const words = inWords(error);
  if (!words) logError(error);
  await nalert(words ?? STRINGS.ERROR_TRY_AGAIN);
}

/** Undefined for a fault of the client itself. */
export function inWords(error: unknown): string | undefined {
  if (error instanceof NoRoomForData) return STRINGS.NO_ROOM_FOR_DATA;
  if (error instanceof StorageFailure) {
    return error.reason === 'full' ? STRINGS.NOT_SAVED_FULL : STRINGS.NOT_SAVED_FAILED;
  }
  if (error instanceof CameraFailure) return NO_PHOTO[error.reason];
  if (error instanceof LoadFailure) return missing(error);
  return error instanceof RequestFailure ? REASONS[error.reason] : undefined;
}

function missing({ reason, subject }: LoadFailure): string {
  if (reason === 'offline') return STRINGS.CANT_ACCES + subject + STRINGS.CHECK_NETWORK_CONN;
  return (reason === 'unreadable' ? STRINGS.PROBLEM_ACCES : STRINGS.CANT_ACCES) + subject;
}
