/** For tests with a small disk: writes until hardly anything more fits. */
import { commit, keysUnder, remove, setKV } from '../core/store/store.ts';

const FILLER = 'filler ';

export async function fillDisk(): Promise<void> {
  for (let size = 50_000; size >= 100;) {
    await setKV(FILLER + crypto.randomUUID(), noise(size)).catch(() => (size /= 5));
  }
}

export async function makeRoom(): Promise<void> {
  await commit(remove((await keysUnder([FILLER])).flat()));
}

/** The database packs what repeats. */
const noise = (size: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(size)), (byte) =>
    String.fromCharCode(32 + (byte % 95)),
  ).join('');
