import { expect, test } from 'vitest';
import { getPMO, setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { startClient } from '../../testing/client.ts';
import { getFile, keptPaths, removeFile } from './server-files.ts';

const picture = (content: string) => new Blob([content], { type: 'image/jpeg' });
const read = async (path: string) => (await getFile(path)).text();

test('a file is fetched once, whoever asks, and stays without a network', async () => {
  const asked: string[] = [];
  let online = true;
  await startClient({
    server(_, url) {
      asked.push(new URL(url).pathname);
      return online ? picture(url) : undefined;
    },
  });
  const [first, ...others] = await Promise.all([
    read('/a/1.jpg'),
    read('/a/1.jpg'),
    read('/a/1.jpg'),
  ]);
  expect(others).toEqual([first, first]);
  // Their addresses end alike.
  expect(await read('/b/a/1.jpg')).not.toBe(first);
  online = false;
  expect(await read('/a/1.jpg')).toBe(first);
  expect(asked).toEqual(['/a/1.jpg', '/b/a/1.jpg']);
  await expect(read('/a/2.jpg')).rejects.toMatchObject({ reason: 'offline' });
});

test('a file that has changed is fetched anew, without its code', async () => {
  let content = 'old';
  await startClient({ server: (_, url) => (url.endsWith('/1.pdf') ? picture(content) : 404) });
  expect(await read('/1-fcode7-.pdf')).toBe('old');
  content = 'new';
  expect(await read('/1-fcode7-.pdf')).toBe('old');
  expect(await read('/1-fcode8-.pdf')).toBe('new');
});

test.each([
  ['a log-in page', new Blob(['<html>'], { type: 'text/html' })],
  ['a refusal', new Blob(['{"success":false}'], { type: 'application/json' })],
  ['a few words', new Blob(['Try later'], { type: 'text/plain' })],
  ['nothing', picture('')],
  ['an error', 500],
])('%s in the place of a photo is not kept', async (_, answer) => {
  const answers: unknown[] = [answer, picture('photo')];
  await startClient({ server: () => answers.shift() });
  await expect(read('/1.jpg')).rejects.toThrow();
  expect(await read('/1.jpg')).toBe('photo');
});

test('each user has files of their own', async () => {
  await startClient({ session: { userId: 7 }, server: () => picture('photo') });
  await read('/1.jpg');
  const come = async (userId: number) => {
    await setPMO({ userId, endpoint: 'server.example' });
    beginStay();
  };
  await come(8);
  await read('/1.jpg');
  await read('/2.jpg');
  await removeFile('/1.jpg');
  expect(await keptPaths()).toEqual(['/2.jpg']);
  await come(7);
  expect(await keptPaths()).toEqual(['/1.jpg']);
});

test('the files stay on the device when the organization moves to another server', async () => {
  await startClient({ server: () => picture('photo') });
  await read('/1.jpg');
  await setPMO({ userId: 7, endpoint: 'moved.example' }, getPMO().home);
  expect(await keptPaths()).toEqual(['/1.jpg']);
});
