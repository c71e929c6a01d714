/** For data that the client can do without when the disk is full. */
import { StorageFailure } from '../../device/services.ts';
import { pollUntilAborted } from '../poll-until-aborted.ts';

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

/** Retries on a full disk until `store` says that there was room, or until the signal aborts. */
export async function retryStoring(
  store: () => Promise<boolean>,
  signal: AbortSignal,
): Promise<void> {
  if (signal.aborted) return;
  const stored = new AbortController();
  const over = AbortSignal.any([signal, stored.signal]);
  const ended = new Promise((resolve) => over.addEventListener('abort', resolve));
  pollUntilAborted(async () => {
    if (await store()) stored.abort();
  }, over);
  await ended;
}

/** Whether something failed because the disk is full. */
export function isStorageFull(error: unknown): error is StorageFailure {
  return error instanceof StorageFailure && error.reason === 'full';
}
