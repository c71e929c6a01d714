import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { showSection } from '../../testing/section.ts';
import { materialSection } from './material-section.ts';

const IDS = {
  section: 'material',
  category: 'category',
  material: 'what',
  quantity: 'quantity',
  markup: 'markup',
  note: 'note',
  isBillable: 'billable',
  billTo: 'payer',
  add: 'add',
};
const HVAC = { categoryId: 2, categoryName: 'HVAC' };
const BUILDING = {
  materials: [
    { id: 51, name: 'belt', cost: 9.75, defaultMarkup: 62, ...HVAC },
    { id: 52, name: 'Air Filter', cost: 11.4, defaultMarkup: 0, ...HVAC },
    { id: 53, name: 'Valve', cost: 31, defaultMarkup: 61, categoryId: 1, categoryName: 'Plumbing' },
    { id: 54, name: 'Odds and ends', cost: 1, categoryId: 0 },
    { id: 55, name: 'Wire', cost: 1, categoryId: 3 },
  ],
  materialsMarkup: [
    { id: 61, name: 'Handling' },
    { id: 62, name: 'Special Order' },
  ],
};

async function open(building: object = {}, session: object = {}) {
  const { said } = await startClient({ session });
  const known = { building: decodeBuilding({ ...BUILDING, ...building }), payers: [] };
  const section = materialSection(IDS, () => true, 'UpdateWO');
  return { said, ...(await showSection(section, known)) };
}

const offered = (id: string) =>
  Array.from(find(id)!.querySelectorAll('option'), ({ textContent }) => textContent.trim());

test('Material is found by its category and brings its markup along', async () => {
  const { saved } = await open();
  expect(offered('category')).toEqual(['-- Select --', 'HVAC', 'Plumbing']);
  expect(offered('what').slice(1)).toEqual([
    'Air Filter',
    'belt',
    'Odds and ends',
    'Valve',
    'Wire',
  ]);
  enter('category', '1');
  expect(offered('what')).toEqual(['-- Select --', 'Air Filter', 'belt']);
  enter('what', '2');
  enter('quantity', '1.5');
  enter('note', 'Fan 3');
  await press('add');
  expect(saved).toEqual([
    {
      fsbmt: 'submitAddMaterial',
      billable: true,
      pdqty: '1.5',
      pdcost: 9.75,
      mcat: '2',
      pdm: '51',
      chrg: '62',
      note: 'Fan 3',
      pending: 'belt x 1.5 pending',
    },
  ]);
  expect([find('quantity')!.value, find('what')!.value, find('note')!.value]).toEqual([
    '1',
    '0',
    '',
  ]);
});

test('Without a quantity or a material nothing is sent', async () => {
  const { said, saved } = await open();
  await press('add');
  expect(said).toEqual(['Please select a material']);
  enter('what', '1');
  for (const quantity of ['', '0', '0.5', '1,500', 'two']) {
    enter('quantity', quantity);
    await press('add');
    expect(said.at(-1), quantity).toBe('Please enter a quantity');
  }
  expect(saved).toEqual([]);
  enter('quantity', '-2');
  await press('add');
  expect(saved).toMatchObject([{ pdqty: '-2' }]);
});

test('Where there is nothing to choose from, nothing is asked', async () => {
  await open({ materials: [] });
  expect(find('material')).toBeNull();
});

const HVAC_ONLY = [{ id: 2, name: 'HVAC' }];

test.each([
  ['takes one', true, { allowMaterialCreate: 'true' }, HVAC_ONLY],
  ['takes none', false, {}, HVAC_ONLY],
  ['could put it into no category', false, { allowMaterialCreate: true }, []],
])('Where the building %s, a new material is offered: %s', async (_, isNew, rules, categories) => {
  await open(rules, { materialCategories: categories });
  expect(offered('what').includes('-- Create New --')).toBe(isNew);
});
