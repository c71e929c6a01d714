import { expect, onTestFinished, test, vi } from 'vitest';
import { startClient, type Asked } from '../../../testing/client.ts';
import { getReadReq } from '../../requests/builders.ts';
import { getPMO, setPMO } from '../../session/session.ts';
import { record, texts } from '../../text/decode.ts';
import { getRefusedCalls, hasCalls, hasCallsInstant, makeCall } from '../queue.ts';
import { registerRebaser, type Rebaser } from './rebase.ts';
import { onAccepted } from '../events.ts';
import { changeReq } from '../../../testing/change.ts';

const KNOWN = { name: 'Pump', make: 'Acme', model: 'A-1' };
/** The user has changed the make. */
const TOLD = { ...KNOWN, make: 'Wells' };

let sent: Asked | undefined;

/** What the server is told by a change that waited, when it answers so to the question what there is. */
async function sentAfter(answer: unknown, how: Partial<Rebaser> = {}): Promise<Asked | undefined> {
  sent = undefined;
  await startClient({
    server(asked) {
      if (asked['subTT'] === 'Machine')
        return typeof answer === 'function' ? (answer as () => unknown)() : answer;
      if (asked['fsbmt']) sent = asked;
      return {};
    },
  });
  registerRebaser('machine', async () => ({
    request: (id) => getReadReq({ subTT: 'Machine', id }),
    isMissing: ({ machine }) => !machine,
    parametersFrom: ({ machine }) => texts(record(machine), 'name', 'make', 'model'),
    ...how,
  }));
  const change = changeReq(TOLD, { module_name: 'pms', recordKey: 'machine_7_71', base: KNOWN });
  await makeCall(change);
  await hasCalls();
  return sent;
}

test('of a change that tells all of a record, what colleagues have changed meanwhile stays', async () => {
  // The first answer is an odd one.
  const answers = [{}, { machine: { name: 'Big Pump', make: 'Smith', model: 'A-1' } }];
  expect(await sentAfter(() => answers.shift())).toMatchObject({
    name: 'Big Pump',
    make: 'Wells',
    model: 'A-1',
  });
  expect(await hasCallsInstant()).toBe(false);
});

test('what was made on top of a refused change tells that, too', async () => {
  const sent: unknown[] = [];
  await startClient({
    server({ subTT, fsbmt, name, make, model }) {
      if (subTT === 'Machine') return { machine: { ...KNOWN, model: 'A-2' } };
      if (fsbmt && name === 'Pump') return { success: false };
      if (fsbmt) sent.push([name, make, model]);
      return {};
    },
  });
  registerRebaser('machine', async () => ({
    request: (id) => getReadReq({ subTT: 'Machine', id }),
    parametersFrom: ({ machine }) => texts(record(machine), 'name', 'make', 'model'),
  }));
  const about = { module_name: 'pms', recordKey: 'machine_7_71', touches: 'details' } as const;
  await makeCall([
    changeReq(TOLD, { ...about, base: KNOWN }),
    changeReq({ ...TOLD, name: 'Big Pump' }, { ...about, base: TOLD }),
  ]);
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  onTestFinished(() => void vi.restoreAllMocks());
  while (await hasCalls()) now.mockReturnValue(Date.now() + 30_000);
  expect(sent).toEqual([['Big Pump', 'Wells', 'A-2']]);
  expect(await getRefusedCalls()).toMatchObject([{ isSuperseded: true }]);
});

test('what others have changed in the same way is not sent any more', async () => {
  expect(await sentAfter({ machine: TOLD }, { merge: () => undefined })).toBeUndefined();
  expect(await hasCallsInstant()).toBe(false);
});

test('a change goes out under no other name when somebody else comes in meanwhile, nor what follows from it', async () => {
  const comeIn = () => setPMO({ userId: 8, endpoint: 'server.example', QTOK: 'theirs' });
  const onServerRecord = vi.fn(async () => {});
  expect(await sentAfter(comeIn, { onServerRecord })).toBeUndefined();
  expect(onServerRecord).not.toHaveBeenCalled();
});

test('a change that is accepted after somebody else has come in is not remembered for them', async () => {
  await startClient({
    server({ subTT, fsbmt }) {
      if (subTT === 'Machine') return { machine: KNOWN };
      if (fsbmt) return '';
      // An empty answer counts only if the session lives.
      return setPMO({ userId: 8, endpoint: 'server.example', QTOK: 'theirs' }).then(() => ({}));
    },
  });
  const remembered = vi.fn();
  onAccepted(remembered);
  await makeCall(
    changeReq(TOLD, { module_name: 'pms', recordKey: 'machine_7_71', base: KNOWN, target: TOLD }),
  );
  await hasCalls();
  expect(getPMO().id).toBe('8');
  expect(remembered).not.toHaveBeenCalled();
});

test.each<[string, unknown]>([
  ['is in trouble', 503],
  ['says no', { success: false }],
  ['gives a page', '<html>Back at 8 pm</html>'],
  ['doesn’t answer', undefined],
  ['has no such record', {}],
])(
  'a change waits while a server %s that is asked for the present values, but not for ever',
  async (_, answer) => {
    let now = Date.now();
    vi.spyOn(Date, 'now').mockImplementation(() => now);
    onTestFinished(() => void vi.restoreAllMocks());
    expect(await sentAfter(answer)).toBeUndefined();
    for (let tries = 0; tries < 4; tries += 1) expect(await hasCalls()).toBe(true);
    now += 30_000;
    expect(await hasCalls()).toBe(false);
    expect(sent).toMatchObject(TOLD);
  },
);
