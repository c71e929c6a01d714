import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TABLES } from '../../core/store/database.ts';
import { getMyWorkOrders } from '../../core/requests/builders.ts';
import { setOnline } from '../../core/requests/online.ts';
import { setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { startRun, type RunKind, type Watcher } from './run.ts';

const NO_NETWORK = 'no network';
type Answer = string | number;

/** What the server says to each read, in turn; the last one stays. */
let answers: Answer[];
let asked: number;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  asked = 0;
  vi.stubGlobal('fetch', async (url: string) => {
    const isProbe = url.includes('sr=1');
    const answer = isProbe ? answers[0] : answers.length > 1 ? answers.shift() : answers[0];
    if (answer === NO_NETWORK) throw new TypeError(answer);
    if (!isProbe) asked += 1;
    const response =
      typeof answer === 'number' ? new Response('', { status: answer }) : new Response(answer);
    return Object.defineProperty(response, 'url', { value: url });
  });
  setOnline(true);
  await setPMO({ userId: 1, endpoint: 'server.example' });
  beginStay();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const read = (kind: RunKind, watcher: Watcher = {}) =>
  startRun(
    kind,
    async (run) => {
      const { value } = await run.read(getMyWorkOrders(true), 'Work Orders.', ({ data }) => data);
      return value;
    },
    { watcher },
  );

const LIST = '{"data":[]}';

test.each<[string, RunKind, Answer[], number, object | undefined]>([
  ['answered at the third try', 'first', [500, '<html>', LIST], 3, undefined],
  ['refused three times', 'first', [500, 500, 500, LIST], 3, { unreadable: undefined }],
  ['unreadable three times', 'background', ['{}', '{}', '{}', LIST], 3, { unreadable: '{}' }],
  ['without a network', 'ondemand', [NO_NETWORK], 0, { subject: 'Work Orders.' }],
])('a request is tried again, but not for ever: %s', async (_, kind, said, times, failure) => {
  answers = said;
  const reading = read(kind);
  if (failure) await expect(reading).rejects.toMatchObject(failure);
  else await expect(reading).resolves.toEqual([]);
  expect(asked).toBe(times);
});

test('a load that is watched waits for the network, says so, and goes on', async () => {
  answers = [NO_NETWORK];
  const told: unknown[] = [];
  const watcher = {
    progress: ({ text }: { text: string }) => told.push(text),
    waiting: (waiting: boolean) => {
      told.push(waiting);
      // The server comes back while the load waits.
      if (waiting) setTimeout(() => (answers = [LIST]), 60_000);
    },
  };
  await expect(read('first', watcher)).resolves.toEqual([]);
  expect(told).toEqual([true, false]);
});
