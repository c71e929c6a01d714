/** Tenants get "Water is off" before "Water is back", whatever happens to either. */
import { beforeEach, expect, test, vi } from 'vitest';
import { device } from '../../../device/bridge.ts';
import { changeReq } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { setMode } from '../../modes.ts';
import {
  getCalls,
  getRefusedCalls,
  hasCalls,
  hasCallsInstant,
  makeCall,
  sendAgain,
} from '../queue.ts';
import { flushOldUser } from '../user-switch.ts';

/** What the server answers to each change; undefined when the connection breaks. */
let answers: Record<string, unknown>;
let received: string[];
let now: number;

beforeEach(async ({ onTestFinished }) => {
  answers = {};
  received = [];
  await startClient({
    server({ comment }) {
      if (!comment) return {};
      received.push(comment);
      return comment in answers ? answers[comment] : {};
    },
  });
  now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
});

type Kind = 'message' | 'picture' | 'comment';

/** Kept while nothing can be sent. */
async function keep(...changes: readonly [comment: string, kind: Kind, photo?: 'photo'][]) {
  setMode('emulatedOffline', true);
  for (const [comment, kind, photo] of changes) {
    const address = photo && (await device.files.write(new File(['.'], photo)));
    await makeCall(
      changeReq(
        { comment },
        {
          ...(kind !== 'comment' && { module_name: 'tenantcommunication' }),
          ...(kind === 'message' && { keepsOrder: true }),
          recordKey: comment,
          ...(address && { enclosed: { photo: address } }),
        },
      ),
    );
  }
  setMode('emulatedOffline', false);
}

/** As long as the queue needs to be sure that the server means it. */
async function sendForAMinute(): Promise<void> {
  for (let tries = 0; tries < 4; tries += 1) await hasCalls(true);
  now += 60_000;
  for (let tries = 0; tries < 2; tries += 1) await hasCalls(true);
}

const waiting = async () => (await getCalls()).map(({ write }) => write!.parameters['comment']);

test('a message waits behind one whose photo is stuck, and all else goes past it', async () => {
  answers = { off: undefined };
  await keep(['off', 'message', 'photo'], ['back', 'message'], ['else', 'comment']);
  await sendForAMinute();
  expect(new Set(received)).toEqual(new Set(['off', 'else']));
  expect(await waiting()).toEqual(['off', 'back']);

  answers = {};
  received = [];
  await sendForAMinute();
  expect(received).toEqual(['off', 'back']);
});

test('a message with a photo goes past none that takes long, nor does a hasty user change their order', async () => {
  answers = { off: undefined };
  await keep(['off', 'message', 'photo']);
  await sendForAMinute();
  await keep(['on', 'message', 'photo'], ['back', 'message'], ['else', 'comment']);
  expect(await waiting()).toEqual(['else', 'off', 'on', 'back']);
  answers = {};
  received = [];
  await flushOldUser();
  expect(received).toEqual(['else', 'off', 'on', 'back']);
});

test('a refused message that is sent once more goes before a later one that still waits', async () => {
  answers = { off: { success: false } };
  await keep(['off', 'message', 'photo']);
  await sendForAMinute();
  await keep(['back', 'message']);
  const [refused] = await getRefusedCalls();
  answers = {};
  received = [];
  await sendAgain(refused!.reqId);
  await sendForAMinute();
  expect(received).toEqual(['off', 'back']);
});

test('lists are read meanwhile, however long a message waits for a photo', async () => {
  answers = { off: undefined };
  await keep(['off', 'message', 'photo'], ['back', 'message']);
  await sendForAMinute();
  expect(await waiting()).toEqual(['off', 'back']);
  expect(await hasCallsInstant()).toBe(false);
});

test('a picture for a gallery holds up no message', async () => {
  answers = { party: undefined };
  await keep(['party', 'picture', 'photo'], ['off', 'message']);
  await sendForAMinute();
  expect(received).toContain('off');
  expect(await waiting()).toEqual(['party']);
});

test.each<[string, Kind, string[]]>([
  ['another change', 'comment', ['else', 'off', 'back']],
  ['the next message, and doesn’t follow it then', 'message', ['else', 'back']],
])('a message that always fails is refused once the server takes %s', async (_, kind, expected) => {
  answers = { off: 500 };
  await keep(['off', 'message'], ['else', kind], ['back', 'message']);
  await sendForAMinute();
  const [first, ...later] = received.filter((comment, place) => comment !== received[place - 1]);
  expect([first, ...later]).toEqual(['off', ...expected]);
  expect(await getRefusedCalls()).toMatchObject([
    { write: { recordKey: 'off' }, isOvertaken: true },
  ]);
});
