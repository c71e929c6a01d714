import { expect, onTestFinished, test, vi } from 'vitest';
import { setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { TABLES } from '../../core/store/database.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { device, provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { startClient } from '../../testing/client.ts';
import { fillDisk, useSmallDisk } from '../../testing/disk.ts';
import { bring } from './bring.ts';
import { evictCopies, evictByPriority } from './copies.ts';
import { getFile, keptPaths } from './server-files.ts';

/** Noise: the database packs what repeats. */
function photo(size: number): File {
  const bytes = new Uint8Array(size);
  for (let from = 0; from < size; from += 65_536) {
    crypto.getRandomValues(bytes.subarray(from, from + 65_536));
  }
  return new File([bytes], 'photo.jpg', { type: 'image/jpeg' });
}

async function come(userId: number): Promise<void> {
  await setPMO({ userId, endpoint: 'server.example' });
  beginStay();
}

test('on a full disk copies make way for what the user saves, and nothing else does', async () => {
  await useSmallDisk(3_000_000);
  await startClient({ server: () => photo(500_000) });
  await setKV('record', 'valve');
  const unsent = await device.files.write(photo(500_000));
  await getFile('/1.jpg');
  await getFile('/2.jpg');
  await fillDisk();
  await expect(device.files.write(photo(500_000))).rejects.toThrow();

  device.storage.onFull(evictCopies);
  const taken = await device.files.write(photo(500_000));
  await setKV('comment', 'x'.repeat(100_000));
  expect(await device.files.have([unsent, taken])).toEqual([true, true]);
  expect(await getKV('record')).toBe('valve');
  expect(await keptPaths()).toEqual([]);
  // When no copy is left, the user hears of it.
  await expect(device.files.write(photo(3_000_000))).rejects.toMatchObject({
    reason: 'full',
  });
});

test('the first copy without room ends the fetching for a day', async () => {
  await useSmallDisk(2_000_000);
  const asked: string[] = [];
  await startClient({
    server(_, url) {
      asked.push(url);
      return photo(500_000);
    },
  });
  const paths = Array.from({ length: 20 }, (_, index) => `/${index}.jpg`);
  const { signal } = new AbortController();
  await bring(paths, signal);
  const first = asked.length;
  expect(first).toBeLessThan(10);
  await bring(paths, signal);
  expect(asked).toHaveLength(first);
  // What the user asks for comes all the same.
  expect((await getFile('/19.jpg')).size).toBe(500_000);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 25 * 60 * 60 * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  await bring(paths, signal);
  expect(asked.length).toBeGreaterThan(first + 1);
});

test('a file that is too large for the budget is fetched once, not at every look', async () => {
  const asked: string[] = [];
  await startClient({
    server(_, url) {
      asked.push(url);
      return photo(51_000_000);
    },
  });
  const { signal } = new AbortController();
  await bring(['/manual.pdf'], signal);
  await bring(['/manual.pdf'], signal);
  expect(asked).toHaveLength(1);
  expect(await keptPaths()).toEqual([]);
});

test('where the budget is used up, what matters less makes way, and a former user’s first', async () => {
  const database = crypto.randomUUID();
  await startClient({ session: { userId: 8 }, server: () => photo(10), database });
  const { files } = webServices({ database, tables: TABLES });
  provide({
    files: {
      ...files,
      sizes: async (beginning) =>
        new Map([...(await files.sizes(beginning))].map(([address]) => [address, 14_000_000])),
    },
  });
  await getFile('/theirs.jpg');
  await come(7);
  await getFile('/1.jpg');
  await getFile('/2.jpg');

  let hasRoom = await evictByPriority(['/0.jpg', '/1.jpg', '/2.jpg']);
  expect(await hasRoom('/0.jpg')).toBe(true);
  expect((await files.sizes('cache-')).size).toBe(2);
  expect(await keptPaths()).toEqual(['/1.jpg', '/2.jpg']);

  await getFile('/0.jpg');
  hasRoom = await evictByPriority(['/0.jpg', '/new.jpg', '/1.jpg', '/2.jpg', '/last.jpg']);
  expect(await hasRoom('/last.jpg')).toBe(false);
  expect(await keptPaths()).toEqual(['/0.jpg', '/1.jpg', '/2.jpg']);
  expect(await hasRoom('/new.jpg')).toBe(true);
  expect(await keptPaths()).toEqual(['/0.jpg', '/1.jpg']);
});
