import { expect, onTestFinished, test, vi } from 'vitest';
import { LoadFailure } from '../../core/reads/failure.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { setKV } from '../../core/store/store.ts';
import { startClient } from '../../testing/client.ts';
import { startRun } from '../engine/run.ts';
import { registerData } from '../modules.ts';
import { refreshDaily } from './daily-refresh.ts';
import { lastLoadKey } from './load-everything.ts';

const HOUR = 3_600_000;
let loads: number;
registerData({ loaders: { loadBuildings: async () => void (loads += 1) } });

const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));
/** Waits long enough to see that something doesn't happen. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve, 100));

test.each([
  ['a day after the last load', 24, true, {}, 1, 1],
  ['before that', 23.9, true, {}, 0, 0],
  ['a day later, with a log-in that is out of order', 24, false, {}, 1, 1],
  ['a day later, but the server lets nobody in', 24, false, 401, 2, 0],
])('the user comes back %s', async (_, hours, mayLogIn, answer, logIns, expected) => {
  await startClient({ server: () => answer });
  loads = 0;
  const logIn = vi.fn(async () => mayLogIn);
  await setKV(lastLoadKey(getPMO().id), Date.now() - hours * HOUR);
  refreshDaily(stay(), logIn);
  comeBack();
  await vi.waitFor(() => expect(loads).toBe(expected));
  await aMoment();
  comeBack();
  await aMoment();
  // After a failed log-in, the next return to the client tries again.
  expect(logIn).toHaveBeenCalledTimes(logIns);
  expect(loads).toBe(expected);
});

test('what can’t be had keeps nothing else from being renewed', async () => {
  await startClient({ server: () => ({}) });
  const failure = new LoadFailure('Codes.', new RequestFailure('unreadable'), '<html>');
  const loadBuildingsTenants = () => Promise.reject(failure);
  const loadBuilding = vi.fn(async () => {});
  registerData({ loaders: { loadBuildingsTenants, loadBuilding } });
  refreshDaily(stay(), async () => true);
  comeBack();
  await vi.waitFor(() => expect(loadBuilding).toHaveBeenCalledOnce());
});

test('while another load runs there is no refresh', async () => {
  await startClient({ server: () => ({}) });
  loads = 0;
  const logIn = vi.fn(async () => true);
  refreshDaily(stay(), logIn);
  const other = Promise.withResolvers<void>();
  onTestFinished(() => other.resolve());
  const running = startRun('ondemand', () => other.promise);
  comeBack();
  await vi.waitFor(() => expect(logIn).toHaveBeenCalled());
  await aMoment();
  expect(loads).toBe(0);

  other.resolve();
  await running;
  comeBack();
  await vi.waitFor(() => expect(loads).toBe(1));
});
