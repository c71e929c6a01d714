import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getReadReq } from '../../core/requests/builders.ts';
import { startClient } from '../../testing/client.ts';
import { setKV } from '../../core/store/store.ts';
import { readRawList } from './empty-lists.ts';
import { startRun } from './run.ts';

let reply: object;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await startClient({ server: () => reply });
  await setKV('codes', '{"qrData":[{"qrCode":"A1"}]}');
});

/** What is to be stored of the list that came; undefined if the stored one must stay. */
async function read(sent: object, isSigned = false): Promise<string | undefined> {
  reply = sent;
  const members = { rowsIn: 'qrData', idName: 'qrCode' };
  const source = { key: 'codes', request: getReadReq({}), subject: 'Codes.', ...members };
  const taken = await startRun('record', (run) => readRawList(run, { ...source, isSigned }));
  return taken?.text;
}
const isTaken = async (sent: object, isSigned?: boolean) =>
  (await read(sent, isSigned)) !== undefined;
const waitHours = (hours: number) => vi.setSystemTime(Date.now() + hours * 60 * 60 * 1000);

test('where the server never signs a list, an empty one is believed once it is still empty a day later', async () => {
  expect(await isTaken({ qrData: [] })).toBe(false);
  waitHours(23);
  expect(await isTaken({ qrData: [] })).toBe(false);
  expect(await isTaken({}), 'says nothing').toBe(false);
  waitHours(2);
  expect(await isTaken({ qrData: [] })).toBe(true);

  expect(await isTaken({ qrData: [{ qrCode: 'A1' }] })).toBe(true);
  expect(await isTaken({ qrData: [] }), 'from the beginning').toBe(false);
  // The phone's time was wrong.
  waitHours(-10_000);
  expect(await isTaken({ qrData: [] })).toBe(false);
  waitHours(25);
  expect(await isTaken({ qrData: [] })).toBe(true);
});

test('where the server signs its lists, an empty one needs its time stamp', async () => {
  expect(await isTaken({ qrData: [] }, true)).toBe(false);
  waitHours(25);
  expect(await isTaken({ qrData: [] }, true)).toBe(false);
  expect(await isTaken({ qrData: [], timestamp: 1700, listSize: 3 }, true)).toBe(false);
  expect(await isTaken({ qrData: [], timestamp: 1700 }, true)).toBe(true);
});

test.each([
  [[{}]],
  [[null, {}]],
  [[{ qrCode: '' }, { qrCode: null, isUsed: false }]],
  [{ error: 'Please try again later.' }],
])(
  'a list without any row that can be told apart, such as %j, is a failed load',
  async (qrData) => {
    await expect(isTaken({ qrData, timestamp: 1700 }, true)).rejects.toThrow();
    expect(await isTaken({ qrData: [qrData, { qrCode: 'B2' }].flat() })).toBe(true);
  },
);

test.each([{ qrCode: 'A2' }, '[{"qrCode":"A2"}]'])(
  'the list %j is stored as a list',
  async (qrData) => {
    expect(JSON.parse((await read({ qrData }))!)).toEqual({ qrData: [{ qrCode: 'A2' }] });
  },
);
