import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { isProbe, startClient } from '../../testing/client.ts';
import { setMode } from '../modes.ts';
import { getQuickSizes } from './builders.ts';
import { getIsOnline, onOnline } from './online.ts';
import { clearRequestLog, readRequestLog } from './request-log.ts';
import { makeDirectRequest } from './send.ts';

let probes: number;
/** Without a status there is no answer. */
let server: { status?: number; reachable: boolean };

/** The log stores 50,000 characters of a reply: it would be cut right after the secret. */
const REPLY = `{"data":"${'x'.repeat(49_975)}","QTOK":"secret"}`;

beforeEach(async () => {
  probes = 0;
  server = { status: 200, reachable: true };
  await startClient({
    server({ sr }) {
      const isLook = sr === '1';
      if (isLook) probes++;
      const status = isLook && server.reachable ? 200 : server.status;
      return status === 200 ? REPLY : status || undefined;
    },
  });
});

afterEach(() => {
  setMode('emulatedOffline', false);
  setMode('chkDebugging', false);
  vi.restoreAllMocks();
});

test.each([
  ['trouble on the server', 500, 'refused', true],
  ['no network', 0, 'offline', false],
])('after %s a probe tells whether the client is online', async (_, status, reason, online) => {
  server = { status, reachable: online };
  await expect(makeDirectRequest(getQuickSizes())).rejects.toMatchObject({ reason, status });
  expect(await getIsOnline()).toBe(online);
  expect(probes).toBe(1);
  server = { status: 200, reachable: true };
  await makeDirectRequest(getQuickSizes());
  expect(await getIsOnline()).toBe(true);
});

test('a server that answers this and not that is not found and lost again and again', async () => {
  await startClient({ server: (asked) => (isProbe(asked) ? 500 : REPLY) });
  expect(await getIsOnline(true)).toBe(false);
  const told = vi.fn();
  const ending = new AbortController();
  onOnline(told, ending.signal);
  await makeDirectRequest(getQuickSizes());
  expect(await getIsOnline()).toBe(false);
  expect(told).not.toHaveBeenCalled();
  ending.abort();
});

test.each([
  ['fails at', 500],
  ['breaks off', undefined],
  ['never answers', new Promise(() => {})],
])('a server that %s nothing but work orders can be worked with', async (_, answer) => {
  await startClient({ server: ({ subTT }) => (subTT === 'WOList' ? answer : {}) });
  expect(await getIsOnline(true)).toBe(true);
});

test('a network that swallows everything is known after ten seconds', async () => {
  await startClient({ server: () => new Promise(() => {}) });
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((time) => {
    const controller = new AbortController();
    setTimeout(() => controller.abort(new DOMException('', 'TimeoutError')), time);
    return controller.signal;
  });
  const started = Date.now();
  expect(await getIsOnline(true)).toBe(false);
  expect(Date.now() - started).toBe(10_000);
});

test('one probe serves all who ask; what was just learnt needs none', async () => {
  const told: boolean[] = [];
  const ending = new AbortController();
  onOnline((online) => told.push(online), ending.signal);
  expect(await getIsOnline()).toBe(true);
  expect(probes).toBe(0);
  server = { reachable: false };
  expect(await Promise.all([getIsOnline(true), getIsOnline(), getIsOnline(true)])).toEqual([
    false,
    false,
    false,
  ]);
  expect(probes).toBe(1);
  expect(told).toEqual([false]);
  ending.abort();
});

test('a request gives up after its time, sooner while the client believes itself offline', async () => {
  const times: number[] = [];
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((time) => {
    times.push(time);
    return AbortSignal.abort(new DOMException('', 'TimeoutError'));
  });
  const patient = { ...getQuickSizes(), timeout: 42_000 };
  await expect(makeDirectRequest(patient)).rejects.toMatchObject({ reason: 'timeout' });
  expect(await getIsOnline()).toBe(false);
  await expect(makeDirectRequest(patient)).rejects.toMatchObject({ reason: 'timeout' });
  expect(await getIsOnline(true)).toBe(false);
  await expect(makeDirectRequest(getQuickSizes())).rejects.toMatchObject({ reason: 'timeout' });
  const probe = 10_000;
  expect(times.slice(0, 7)).toEqual([42_000, probe, probe, 30_000, probe, probe, 10_000]);
});

test('a caller who leaves ends the request', async () => {
  const left = new AbortController();
  left.abort(new Error('left the page'));
  await expect(makeDirectRequest(getQuickSizes(), left.signal)).rejects.toThrow('left the page');
});

test('emulated offline sends nothing', async () => {
  setMode('emulatedOffline', true);
  await expect(makeDirectRequest(getQuickSizes())).rejects.toMatchObject({ reason: 'offline' });
  expect(await getIsOnline()).toBe(false);
  expect(probes).toBe(0);
});

test('requests are logged while Debugging is on, without secrets', async () => {
  await makeDirectRequest(getQuickSizes());
  setMode('chkDebugging', true);
  await makeDirectRequest({ ...getQuickSizes(), method: 'POST', data: 'j_password=secret&tz=1' });
  server = { reachable: true };
  await makeDirectRequest(getQuickSizes()).catch(() => {});
  await getIsOnline();
  await vi.waitFor(async () => expect(await readRequestLog()).toHaveLength(3));
  const log = await readRequestLog();
  expect(log.map(({ status }) => status)).toEqual([200, 0, 200]);
  expect(log[0]).toMatchObject({ url: getQuickSizes().url, data: expect.stringContaining('tz=1') });
  expect(JSON.stringify(log)).not.toContain('secret');
  await clearRequestLog();
  expect(await readRequestLog()).toEqual([]);
});
