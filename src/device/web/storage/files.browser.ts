import { expect, test } from 'vitest';
import { webServices } from '../services.ts';
import { Database } from './database.ts';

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

test('the sizes of files are known, also of those that an earlier version has kept without them', async () => {
  const older = crypto.randomUUID();
  const before = new Database(older, { files: {} });
  const file = { name: 'old.jpg', type: 'image/jpeg', bytes: new ArrayBuffer(300) };
  await before.transact(['files'], 'readwrite', (transaction) =>
    transaction.objectStore('files').put(file, 'copy/old'),
  );
  const { files } = webServices({ database: older, tables: {} });
  await files.write(new File(['new'], 'new.jpg'), 'copy/new');
  for (const _ of ['measured', 'known']) {
    expect([...(await files.sizes('copy/'))]).toEqual([
      ['copy/new', 3],
      ['copy/old', 300],
    ]);
  }
});
