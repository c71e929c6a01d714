import { beforeEach, expect, test, vi } from 'vitest';
import { setOnline } from '../core/requests/online.ts';
import { stay } from '../core/session/stay.ts';
import { startRun } from '../sync/engine/run.ts';
import { startClient } from '../testing/client.ts';
import { getBuilding, getPartialBuildingList } from './buildings.ts';
import { cacheLists, loadBuilding } from './loaders.ts';
import { loadMissingBuilding, loadMissingBuildings, isAwaited } from './missing.ts';

/** What the server answers for building 12. */
let answer: () => unknown;
let reads: string[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.setTimerTickMode('nextTimerAsync');
  reads = [];
  const building = (id: string) => ({ data: [{ buildingId: id, buildingName: `Tower ${id}` }] });
  await startClient({
    server({ id_site: site, subTT }) {
      if (subTT === 'WOList') return { data: [] };
      if (!site)
        return { hashcode: 'a', data: [11, 12].map((buildingId) => ({ buildingId, hashCode: 1 })) };
      reads.push(site);
      return site === '12' ? answer() : building(site);
    },
  });
  answer = () => 500;
  await startRun('first', async (run) => {
    await loadBuilding(run);
    await cacheLists(run);
  });
  reads = [];
  answer = () => building('12');
  return () => void vi.useRealTimers();
});

const names = async () => (await getPartialBuildingList('names')).map((one) => one.buildingName);

test('What a load could not get comes by itself, and again once there is a network', async () => {
  answer = () => undefined;
  await loadMissingBuildings(stay());
  expect([await isAwaited('12'), await names()]).toEqual([true, ['Tower 11']]);
  answer = () => ({ data: [{ buildingId: 12, buildingName: 'Mill' }] });
  setOnline(false);
  setOnline(true);
  await vi.waitFor(async () => expect(await names()).toEqual(['Tower 11', 'Mill']));
  expect(await isAwaited('12')).toBe(false);
  expect(reads).not.toContain('11');
});

test('Who opens a record finds its building, also one that is in no list yet', async () => {
  await Promise.all(['12', '13', '12'].map((id) => loadMissingBuilding(id, stay())));
  expect(await getBuilding('13')).toMatchObject({ buildingName: 'Tower 13' });
  expect(reads.toSorted()).toEqual(['12', '13']);
});

test('Nobody waits for a building that the server can’t give', async () => {
  for (const no of [500, { data: [] }]) {
    answer = () => no;
    await loadMissingBuilding('12', stay());
    expect([await isAwaited('12'), await getBuilding('12')]).toEqual([false, undefined]);
  }
  answer = () => ({ data: [{ buildingId: 12, buildingName: 'Mill' }] });
  reads = [];
  await loadMissingBuildings(stay());
  expect(reads).toEqual([]);
  await loadMissingBuilding('12', stay());
  expect(await getBuilding('12')).toMatchObject({ buildingName: 'Mill' });
});
