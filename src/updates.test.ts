import { expect, test, vi } from 'vitest';
import { keepCurrent } from './updates.ts';

vi.mock('./kit/drafts.ts', () => ({ hasUnsavedInput: () => false }));
vi.mock('./kit/pages.ts', () => ({ currentPage: () => 'pageMenu', pagesBelow: () => [] }));
vi.mock('./kit/idle.ts', () => ({ isDialogOpen: () => false, isIdle: () => true }));
vi.mock('./timer/keep-time.ts', () => ({ isClockRunning: () => false }));

test('the start on a new version is begun once, however long it takes', async () => {
  vi.useFakeTimers();
  const reload = vi.fn();
  const ours = { state: 'activated', postMessage() {} };
  const serviceWorker = {
    controller: ours,
    ready: Promise.resolve({ active: ours }),
    register: () => Promise.resolve(),
    addEventListener() {},
  };
  vi.stubGlobal('navigator', { serviceWorker });
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('document', { addEventListener() {} });
  vi.stubGlobal('window', {});
  vi.stubGlobal('addEventListener', () => {});
  await keepCurrent('assets/index.js');
  vi.advanceTimersByTime(60_000);
  expect(reload).not.toHaveBeenCalled();

  ours.state = 'redundant';
  vi.advanceTimersByTime(60_000);
  expect(reload).toHaveBeenCalledOnce();
});
