import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  getRefusedCalls,
  getUnseenRefusals,
  hasCalls,
  makeCall,
  sendAgain,
} from '../core/queue/queue.ts';
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { stay } from '../core/session/stay.ts';
import { changeReq } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { tellAllRefusals, tellRefusals } from './refusals.ts';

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

test('who has decided too late reads at once what others have decided', async () => {
  const { said } = await startClient({ server: () => ({}) });
  registerRebaser('late', async () => ({
    request: () => getReadReq({}),
    parametersFrom: () => ({ isOpen: false }),
    conflict: () => ({ words: 'It is closed already.' }),
  }));
  tellRefusals(stay());
  const base = { isOpen: true };
  const hold = (sr: number) =>
    changeReq(
      { subTT: 'UpdateWO', fsbmt: 'submitStartHold', sr },
      { recordKey: `late_7_${sr}`, base },
    );
  for (const sr of [17, 18]) {
    await makeCall(hold(sr));
    await vi.waitFor(() =>
      expect(said.at(-1)).toMatch(
        new RegExp(`^Not sent, .*\nHold for work order ${sr}: It is closed already\\.\n`),
      ),
    );
  }
  expect(said).toHaveLength(2);
});

test('what the server says again soon is told once it is calm, or with what it says for the first time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  let reason = 'It is locked.';
  const { said } = await startClient({
    server: ({ sr }) => (sr === '1' ? {} : { success: false, message: [reason] }),
  });
  tellRefusals(stay());
  /** How many dialogs there were, and how many changes nobody has heard of. */
  const told = async () => [said.length, (await getUnseenRefusals()).length];
  /** The user takes the phone out. */
  const look = () => document.dispatchEvent(new Event('visibilitychange'));
  async function untilRefused(): Promise<void> {
    while (await hasCalls()) vi.advanceTimersByTime(15_000);
  }
  async function refuse(): Promise<void> {
    await makeCall(comment({ sr: 17 }));
    await untilRefused();
  }
  await refuse();
  await vi.waitFor(async () => expect(await told()).toEqual([1, 0]));
  await refuse();
  await refuse();
  expect(await told()).toEqual([1, 2]);
  vi.advanceTimersByTime(60_000);
  look();
  expect(await told()).toEqual([1, 2]);
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(async () => expect(await told()).toEqual([2, 0]));
  expect(said[1]!.match(/Comment/g)).toHaveLength(2);

  await refuse();
  expect(await told()).toEqual([2, 1]);
  reason = 'It is closed.';
  await refuse();
  await vi.waitFor(async () => expect(await told()).toEqual([3, 0]));
  expect(said[2]).toMatch(/locked.*closed/s);

  await refuse();
  expect(await told()).toEqual([3, 1]);
  await tellAllRefusals();
  expect(await told()).toEqual([4, 0]);

  await sendAgain((await getRefusedCalls())[0]!.reqId);
  await untilRefused();
  await vi.waitFor(async () => expect(await told()).toEqual([5, 0]));

  await refuse();
  expect(await told()).toEqual([5, 1]);
  // Timers don't run while the phone is in a pocket.
  vi.setSystemTime(Date.now() + 120_000);
  look();
  await vi.waitFor(async () => expect(await told()).toEqual([6, 0]));
});

test('who has submitted a week hears each time that it is open again', async () => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const { said } = await startClient({
    server: ({ sr }) => (sr === '1' ? {} : { success: false, message: ['It is locked.'] }),
  });
  tellRefusals(stay());
  const day = { recordKey: 'day_1', touches: 'hours' } as const;
  const submission = { ...day, touches: 'submission', dependsOn: ['hours'] } as const;
  for (let times = 1; times <= 2; times += 1) {
    await makeCall([changeReq({}, day), changeReq({}, submission)]);
    while (await hasCalls()) now.mockReturnValue(Date.now() + 60_000);
    await vi.waitFor(async () => expect(await getUnseenRefusals()).toEqual([]));
    expect(said).toHaveLength(times);
  }
  expect(said[1]).toMatch(/locked.*the week.*is not submitted/is);
});
