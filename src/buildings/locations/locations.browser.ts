import { expect, test } from 'vitest';
import { makeCall } from '../../core/queue/queue.ts';
import { setKV } from '../../core/store/store.ts';
import { startRun } from '../../sync/engine/run.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { locationCodes } from './location-codes.ts';

const OFFICE = { floorId: '1', suiteId: '11', inOficeLocationId: '111' };
const entry = (qrCode: string) => ({
  ...OFFICE,
  qrCode,
  buildingId: '5',
  fName: '',
  lName: '',
  dateAdded: '',
});

test('A new code outlives a list that does not know it yet, and an error page changes nothing', async () => {
  let reply: unknown = { qrData: [{ qrCode: 'D1', buildingId: 5, suiteId: 0 }] };
  await startClient({ server: ({ fsbmt }) => (fsbmt ? undefined : reply) });
  const load = () =>
    startRun('record', (run) => locationCodes.load(run), { signal: AbortSignal.timeout(5000) });
  await load();
  expect(await locationCodes.find('D1')).toMatchObject({ buildingId: '5', suiteId: '' });
  const write = changeReq({}, { module_name: 'pms' });
  await makeCall(write, [locationCodes.put(entry('__proto__')), locationCodes.remove('D1')]);
  await load();
  expect([...(await locationCodes.all()).keys()]).toEqual(['__proto__']);
  reply = '<html></html>';
  await expect(load()).rejects.toThrow();
  expect([...(await locationCodes.all()).keys()]).toEqual(['__proto__']);
});

test('A code is found whatever its capitals, the one that was entered first', async () => {
  await startClient();
  const qrData = ['LOBBY-1', 'lobby-2', 'LOBBY-2'].map(entry);
  await setKV(locationCodes.key, JSON.stringify({ qrData }));
  const found = await Promise.all(['lobby-1', 'LOBBY-2', 'lobby-3'].map(locationCodes.find));
  expect(found.map((one) => one?.qrCode)).toEqual(['LOBBY-1', 'LOBBY-2', undefined]);
});
