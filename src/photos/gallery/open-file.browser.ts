import { expect, test } from 'vitest';
import { attempt } from '../../kit/failures.ts';
import { currentPage, registerPages, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { decodeAttachment } from '../attachment.ts';
import { openFile } from './open-file.ts';

registerPages({
  pageMenu: async () => ({ markup: '' }),
  pageLogin: async () => ({ markup: '' }),
  pagePhoto: async () => ({ markup: '' }),
});

const photo = (link: string) => decodeAttachment({ isPhoto: true, link });

test('a photo that took long doesn’t come between the user and what they do since', async () => {
  const slow = Promise.withResolvers<Blob>();
  const picture = new Blob(['photo'], { type: 'image/jpeg' });
  const { said } = await startClient({
    server: (_, url) => (url.endsWith('slow.jpg') ? slow.promise : picture),
  });
  await transition('pageMenu');
  const first = attempt(() => openFile(photo('/slow.jpg')));
  await openFile(photo('/fast.jpg'));
  expect(currentPage()).toBe('pagePhoto');
  const second = attempt(() => openFile(photo('/slow.jpg')));
  await transition('pageLogin');
  slow.resolve(picture);
  await Promise.all([first, second]);
  expect(currentPage()).toBe('pageLogin');
  expect(said).toEqual([]);
});
