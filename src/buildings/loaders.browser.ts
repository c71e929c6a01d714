import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeCall } from '../core/queue/queue.ts';
import { commit, getKVs, onChanged } from '../core/store/store.ts';
import { startRun } from '../sync/engine/run.ts';
import { changeReq } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { getBuilding, getPartialBuildingList } from './buildings.ts';
import { cacheLists, loadBuilding, loadBuildings, registerBelongings } from './loaders.ts';

/** Change code and name by id. */
let buildings: Record<string, [code: number, name: string]>;
let reads: string[];

registerBelongings(async (id) => [`charges_${id}`, `equipment_${id}`]);

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  buildings = { 11: [1, 'Tower'], 12: [1, 'Annex'], 13: [1, 'Mill'] };
  reads = [];
  await startClient({
    server({ id_site: site }) {
      if (site) {
        reads.push(site);
        return { data: [{ buildingId: site, buildingName: buildings[site]![1], ...RECORD }] };
      }
      const data = Object.entries(buildings).map(([id, [code]]) => ({
        buildingId: Number(id),
        hashCode: code,
      }));
      return { hashcode: JSON.stringify(data), data };
    },
  });
});

afterEach(() => void vi.useRealTimers());

const RECORD = {
  hasInspectionsModule: 'true',
  hasMobileTimeTracking: false,
  mobileTimeTrackingMinHrs: 1,
  assignees: [{ id: 5, name: 'Ann', canSMS: 'true' }],
  flags: [{ id: 1, name: 'Warranty' }],
};

const load = () =>
  startRun('background', async (run) => {
    await loadBuildings(run);
    await loadBuilding(run);
    await cacheLists(run);
  });

test('only a changed building is read again, and the summaries follow', async () => {
  await load();
  expect(reads).toEqual(['11', '12', '13']);
  expect(await getPartialBuildingList('assignees')).toMatchObject([
    {
      buildingId: '11',
      buildingName: 'Tower',
      assignees: [{ id: '5', name: 'Ann', canSMS: true }],
    },
    { buildingId: '12' },
    { buildingId: '13' },
  ]);
  expect(await getBuilding('12')).toMatchObject({
    buildingName: 'Annex',
    hasInspectionsModule: true,
    mobileTimeTrackingMinHrs: 0,
    flags: [{ name: '-- No Flag --' }, { id: '1', name: 'Warranty' }],
    incidentTypes: [],
  });

  reads = [];
  buildings[12] = [2, 'New Annex'];
  await load();
  expect(reads).toEqual(['12']);
  const names = (await getPartialBuildingList('names')).map(({ buildingName }) => buildingName);
  expect(names).toEqual(['Tower', 'New Annex', 'Mill']);
  const records = await Promise.all(['11', '12', '13'].map(getBuilding));
  expect(records.map((one) => one?.buildingName)).toEqual(names);
});

test('nothing is written when nothing has changed', async () => {
  await load();
  const written: string[] = [];
  const over = new AbortController();
  onChanged((keys) => written.push(...keys), over.signal);
  await load();
  over.abort();
  expect(written).toEqual([]);
});

test('with a building goes all that was kept of it, and only then', async () => {
  await load();
  const charges = ['charges_11', 'charges_12'];
  await commit(charges.map((key) => [key, 'kept']));
  await makeCall(changeReq({}, { module_name: 'pms' }), [['equipment_11', 'changed here']]);
  delete buildings[11];
  await load();
  expect(await getBuilding('11')).toBeUndefined();
  expect(await getKVs(charges)).toEqual([undefined, 'kept']);
  expect(await getPartialBuildingList('names')).toHaveLength(2);

  buildings = {};
  await expect(startRun('list', loadBuildings)).rejects.toMatchObject({
    subject: 'Buildings Update.',
  });
  expect(await getPartialBuildingList('names')).toHaveLength(2);
});
