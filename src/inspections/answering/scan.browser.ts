import { expect, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { locationCodes } from '../../buildings/locations/location-codes.ts';
import { tenantsKey } from '../../buildings/tenants.ts';
import { commit, setKV } from '../../core/store/store.ts';
import { provide } from '../../device/bridge.ts';
import { newsLine } from '../../kit/frame.ts';
import { startClient } from '../../testing/client.ts';
import { decodeInspection } from '../inspection.ts';
import { decodeQuestion } from '../question.ts';
import { askedOf } from './asked.ts';
import { scanPlace } from './scan.ts';

const SUITES = [{ id: 8, name: '210', inOfficeLocations: [{ id: 81, name: 'Pantry' }] }];
const BUILDING = {
  buildingId: 40,
  buildingName: 'Tower',
  allFloors: [{ id: 3, name: 'Floor 2', suites: SUITES }],
};
const CODES = [
  { qrCode: 'TOWER', buildingId: 40 },
  { qrCode: 'PANTRY', buildingId: 40, floorId: 3, suiteId: 8, inOficeLocationId: 81 },
  { qrCode: 'OTHER SUITE', buildingId: 40, floorId: 3, suiteId: 9 },
  { qrCode: 'ELSEWHERE', buildingId: 41, suiteId: 7 },
];
const NEW = { qrCode: 'NEW', buildingId: 40, floorId: 3 };

const QUESTION = decodeQuestion({ inputType: 'scanResponse', suiteId: 8 });
const SECTION = {
  id: '8',
  name: '',
  parentId: '',
  parentName: '',
  asked: [askedOf(QUESTION, 1)],
  isBehind: false,
};

const OF_BUILDING = {};
const OF_TENANT = { isTenantInspection: true, tenantId: 5 };
const OF_SUITE = { isDynamicInspection: true };

const PANTRY = ['Tower', 'Floor 2', '210', 'Pantry'];
const NOT_HERE = 'The scanned code is not associated with the inspected location.';
const UNKNOWN = 'The scanned code is not associated with any location.';

test.each<[object, string, readonly string[] | string | undefined]>([
  [OF_BUILDING, '', undefined],
  [OF_BUILDING, 'TOWER', ['Tower']],
  [OF_BUILDING, 'PANTRY', PANTRY],
  [OF_BUILDING, 'ELSEWHERE', NOT_HERE],
  [OF_BUILDING, 'SOUP', UNKNOWN],
  [OF_BUILDING, 'NEW', ['Tower', 'Floor 2']],
  [OF_TENANT, 'PANTRY', PANTRY],
  [OF_TENANT, 'TOWER', NOT_HERE],
  [OF_TENANT, 'OTHER SUITE', NOT_HERE],
  [OF_SUITE, 'PANTRY', PANTRY],
  [OF_SUITE, 'OTHER SUITE', NOT_HERE],
])('In the inspection %j the code "%s" answers %j', async (kind, code, expected) => {
  // The server knows one code more than the phone.
  const { said } = await startClient({ server: () => ({ qrData: [...CODES, NEW] }) });
  provide({ scanner: { scan: async () => code || undefined } });
  await commit([
    [locationCodes.key, JSON.stringify({ qrData: CODES })],
    [getBuildingTag('40'), JSON.stringify({ data: [BUILDING] })],
    [tenantsKey('40'), JSON.stringify([{ id: 5, name: 'Larkin', suites: SUITES }])],
  ]);
  const inspection = decodeInspection({ buildingId: 40, ...kind });
  const answer = await scanPlace(inspection, SECTION);
  expect(answer ?? said[0]).toEqual(expected);
});

test('Who goes on writing while the server looks for a code isn’t interrupted if there is none', async () => {
  const reply = Promise.withResolvers<object>();
  const { said } = await startClient({ server: () => reply.promise });
  provide({ scanner: { scan: async () => 'SOUP' } });
  await setKV(locationCodes.key, JSON.stringify({ qrData: CODES }));
  const remark = document.body.appendChild(document.createElement('textarea'));
  const scanning = scanPlace(decodeInspection({}), SECTION);
  await vi.waitFor(() => expect(newsLine.textContent).toContain('Looking for the code'));
  remark.dispatchEvent(new Event('input', { bubbles: true }));
  reply.resolve({ qrData: CODES });
  expect(await scanning).toBeUndefined();
  expect(newsLine.textContent).toContain('SOUP');
  expect(said).toEqual([]);
  remark.remove();
});
