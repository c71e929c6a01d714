import { expect, test } from 'vitest';
import { webServices } from '../services.ts';

const database = crypto.randomUUID();
const start = () => webServices({ database, tables: {} });

test('files are found under their address after a restart, also two of the same name', async () => {
  const write = (text: string) =>
    start().files.write(new File([text], 'image.jpg', { type: 'image/jpeg' }));
  const [first, second] = [await write('first'), await write('second')];
  const file = await start().files.read(first);
  expect([file?.name, file?.type, await file?.text()]).toEqual([
    'image.jpg',
    'image/jpeg',
    'first',
  ]);
  await start().files.remove(first);
  expect(await start().files.read(first)).toBeUndefined();
  expect(await (await start().files.read(second))?.text()).toBe('second');
});

test('what is kept is told among hundreds of files, however far apart it lies', async () => {
  const { files } = start();
  const address = (index: number) => `many/${1000 + index}`;
  const file = new File(['one'], 'one.txt');
  await Promise.all(Array.from({ length: 600 }, (_, index) => files.write(file, address(index))));
  await files.remove(address(400));
  const asked = [599, 400, 0, 401, 700].map(address);
  expect(await files.have(asked)).toEqual([true, false, true, true, false]);
  expect((await files.sizes('many/')).size).toBe(599);
});

test('the sizes of files are known without reading them', async () => {
  const { files } = start();
  await files.write(new File(['new'], 'new.jpg'), 'copy/new');
  await files.write(new File(['larger'], 'old.jpg'), 'copy/old');
  expect([...(await files.sizes('copy/'))]).toEqual([
    ['copy/new', 3],
    ['copy/old', 6],
  ]);
});
