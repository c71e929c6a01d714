import { expect, test } from 'vitest';
import { makeCall } from '../../core/queue/queue.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import { commit, getKV, setKV } from '../../core/store/store.ts';
import { startRun } from '../../sync/engine/run.ts';
import { startClient } from '../../testing/client.ts';
import { getBuilding, getBuildingTag } from '../buildings.ts';
import { locationCodes } from './location-codes.ts';
import { locate, noteCode } from './locations.ts';

const OFFICE = { floorId: '1', suiteId: '11', inOficeLocationId: '111' };
const BUILDING = {
  buildingId: 5,
  odd: 'kept',
  allFloors: [{ id: 1, suites: [{ id: 11, inOfficeLocations: [{ id: 111, name: 'Desk' }] }] }],
};

test('A code is noted where it hangs, and in no building that is not there', async () => {
  await startClient();
  await setKV(getBuildingTag('5'), JSON.stringify({ data: [BUILDING] }));
  await commit([noteCode('5', OFFICE, 'D1'), noteCode('6', OFFICE, 'D1')]);
  const { floor, suite, place } = locate(await getBuilding('5'), OFFICE);
  expect([floor?.qr, suite?.qr, place?.qr]).toEqual(['', '', 'D1']);
  expect(JSON.parse(await getKV(getBuildingTag('5')))).toMatchObject({ data: [{ odd: 'kept' }] });
  expect(await getKV(getBuildingTag('6'), 'none')).toBe('none');
});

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
  const write = getPropsReq({ fsbmt: 'x' }, { module_name: 'pms' });
  await makeCall(write, [locationCodes.put(entry('__proto__')), locationCodes.remove('D1')]);
  await load();
  expect([...(await locationCodes.all()).keys()]).toEqual(['__proto__']);
  reply = '<html></html>';
  await expect(load()).rejects.toThrow();
  expect([...(await locationCodes.all()).keys()]).toEqual(['__proto__']);
});
