import { afterEach, expect, test, vi } from 'vitest';

vi.stubGlobal('self', { registration: { scope: 'https://app.example/' } });
const { isIdle } = await import('./pages.ts');

afterEach(() => vi.useRealTimers());

test('a page that is frozen may hold what its user typed', async () => {
  vi.useFakeTimers();
  const frozen = { postMessage() {} } as unknown as WindowClient;
  const answer = isIdle(frozen);
  await vi.runAllTimersAsync();
  expect(await answer).toBe(false);
});
