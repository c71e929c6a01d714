import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getMyWorkOrders, getReadReq } from '../../core/requests/builders.ts';
import { updatePMO } from '../../core/session/session.ts';
import type { Fields } from '../../core/text/decode.ts';
import { isProbe, startClient } from '../../testing/client.ts';
import { ownFailures } from './failure-log.ts';
import { startRun, type Run, type RunKind, type Watcher } from './run.ts';

/** A text, a status, or nothing without a network. */
type Answer = string | number | undefined;

/** What the server says to each read, in turn; the last one stays. */
let answers: Answer[];
let asked: number;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  asked = 0;
  await startClient({
    server(request) {
      const isLook = isProbe(request);
      const answer = isLook || answers.length === 1 ? answers[0] : answers.shift();
      if (answer !== undefined && !isLook) asked += 1;
      return answer;
    },
  });
});

const read = (
  kind: RunKind,
  { decode = ({ data }: Fields) => data, watcher = {} as Watcher } = {},
) =>
  startRun(
    kind,
    async (run) => {
      const { value, text } = await run.read(getMyWorkOrders(true), 'Work Orders.', decode);
      return [value, text];
    },
    { watcher },
  );

const LIST = '{"data":[]}';

test.each<[string, RunKind, Answer[], number, object | undefined]>([
  ['answered at the third try', 'first', [500, '<html>', LIST], 3, undefined],
  ['the JSON text of a JSON text', 'first', [JSON.stringify(LIST)], 1, undefined],
  ['refused three times', 'first', [500, 500, 500, LIST], 3, { reason: 'refused' }],
  ['unreadable three times', 'background', ['{}', '{}', '{}', LIST], 3, { unreadable: '{}' }],
  ['without a network', 'ondemand', [undefined], 0, { reason: 'offline' }],
])('a request is tried again, but not for ever: %s', async (_, kind, said, times, failure) => {
  answers = said;
  const reading = read(kind);
  if (failure) await expect(reading).rejects.toMatchObject(failure);
  else await expect(reading).resolves.toEqual([[], LIST]);
  expect(asked).toBe(times);
});

test('a fault of our own is reported, and not tried again', async () => {
  answers = [LIST];
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const decode = () => {
    throw new TypeError('no such field');
  };
  await expect(read('first', { decode })).rejects.toMatchObject({ reason: 'unreadable' });
  expect([asked, logged.mock.calls.length]).toEqual([1, 1]);
});

test('a load that is watched waits for the network, says so, and goes on', async () => {
  answers = [undefined];
  const told: unknown[] = [];
  const watcher = {
    progress: ({ text }: { text: string }) => told.push(text),
    waiting: (waiting: boolean) => {
      told.push(waiting);
      // The server comes back while the load waits.
      if (waiting) setTimeout(() => (answers = [LIST]), 60_000);
    },
  };
  await expect(read('first', { watcher })).resolves.toEqual([[], LIST]);
  expect(told).toEqual([true, false]);
});

/** Answers which of three records have come. */
async function readThree(keep = (_id: string) => {}, watcher: Watcher = {}): Promise<string[]> {
  const arrived: string[] = [];
  const load = (run: Run) =>
    run.each('Loading', ['11', '12', '13'], async (sr) => {
      await run.read(getReadReq({ sr }), `Record ${sr}`, ({ data }) => data);
      keep(sr);
      arrived.push(sr);
    });
  await startRun('first', load, { watcher });
  return arrived.toSorted();
}

test('an element that the server can’t give is passed over, and kept for the support', async () => {
  await startClient({ server: ({ sr }) => (sr === '12' ? 500 : LIST) });
  const missed = vi.fn();
  expect(await readThree(undefined, { missed })).toEqual(['11', '13']);
  expect(missed).toHaveBeenCalledOnce();
  expect(await ownFailures()).toMatchObject([{ message: 'Cannot access Record 12' }]);
});

