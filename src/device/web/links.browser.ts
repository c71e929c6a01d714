import { beforeEach, expect, test, vi } from 'vitest';
import { webLinks } from './links.ts';

let left: { readonly target: string; readonly download: string }[];

beforeEach(() => {
  left = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    left.push({ target: this.target, download: this.download });
  });
  return () => vi.restoreAllMocks();
});

test.each([
  ['https://example.com/a?b=c', true, '_blank'],
  ['tel:+1 555 0100', true, ''],
  ['mailto:ann@example.com', true, ''],
  ['market://details?id=com.example', true, ''],
  ['itms-apps://apps.example/app/id1', true, ''],
  ['javascript:alert(1)', false],
  [' java\nscript:alert(1)', false],
  ['data:text/html,<script>alert(1)</script>', false],
  ['intent://example.com#Intent;scheme=http;end', false],
  ['example.com', false],
])('the link %j opens: %s', async (address, opens, target?: string) => {
  expect(await webLinks.open(address)).toBe(opens);
  expect(left.map((link) => link.target)).toEqual(opens ? [target] : []);
});

test('a page replaces the client on an iPhone, which would open no window after a question', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5)',
  );
  await webLinks.open('https://example.com/');
  expect(left.map((link) => link.target)).toEqual(['']);
});

test.each([
  ['a photo', 'image/jpeg', 'shown'],
  ['a drawing that may hold scripts', 'image/svg+xml', 'downloaded'],
  ['a page that may hold scripts', 'text/html', 'downloaded'],
  ['a document for another app', 'application/msword', 'downloaded'],
])('%s is %s in its viewer', async (_, type, expected) => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(window);
  expect(await webLinks.launchApp(new File(['content'], 'file.name', { type }))).toBe(true);
  expect(opened).toHaveBeenCalledTimes(expected === 'shown' ? 1 : 0);
  expect(left.map((link) => link.download)).toEqual(expected === 'shown' ? [] : ['file.name']);
});
