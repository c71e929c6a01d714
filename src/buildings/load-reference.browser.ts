import { beforeEach, expect, test } from 'vitest';
import { getKV, onChanged } from '../core/store/store.ts';
import { startRun } from '../sync/engine/run.ts';
import { startClient } from '../testing/client.ts';
import { chargesKey } from './charges.ts';
import { getPMOEmployeeChargesUpdates } from './load-charges.ts';
import { loadBuildingsTenants } from './load-tenants.ts';
import { getAllTenants, getTenants } from './tenants.ts';

/** The change code of the charges and tenants, by building. */
let buildings: Record<string, number>;
let chargesCode: number | string;
/** Sent instead of the named replies. */
let instead: Record<string, object>;
let reads: string[];

beforeEach(async () => {
  buildings = { 11: 1, 12: 1 };
  chargesCode = 0;
  instead = {};
  reads = [];
  await startClient({
    server({ subTT = '', id_site }) {
      const code = buildings[id_site!];
      const rows = Object.entries(buildings).map(([buildingId, hashCode]) => ({
        buildingId: Number(buildingId),
        hashCode,
      }));
      if (['GetPMOEmployeeCharges', 'GetBuildingTenantList'].includes(subTT)) {
        reads.push(`${subTT} ${id_site}`);
      }
      const tenant = { id: 7, name: `Larkin ${code}`, suites: [{ id: 1, name: '100' }] };
      const replies: Record<string, object> = {
        GetBuildingUpdates: { hashcode: JSON.stringify(buildings), data: rows },
        GetBuildingTenantUpdates: { data: [{ buildingId: id_site, hashCode: code }] },
        // A null is no tenant.
        GetBuildingTenantList: { data: [{ tenants: [tenant, null] }] },
        GetPMOEmployeeChargesUpdates: { hashcode: chargesCode, data: rows },
        GetPMOEmployeeCharges: { data: [{ buildingId: id_site, laborRates: [{ id: code }] }] },
      };
      return instead[subTT] ?? replies[subTT] ?? {};
    },
  });
});

test('the charges of all buildings come first, whatever the code of their list; then the changed ones', async () => {
  const load = () => startRun('background', getPMOEmployeeChargesUpdates);
  await load();
  expect(reads.toSorted()).toEqual(['GetPMOEmployeeCharges 11', 'GetPMOEmployeeCharges 12']);
  reads = [];
  await load();
  expect(reads).toEqual([]);
  buildings[12] = 2;
  chargesCode = 'new';
  await load();
  expect(reads).toEqual(['GetPMOEmployeeCharges 12']);
  delete buildings[11];
  chargesCode = 'newer';
  await load();
  expect(await getKV(chargesKey('11'))).toBe('');
  expect(await getKV(chargesKey('12'))).not.toBe('');
});

test('only changed tenants are read, and the names of all follow', async () => {
  const load = () => startRun('background', loadBuildingsTenants);
  await load();
  expect(await getTenants('12')).toMatchObject([{ id: '7', suites: [{ id: '1', name: '100' }] }]);
  const written: string[] = [];
  const over = new AbortController();
  onChanged((keys) => written.push(...keys), over.signal);
  await load();
  over.abort();
  expect(written).toEqual([]);

  reads = [];
  buildings[12] = 2;
  await load();
  expect(reads).toEqual(['GetBuildingTenantList 12']);
  expect(await getAllTenants()).toEqual({
    11: [{ id: '7', name: 'Larkin 1' }],
    12: [{ id: '7', name: 'Larkin 2' }],
  });
  delete buildings[11];
  await load();
  expect(Object.keys(await getAllTenants())).toEqual(['12']);
});

test.each([
  ['GetBuildingTenantUpdates', { data: [] }],
  ['GetBuildingTenantUpdates', {}],
  ['GetBuildingTenantList', { data: [{}] }],
  ['GetBuildingTenantList', { data: [{ tenants: null }] }],
  ['GetBuildingTenantList', { data: [] }],
  ['GetBuildingTenantList', {}],
])('buildings without tenants aren’t awaited for ever: %s %o', async (subTT, reply) => {
  instead = { GetBuildingTenantList: { data: [] }, [subTT]: reply };
  // This kind of run tries each request only once.
  const load = () => startRun('record', loadBuildingsTenants);
  await load();
  expect(await getTenants('12')).toEqual([]);
  instead = {};
  await load();
  expect(await getTenants('12'), 'it was the server’s mistake').toHaveLength(1);
  instead = { [subTT]: reply };
  buildings[12] = 2;
  await load();
  expect(await getTenants('12'), 'known ones stay').toHaveLength(1);
});

test.each([[{ data: [] }], [{ data: null }], [{}]])(
  'a building without charges of the organization is read once: %o',
  async (reply) => {
    chargesCode = 'new';
    instead = { GetPMOEmployeeCharges: reply };
    const load = () => startRun('background', getPMOEmployeeChargesUpdates);
    await load();
    reads = [];
    await load();
    expect(reads).toEqual([]);
    [chargesCode, buildings[12]] = ['newer', 2];
    await load();
    await load();
    expect(reads).toHaveLength(1);
  },
);
