import { beforeEach, expect, test, vi } from 'vitest';
import { setOnline } from '../../core/requests/online.ts';
import { provide } from '../../device/bridge.ts';
import { protectOnlineLink } from './online-links.ts';

const alert = vi.fn(() => Promise.resolve());
const work = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  provide({ dialogs: { alert, confirm: async () => 0, dismiss: async () => false } });
});

test.each([
  [true, 1, 0],
  [false, 0, 1],
])('With the server in reach %s, the work runs %i times', async (online, runs, alerts) => {
  setOnline(online);
  await protectOnlineLink(work);
  expect([work.mock.calls.length, alert.mock.calls.length]).toEqual([runs, alerts]);
});
