import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { newsLine } from './frame.ts';
import { clearMessage, say, sayWhile, showSending } from './news.ts';

const QUIET = { isOffline: false, waiting: 0 };

test.each([
  ['sends by itself', {}],
  ['sends when they want', { send: vi.fn() }],
  ['has shut out the network', { openSwitch: vi.fn() }],
])('no button moves with the news of a user who %s', async (_, user) => {
  onTestFinished(() => {
    clearMessage();
    showSending(QUIET);
  });
  const height = () => newsLine.getBoundingClientRect().height;
  showSending({ ...QUIET, ...user });
  const empty = height();
  expect(empty).toBeGreaterThan(20);
  showSending({ isOffline: false, waiting: 1, ...user });
  expect(height()).toBe(empty);
  say(`Assigned to Ann: ${'Leak, '.repeat(50)}`);
  const reading = Promise.withResolvers<void>();
  const waits = ['Opening', 'Looking'].map((words) => sayWhile(words, reading.promise));
  await expect.element(page.getByText('Looking')).toBeVisible();
  expect(height()).toBe(empty);
  // What was said last is what one sees.
  const { left, top, width } = newsLine.getBoundingClientRect();
  const seen = document.elementFromPoint(left + width / 2, top + empty / 2);
  expect(seen?.closest('p')?.innerText).toContain('Assigned to Ann');
  reading.resolve();
  await Promise.all(waits);
});

test.each([
  ['without a network', {}],
  ['in offline mode', { openSwitch: vi.fn() }],
])('the smallest phone with the largest text says how much waits %s', async (_, user) => {
  const { documentElement: root } = document;
  onTestFinished(async () => {
    root.style.fontSize = '';
    showSending(QUIET);
    await page.viewport(414, 896);
  });
  await page.viewport(320, 568);
  root.style.fontSize = '200%';
  showSending({ isOffline: true, waiting: 12, ...user });
  const words = newsLine.querySelector('.words')!;
  const text = [...words.childNodes].find((node) => node instanceof Text && node.data.trim())!;
  const count = document.createRange();
  count.setStart(text, 0);
  count.setEnd(text, text.textContent!.indexOf('12 changes') + '12 changes'.length);
  expect(count.getBoundingClientRect().right).toBeLessThan(words.getBoundingClientRect().right);
});

test('whoever decides when to send does so where they read that something waits', async () => {
  onTestFinished(() => showSending(QUIET));
  const send = vi.fn();
  showSending({ isOffline: false, waiting: 0, send });
  expect(newsLine.querySelector('button')).toBeNull();
  showSending({ isOffline: false, waiting: 1, send });
  await page.getByRole('button', { name: 'Send' }).click();
  expect(send).toHaveBeenCalledOnce();
});
