import { afterEach, expect, test, vi } from 'vitest';
import {
  getRefusedCalls,
  getUnseenRefusals,
  hasCalls,
  makeCall,
  sendAgain,
} from '../core/queue/queue.ts';
import { stay } from '../core/session/stay.ts';
import { changeReq } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { tellRefusals } from './refusals.ts';

afterEach(() => void vi.restoreAllMocks());

const comment = (parameters: object) =>
  changeReq(
    { subTT: 'UpdateWO', fsbmt: 'submitComment', comment: 'Valve shut', ...parameters },
    { module_name: 'workorders' },
  );

test('a change that is too large for the server is named, once', async () => {
  const { said } = await startClient({ server: ({ sr }) => (sr === '1' ? {} : 413) });
  tellRefusals(stay());
  await makeCall(comment({ sr: 17 }));
  await hasCalls();
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  expect(await hasCalls()).toBe(false);
  await vi.waitFor(() => expect(said).toHaveLength(1));
  later.mockReturnValue(Date.now() + 60_000);
  await hasCalls();
  expect(said).toEqual([
    expect.stringMatching(/\nComment “Valve shut” for work order 17: .*Limit too low\.\n/),
  ]);
});

test('what was refused while nobody looked is told at the next start, with the server’s words', async () => {
  const NO = { success: false, message: ['It is closed.'] };
  const database = crypto.randomUUID();
  await startClient({ database, server: ({ sr }) => (sr === '1' ? {} : NO) });
  const now = Date.now();
  await makeCall(comment({ extMappingJSON: '[]' }));
  await hasCalls();
  vi.spyOn(Date, 'now').mockReturnValue(now + 60_000);
  expect(await hasCalls()).toBe(false);

  const { said } = await startClient({ database });
  tellRefusals(stay());
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toContain('for the work order made on this phone: It is closed.');
});

test('what this phone has lost is named, and not called safe', async () => {
  const { said } = await startClient({ server: () => ({}) });
  tellRefusals(stay());
  const upload = { module_name: 'workorders', enclosed: { photo: 'gone' } } as const;
  await makeCall(changeReq({ subTT: 'UpdateWO', fsbmt: 'AddDocument', sr: 17 }, upload));
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(said[0]).toMatch(/^This phone has lost .*\nPhoto for work order 17\n/);
  expect(said[0]).not.toContain('Nothing is lost');
  expect(await getUnseenRefusals()).toEqual([]);
});

test('what the server says again soon needs no other dialog, unless the user has asked once more', async () => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const pass = (minutes: number) => now.mockReturnValue(Date.now() + minutes * 60_000);
  let reason = 'It is locked.';
  const { said } = await startClient({
    server: ({ sr }) => (sr === '1' ? {} : { success: false, message: [reason] }),
  });
  tellRefusals(stay());
  async function untilRefused(): Promise<void> {
    while (await hasCalls()) pass(1);
    await vi.waitFor(async () => expect(await getUnseenRefusals()).toEqual([]));
  }
  async function refuse(): Promise<number> {
    await makeCall(comment({ sr: 17 }));
    await untilRefused();
    return said.length;
  }
  expect([await refuse(), await refuse()]).toEqual([1, 1]);
  pass(50);
  expect(await refuse()).toBe(1);
  reason = 'It is closed.';
  expect(await refuse()).toBe(2);
  pass(61);
  expect(await refuse()).toBe(3);

  await sendAgain(...(await getRefusedCalls()).map(({ reqId }) => reqId));
  await untilRefused();
  expect(said).toHaveLength(4);
});

test('who has submitted a week hears each time that it is open again', async () => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const { said } = await startClient({
    server: ({ sr }) => (sr === '1' ? {} : { success: false, message: ['It is locked.'] }),
  });
  tellRefusals(stay());
  const day = { recordKey: 'day_1', touches: 'hours' };
  const submission = { ...day, touches: 'submission', dependsOn: ['hours'] };
  for (let times = 1; times <= 2; times += 1) {
    await makeCall([changeReq({}, day), changeReq({}, submission)]);
    while (await hasCalls()) now.mockReturnValue(Date.now() + 60_000);
    await vi.waitFor(async () => expect(await getUnseenRefusals()).toEqual([]));
    expect(said).toHaveLength(times);
  }
  expect(said[1]).toContain('1 more change goes with it.');
});
