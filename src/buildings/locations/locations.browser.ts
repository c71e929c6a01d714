import { expect, test } from 'vitest';
import { makeCall } from '../../core/queue/queue.ts';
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
