import { beforeEach, expect, test, vi } from 'vitest';
import type { MailMessage } from '../services.ts';
import { webLinks } from './links.ts';
import { webMail } from './mail.ts';

interface Left {
  readonly href: string;
  readonly target: string;
  readonly download: string;
}
let left: Left[];
let kept: File | undefined;
const links = webLinks({
  read: async () => kept,
  write: async () => '',
  remove: async () => {},
});

beforeEach(() => {
  left = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    left.push({ href: this.href, target: this.target, download: this.download });
  });
  return () => vi.restoreAllMocks();
});

test.each([
  ['https://example.com/a?b=c', true, '_blank'],
  ['tel:+1 555 0100', true, ''],
  ['mailto:ann@example.com', true, ''],
  ['javascript:alert(1)', false],
  [' java\nscript:alert(1)', false],
  ['data:text/html,<script>alert(1)</script>', false],
  ['intent://example.com#Intent;scheme=http;end', false],
  ['example.com', false],
])('the link %j opens: %s', async (address, opens, target?: string) => {
  expect(await links.open(address)).toBe(opens);
  expect(left.map((link) => link.target)).toEqual(opens ? [target] : []);
});

test.each([
  ['a photo', 'image/jpeg', 'shown'],
  ['a drawing that may hold scripts', 'image/svg+xml', 'downloaded'],
  ['a page that may hold scripts', 'text/html', 'downloaded'],
  ['a document for another app', 'application/msword', 'downloaded'],
])('%s is %s in its viewer', async (_, type, expected) => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(window);
  kept = new File(['content'], 'file.name', { type });
  expect(await links.launchApp('address')).toBe(true);
  expect(opened).toHaveBeenCalledTimes(expected === 'shown' ? 1 : 0);
  expect(left.map((link) => link.download)).toEqual(expected === 'shown' ? [] : ['file.name']);
});

test('a file that is gone is not shown', async () => {
  kept = undefined;
  expect(await links.launchApp('address')).toBe(false);
});

const message: MailMessage = {
  to: ['support@example.com', 'ann?bcc=eve@example.com'],
  subject: 'Log & more',
  body: 'One\nTwo',
};

test('a short mail is one link, and no address can add a field to it', async () => {
  await webMail.compose({ ...message, cc: ['bob@example.com'] });
  expect(left.map((link) => link.href)).toEqual([
    'mailto:support@example.com,ann%3Fbcc%3Deve@example.com?cc=bob@example.com&subject=Log%20%26%20more&body=One%0D%0ATwo',
  ]);
});

const long = { ...message, body: 'x'.repeat(5000) };

test('a long text is downloaded beside a short mail where nothing can be shared', async () => {
  await webMail.compose(long);
  expect(left.map((link) => link.download)).toEqual(['Log more.txt', '']);
  expect(left[1]!.href).toContain('Log%20more.txt');
  expect(left[1]!.href.length).toBeLessThan(2000);
});

test.each([
  ['takes it', undefined, 0],
  ['is closed by the user', 'AbortError', 0],
  ['fails', 'NotAllowedError', 2],
])('a long text goes to the share sheet; when that %s, %s, %i links follow', async (...row) => {
  const [, error, followed] = row;
  const share = vi.fn(async (data: ShareData) => {
    if (error) throw new DOMException('', error);
    expect(await data.files?.[0]?.text()).toBe(long.body);
    expect(data.text).toContain('support@example.com');
  });
  Object.assign(navigator, { canShare: () => true, share });
  await webMail.compose(long);
  Object.assign(navigator, { canShare: undefined, share: undefined });
  expect(share).toHaveBeenCalledOnce();
  expect(left).toHaveLength(followed);
});
