/** On a full disk the client goes on without what it can do without. */
import { StorageFailure } from '../../device/services.ts';

/** Whether it was kept. */
export async function tryStore(keeping: Promise<unknown>): Promise<boolean> {
  try {
    await keeping;
    return true;
  } catch (error) {
    if (error instanceof StorageFailure) return false;
    throw error;
  }
}

/** Whether the device has no room for it. */
export function isStorageFull(error: unknown): error is StorageFailure {
  return error instanceof StorageFailure && error.reason === 'full';
}
