import { expect, test } from 'vitest';
import { decodeAttachment, fullSize, thumbnail, usualSize } from './attachment.ts';

const PHOTO = { isPhoto: 'true', link: '/a.jpg', smallPhoto: '/a-s.jpg', thumbPhoto: '/a-t.jpg' };

test.each([
  ['a photo', PHOTO, ['/a-t.jpg', '/a-s.jpg', '/a.jpg']],
  ['a photo in one size', { isPhoto: true, link: '/a.jpg' }, ['/a.jpg', '/a.jpg', '/a.jpg']],
  [
    'a file with a change code',
    { link: '/1/a.b.pdf', photoUrlFcode: 12 },
    ['', '/1/a-fcode12-.b.pdf', '/1/a-fcode12-.b.pdf'],
  ],
  ['a file without one', { link: '/a.pdf', photoUrlFcode: '0' }, ['', '/a.pdf', '/a.pdf']],
  ['a signature', { isSignature: true, link: '' }, ['', '', '']],
])('the addresses of %s', (_, fields, expected) => {
  const file = decodeAttachment(fields);
  expect([thumbnail(file, false), usualSize(file, false), fullSize(file)]).toEqual(expected);
});

test('who wants high resolution sees photos in full size at once', () => {
  expect(usualSize(decodeAttachment(PHOTO), true)).toBe('/a.jpg');
});
