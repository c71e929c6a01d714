import { expect, test, vi } from 'vitest';
import { TABLES } from '../../../core/store/database.ts';
import { fillDisk, useSmallDisk } from '../../../testing/disk.ts';
import { provide } from '../../bridge.ts';
import { webServices } from '../services.ts';
import { Database } from './database.ts';

async function picture(width = 1600, height = 1200): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.fillRect(0, 0, width / 2, height);
  return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], 'photo.jpg');
}

async function sizeOf(thumbnail: Blob | undefined): Promise<[width: number, height: number]> {
  const { width, height } = await createImageBitmap(thumbnail!);
  return [width, height];
}

test('a picture has a small copy, which is made once and never stays behind', async () => {
  const name = crypto.randomUUID();
  const start = () => webServices({ database: name, tables: {} }).files;
  const left = () =>
    new Database(name, { thumbnails: {} }).transact(['thumbnails'], 'readonly', (transaction) =>
      transaction.objectStore('thumbnails').getAllKeys(),
    );
  const address = await start().write(await picture());
  expect(await sizeOf(await start().readThumbnail(address))).toEqual([240, 180]);

  const making = vi.spyOn(globalThis, 'createImageBitmap');
  const again = await start().readThumbnail(address);
  expect(making).not.toHaveBeenCalled();
  making.mockRestore();
  expect(await sizeOf(again)).toEqual([240, 180]);
  expect([...(await start().sizes('qordata/')).values()]).toEqual([(await picture()).size]);
  await start().write(await picture(), address);
  expect(await left()).toEqual([]);
  await start().readThumbnail(address);
  expect(await left()).toEqual([address]);
  await start().remove(address);
  expect(await left()).toEqual([]);

  const files = start();
  const other = await files.write(await picture());
  const make = createImageBitmap;
  vi.spyOn(globalThis, 'createImageBitmap').mockImplementationOnce(async (...of) => {
    await files.remove(other);
    return make(...(of as Parameters<typeof make>));
  });
  await files.readThumbnail(other);
  expect(await left()).toEqual([]);
});

test.each([
  [1, 4000],
  [4000, 500],
])('the small copy of a strip, %i x %i, is no larger or smaller than others', async (...size) => {
  const { files } = webServices({ database: crypto.randomUUID(), tables: {} });
  const address = await files.write(await picture(...size));
  expect(await sizeOf(await files.readThumbnail(address))).toEqual([240, 180]);
});

test('where the disk has no room for the small copy, it is shown all the same, and the picture stays', async () => {
  await useSmallDisk(300_000);
  const services = webServices({ database: crypto.randomUUID(), tables: TABLES });
  provide(services);
  const address = await services.files.write(await picture());
  await fillDisk();
  expect(await sizeOf(await services.files.readThumbnail(address))).toEqual([240, 180]);
  expect(await sizeOf(await services.files.read(address))).toEqual([1600, 1200]);
});
