import { beforeEach, expect, test } from 'vitest';
import { setKV } from '../core/store/store.ts';
import { startClient } from '../testing/client.ts';
import { chargesKey, getChargedBuilding } from './charges.ts';
import { getBuildingTag } from './buildings.ts';

const OWN = {
  laborRates: [{ id: 1, name: 'Own rate' }],
  laborMarkups: [{ id: 2, name: 'Own markup' }],
  materials: [{ id: 3, name: 'Own hinge' }],
  addedMaterials: [
    { id: 4, name: 'New hinge' },
    { id: 51, name: 'Filter' },
  ],
  materialsMarkup: [{ id: 5, name: 'Own material markup' }],
};
const CHARGES = {
  laborRates: [
    { id: 31, name: 'Engineer', cost: 68, defaultMarkup: 41 },
    { id: 32, name: 'Porter', cost: 40, defaultMarkup: 0 },
  ],
  laborRateMarkups: [{ id: 41, name: 'Administration' }],
  materials: [{ id: 51, name: 'Filter', cost: 12 }],
  materialMarkups: [{ id: 61, name: 'Handling' }],
  tenantOrgs: [
    {
      id: 7,
      laborRates: [
        { id: 901, defaultId: 31, name: 'Engineer, Larkin', cost: 60, defaultMarkup: 41 },
        { id: 902, defaultId: 99, name: 'Of a rate that is gone', cost: 1 },
      ],
      laborRateMarkups: [],
      materialMarkups: [{ id: 903, defaultId: 61, name: 'Handling, Larkin' }],
    },
  ],
};

beforeEach(async () => {
  await startClient();
  for (const id of ['40', '41']) {
    await setKV(getBuildingTag(id), JSON.stringify({ data: [OWN] }));
  }
});

async function offered(buildingId: string, tenantId = '') {
  const building = await getChargedBuilding(buildingId, tenantId);
  const { laborRates, laborMarkups, materials, materialsMarkup } = building!;
  const lists = [laborRates, laborMarkups, materials, materialsMarkup];
  return lists.map((rows) => rows.filter(({ id }) => id !== '0').map(({ name }) => name));
}

test('the organization’s charges go before the building’s own, and a tenant’s terms before both', async () => {
  await setKV(chargesKey('40'), JSON.stringify({ data: [CHARGES] }));
  expect(await offered('40')).toEqual([
    ['Engineer', 'Porter'],
    ['Administration'],
    ['Filter', 'New hinge'],
    ['Handling'],
  ]);
  expect(await offered('40', '7')).toEqual([
    ['Engineer, Larkin', 'Porter'],
    ['Administration'],
    ['Filter', 'New hinge'],
    ['Handling, Larkin'],
  ]);
  // Nobody gets another tenant's.
  expect(await offered('40', '8')).toEqual(await offered('40'));
});

test('without charges the building’s own rates, materials and markups stay', async () => {
  expect(await offered('41', '7')).toEqual([
    ['Own rate'],
    ['Own markup'],
    ['Own hinge'],
    ['Own material markup'],
  ]);
});

test.each([
  ['40', ['-- Select Material Markup --', 'Handling']],
  ['41', ['-- Select Material Markup --']],
])('a work order offers no material markups of the building %s itself', async (id, expected) => {
  await setKV(chargesKey('40'), JSON.stringify({ data: [CHARGES] }));
  const building = await getChargedBuilding(id, '', { offersOwnMaterialMarkups: false });
  expect(building!.materialsMarkup.map(({ name }) => name)).toEqual(expected);
});
