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
  say('Answers saved');
  const reading = Promise.withResolvers<void>();
  const waits = ['Opening', 'Looking'].map((words) => sayWhile(words, reading.promise));
  await expect.element(page.getByText('Looking')).toBeVisible();
  expect(height()).toBe(empty);
  // What was said last is what one sees.
  const { left, top, width } = newsLine.getBoundingClientRect();
  const seen = document.elementFromPoint(left + width / 2, top + empty / 2);
  expect(seen?.closest('p')?.innerText).toContain('Answers saved');
  reading.resolve();
  await Promise.all(waits);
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