test('an element that a fault of our own keeps away is passed over, and the fault is logged', async () => {
  await startClient({ server: () => LIST });
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const keep = (id: string) => {
    if (id === '12') throw new TypeError('no such field');
  };
  expect(await readThree(keep)).toEqual(['11', '13']);
  expect(logged).toHaveBeenCalledOnce();
});

test('while the server gives nothing at all, whoever has the time waits, and others hear of it', async () => {
  answers = [500];
  await expect(read('ondemand')).rejects.toMatchObject({ reason: 'refused' });
  const waiting = () => void (answers = [LIST]);
  await expect(read('first', { watcher: { waiting } })).resolves.toEqual([[], LIST]);
});

test('a service that never answers is not asked for every element', async () => {
  const asked = new Set<string>();
  await startClient({
    server({ sr = '' }) {
      if (sr === '1') return LIST;
      asked.add(sr);
      return new Promise(() => {});
    },
  });
  const ids = Array.from({ length: 40 }, (_, index) => `${index + 2}`);
  await startRun('first', (run) => {
    const part = run.part({ isOptional: true });
    const read = (sr: string) => part.read(getReadReq({ sr }), sr, ({ data }) => data);
    return part.each('Orders', ids, read);
  });
  expect(asked.size).toBe(18);
});

test('where others wait, an answer has half a minute to begin, and then all the time it needs', async () => {
  const slowly = (work: () => void) => setTimeout(work, 40_000);
  const begun = (url: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      start(controller) {
        signal!.addEventListener('abort', () => controller.error(signal!.reason));
        slowly(() => {
          controller.enqueue(new TextEncoder().encode(LIST));
          controller.close();
        });
      },
    });
    return Object.defineProperty(new Response(body), 'url', { value: url });
  };
  const readOptional = () =>
    startRun('ondemand', (run) =>
      run.part({ isOptional: true }).read(getMyWorkOrders(true), 'Orders.', ({ data }) => data),
    );
  answers = [LIST];
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => begun(url, request));
  await expect(readOptional()).resolves.toMatchObject({ text: LIST });

  await startClient({
    server: ({ sr }) => (sr === '1' ? LIST : new Promise((done) => slowly(() => done(LIST)))),
  });
  await expect(readOptional()).rejects.toMatchObject({ reason: 'timeout' });
});

test('loads that go on beside each other have no more requests on their way than one has', async () => {
  let underWay = 0;
  let most = 0;
  await startClient({
    async server() {
      most = Math.max(most, (underWay += 1));
      await new Promise((resolve) => setTimeout(resolve, 10));
      underWay -= 1;
      return LIST;
    },
  });
  const ids = Array.from({ length: 40 }, (_, index) => `${index + 2}`);
  await startRun('first', async (run) => {
    const load = (doing: string) =>
      run.each(doing, ids, (sr) => run.read(getReadReq({ sr }), doing, ({ data }) => data));
    await Promise.all([load('Orders'), load('Buildings')]);
  });
  expect(most).toBe(18);
});

test('a request that had to wait for slow ones is tried again as any other', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  vi.setTimerTickMode('nextTimerAsync');
  const said = [500, LIST];
  await startClient({
    async server({ sr }) {
      if (sr === '20') return said.shift();
      if (sr !== '1') await new Promise((resolve) => setTimeout(resolve, 40_000));
      return LIST;
    },
  });
  const ids = Array.from({ length: 19 }, (_, index) => `${index + 2}`);
  const reading = startRun('first', (run) =>
    Promise.all(ids.map((sr) => run.read(getReadReq({ sr }), 'Orders', ({ data }) => data))),
  );
  await expect(reading).resolves.toHaveLength(19);
});

test('a load follows an organization that moves meanwhile', async () => {
  await startClient({
    async server(_, url) {
      if (new URL(url).host === 'new.example') return LIST;
      await updatePMO({ endpoint: 'new.example' });
      return 404;
    },
  });
  await expect(read('first')).resolves.toEqual([[], LIST]);
});
