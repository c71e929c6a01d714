import { beforeEach, expect, test, vi } from 'vitest';
import type { MailMessage } from '../services.ts';
import { webMail } from './mail.ts';

let left: { readonly href: string; readonly download: string }[];
beforeEach(() => {
  left = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    left.push({ href: this.href, download: this.download });
  });
  return () => vi.restoreAllMocks();
});

const message: MailMessage = {
  to: ['support@example.com', 'ann?bcc=eve@example.com'],
  subject: 'Log & more',
  body: 'One\nTwo',
};

test('a short mail is one link, and no address can add a field to it', async () => {
  await webMail.compose(message);
  expect(left.map((link) => link.href)).toEqual([
    'mailto:support@example.com,ann%3Fbcc%3Deve@example.com?subject=Log%20%26%20more&body=One%0D%0ATwo',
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
