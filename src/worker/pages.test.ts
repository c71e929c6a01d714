import { afterEach, expect, test, vi } from 'vitest';

vi.stubGlobal('self', { registration: { scope: 'https://app.example/' } });
const { areIdle } = await import('./pages.ts');

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const frozen = { postMessage() {} } as unknown as WindowClient;
const awake = (isIdle: boolean) =>
  ({
    postMessage: (_: unknown, [port]: [MessagePort]) => port.postMessage(isIdle),
  }) as unknown as WindowClient;

test.each([
  ['may hold what its user typed', [frozen], 0, false],
  ['that was idle before is in nobody’s way', [frozen, awake(true)], 1, true],
  ['doesn’t speak for others', [frozen, awake(false)], 1, false],
])('a page that is frozen %s', async (_, pages, idleOnes, isIdle) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  const held = Array.from({ length: idleOnes }, () => ({ name: 'idle at https://app.example/' }));
  vi.stubGlobal('navigator', { locks: { query: async () => ({ held }) } });
  expect(await areIdle(pages)).toBe(isIdle);
});
