import { expect, test, vi } from 'vitest';
import { pollUntilAborted } from './poll-until-aborted.ts';

test('a network that comes back during a question leads to another', async () => {
  const answers: (() => void)[] = [];
  const done = new AbortController();
  pollUntilAborted(() => new Promise<void>((resolve) => answers.push(resolve)), done.signal);
  dispatchEvent(new Event('online'));
  dispatchEvent(new Event('online'));
  expect(answers).toHaveLength(1);
  answers[0]!();
  await vi.waitFor(() => expect(answers).toHaveLength(2));

  done.abort();
  answers[1]!();
  dispatchEvent(new Event('online'));
  expect(answers).toHaveLength(2);
});
