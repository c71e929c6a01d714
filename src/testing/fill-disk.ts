/** For tests with a small disk: writes until hardly anything more fits. */
import { setKV } from '../core/store/store.ts';

export async function fillDisk(): Promise<void> {
  for (let size = 50_000; size >= 100;) {
    await setKV(`filler ${crypto.randomUUID()}`, noise(size)).catch(() => (size /= 5));
  }
}

/** The database packs what repeats. */
const noise = (size: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(size)), (byte) =>
    String.fromCharCode(32 + (byte % 95)),
  ).join('');
