import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setMode } from '../core/modes.ts';
import { hasCalls, makeCall } from '../core/queue/queue.ts';
import { addition, CLOSE } from '../core/queue/touched-parts.ts';
import type { Enclosure } from '../core/queue/write.ts';
import { stay } from '../core/session/stay.ts';
import { device } from '../device/bridge.ts';
import { changeReq } from '../testing/change.ts';
import { keepSending } from '../sync/on-demand/mode.ts';
import { startClient } from '../testing/client.ts';
import { tellHeldUp } from './held-up.ts';

let database: string;
let isOffline: boolean;

beforeEach(() => {
  database = crypto.randomUUID();
  isOffline = false;
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => void vi.useRealTimers());

/** The client of a user, in front of a server that every photo is cut on its way to. */
async function start(userId = 7, session: object = {}): Promise<readonly string[]> {
  const { said } = await startClient({
    database,
    session: { userId, ...session },
    server: ({ fsbmt }) => (isOffline || fsbmt === 'AddDocument' ? undefined : {}),
  });
  tellHeldUp(stay());
  return said;
}

const ABOUT = { subTT: 'UpdateWO', sr: 17, tz: new Date(2024, 4, 3, 9, 41).getTime() };

async function upload(comment = '', enclosed?: Enclosure): Promise<void> {
  const photo = await device.files.write(new File(['.'], 'photo'));
  const parameters = {
    ...ABOUT,
    fsbmt: 'AddDocument',
    ...(comment && { usrcmt: comment }),
  } as const;
  const options = { touches: addition('photo'), enclosed: enclosed ?? { photo } };
  await makeCall(changeReq(parameters, { recordKey: 'wo', ...options }));
}

async function close(
  fsbmt: 'closeTask' | 'submitAnswersComplete',
  ...picture: Parameters<typeof upload>
): Promise<void> {
  await upload(...picture);
  const closing = { touches: CLOSE, dependsOn: ['photo'] };
  await makeCall(changeReq({ ...ABOUT, fsbmt }, { recordKey: 'wo', ...closing }));
}

/** All is tried then, and once more: what is told of the first time has been told by the end of the second. */
async function pass(minutes: number): Promise<void> {
  vi.setSystemTime(Date.now() + minutes * 60_000);
  for (const _ of [1, 2]) expect(await hasCalls(true)).toBe(true);
}

test('who has closed a record hears after an hour, once, for which photo it waits', async () => {
  const said = await start();
  await close('closeTask', 'The valve');
  await pass(0);
  await pass(59);
  expect(said).toEqual([]);
  await pass(1);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toMatch(/^Not closed yet: work order 17. It waits for your photo “The valve”./);
  await pass(60);
  const again = await start();
  await pass(60);
  await pass(60);
  expect([...said, ...again]).toHaveLength(1);
});

test('a signature that the network doesn’t carry holds up its closing like a photo', async () => {
  const said = await start();
  await close('closeTask', 'Signed by Ann Lee', { signature: 'iVBORw0KGgo=' });
  for (const minutes of [0, 59, 1]) await pass(minutes);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toContain('It waits for your signature “Signed by Ann Lee”.');
});

test('who has taken photos hears after an hour, once, that they don’t get through', async () => {
  const said = await start();
  for (const comment of ['The valve', 'The pipe']) await upload(comment);
  await upload('Signed by Ann Lee', { signature: 'iVBORw0KGgo=' });
  await pass(0);
  await pass(59);
  expect(said).toEqual([]);
  await pass(1);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]!.split('\n').slice(0, 3)).toEqual([
    'Not sent yet: Photo for work order 17 (2 of them).',
    'Not sent yet: Signature for work order 17.',
    '',
  ]);
  await upload('The next day');
  for (const minutes of [0, 60, 1]) await pass(minutes);
  expect(said).toHaveLength(1);
});

test('in ON-DEMAND mode, nobody hears of what they hold back themselves', async () => {
  const said = await start(7, { manualSyncEnabled: true });
  onTestFinished(() => setMode('stopSync', false));
  await upload('The valve');
  await keepSending();
  setMode('stopSync', true);
  await close('closeTask', 'The pipe');
  for (const minutes of [0, 60, 1]) await pass(minutes);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toMatch(/^Not sent yet: Photo for work order 17.\n\n/);
});

test('the hour goes on over a restart, and nobody else hears of it', async () => {
  await start();
  await close('submitAnswersComplete');
  await pass(0);
  const others = await start(8);
  await makeCall(changeReq());
  vi.setSystemTime(Date.now() + 60 * 60_000);
  await hasCalls(true);
  const said = await start();
  await pass(1);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toMatch(/^Not completed yet: .* photo of 05\/03\/2024 09:41 AM./);
  expect(others).toEqual([]);
});

test('time without a network doesn’t count', async () => {
  const said = await start();
  await close('closeTask');
  await pass(0);
  isOffline = true;
  await pass(10);
  await pass(60);
  isOffline = false;
  await pass(0);
  await pass(49);
  expect(said).toEqual([]);
  await pass(1);
  await vi.waitFor(() => expect(said).toHaveLength(1));
});
