/** For tests on a device with a small disk. */
import { onTestFinished, vi } from 'vitest';
import { commit, keysUnder, remove, setKV } from '../core/store/store.ts';

interface Buckets {
  open(name: string, options: { quota: number }): Promise<{ indexedDB: IDBFactory }>;
}

/** Databases opened from now on, to the end of the test, share a disk with this much room. */
export async function useSmallDisk(bytes: number): Promise<void> {
  const { storageBuckets } = navigator as unknown as { storageBuckets: Buckets };
  const { indexedDB } = await storageBuckets.open(`disk-${Date.now()}`, { quota: bytes });
  vi.stubGlobal('indexedDB', indexedDB);
  onTestFinished(() => void vi.unstubAllGlobals());
}

const FILLER = 'filler ';

/** Writes until hardly anything more fits. */
export async function fillDisk(): Promise<void> {
  for (let size = 50_000; size >= 100;) {
    await setKV(FILLER + crypto.randomUUID(), noise(size)).catch(() => (size /= 5));
  }
}

export async function makeRoom(): Promise<void> {
  await commit(remove((await keysUnder([FILLER])).flat()));
}

/** Random, since the database compresses what repeats. */
const noise = (size: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(size)), (byte) =>
    String.fromCharCode(32 + (byte % 95)),
  ).join('');
