/** For data that the client can do without when the disk is full. */
import { StorageFailure } from '../../device/services.ts';

/** False if the data couldn't be stored. */
export async function tryStore(storing: Promise<unknown>): Promise<boolean> {
  try {
    await storing;
    return true;
  } catch (error) {
    if (error instanceof StorageFailure) return false;
    throw error;
  }
}

/** Whether something failed because the disk is full. */
export function isStorageFull(error: unknown): error is StorageFailure {
  return error instanceof StorageFailure && error.reason === 'full';
}
