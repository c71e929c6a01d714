import { expect, onTestFinished, test, vi } from 'vitest';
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

test('an iPhone, which opens no file long after the tap, is given another tap', async () => {
  Object.assign(navigator, { standalone: true, canShare: () => true });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'standalone'));
  const tooLate = new DOMException('No tap', 'NotAllowedError');
  const share = vi.fn().mockRejectedValueOnce(tooLate).mockResolvedValue(undefined);
  Object.assign(navigator, { share });
  const { said } = await startClient({
    server: () => new Blob(['lease'], { type: 'application/pdf' }),
    press: () => 2,
  });
  await openFile(decodeAttachment({ link: '/lease.pdf' }));
  expect(share).toHaveBeenCalledTimes(2);
  expect(said).toEqual(['The file is on your phone now.']);
});
