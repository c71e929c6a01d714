import { expect, test } from 'vitest';
import { webServices } from '../services.ts';

const database = crypto.randomUUID();
const start = () => webServices({ database, tables: {} });

test('files are found under their address after a restart, also two of the same name', async () => {
  const write = (text: string) =>
    start().Files.write(new File([text], 'image.jpg', { type: 'image/jpeg' }));
  const [first, second] = [await write('first'), await write('second')];
  const file = await start().Files.read(first);
  expect([file?.name, file?.type, await file?.text()]).toEqual([
    'image.jpg',
    'image/jpeg',
    'first',
  ]);
  await start().Files.remove(first);
  expect(await start().Files.read(first)).toBeUndefined();
  expect(await (await start().Files.read(second))?.text()).toBe('second');
});
