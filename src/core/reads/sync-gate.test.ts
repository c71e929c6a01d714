import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { canStartLoad, setEditorOpen } from './sync-gate.ts';

const session = { syncMode: 'AUTO', pollingInterval: 5 };
vi.mock('../session/session.ts', () => ({ getPMO: () => session }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Step = 'start' | 'end' | number;

test.each<[string, number, Step[], boolean]>([
  ['AUTO', 5, [], true],
  ['AUTO', 5, ['start', 'end'], false],
  ['AUTO', 5, ['start', 'end', 5.1], true],
  ['AUTO', 5, ['end'], true],
  ['AUTO', 0, ['start'], true],
  ['ON-DEMAND', 5, [], true],
  ['ON-DEMAND', 5, ['start'], false],
  ['ON-DEMAND', 5, ['start', 4.9], false],
  ['ON-DEMAND', 5, ['start', 5.1], true],
  ['ON-DEMAND', 5, ['start', 'end'], true],
  ['ON-DEMAND', 0, ['start'], false],
  ['ON-DEMAND', 0, ['start', 0.1], true],
])('%s every %d minutes, after %j: may start %s', (syncMode, pollingInterval, steps, may) => {
  Object.assign(session, { syncMode, pollingInterval });
  const name = crypto.randomUUID();
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step * 60_000);
    else canStartLoad(name, step === 'end');
  }
  expect(canStartLoad(name)).toBe(may);
});

test('an open editor always gets its record', () => {
  Object.assign(session, { syncMode: 'AUTO', pollingInterval: 5 });
  canStartLoad('list', false);
  setEditorOpen(true);
  expect(canStartLoad('list')).toBe(true);
  setEditorOpen(false);
  expect(canStartLoad('list')).toBe(false);
});
