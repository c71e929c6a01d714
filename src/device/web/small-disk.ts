/** For tests: databases opened from now on, to the end of the test, share a disk with this much room. */
import { onTestFinished, vi } from 'vitest';

interface Buckets {
  open(name: string, options: { quota: number }): Promise<{ indexedDB: IDBFactory }>;
}

export async function useSmallDisk(bytes: number): Promise<void> {
  const { storageBuckets } = navigator as unknown as { storageBuckets: Buckets };
  const { indexedDB } = await storageBuckets.open(`disk-${Date.now()}`, { quota: bytes });
  vi.stubGlobal('indexedDB', indexedDB);
  onTestFinished(() => void vi.unstubAllGlobals());
}
