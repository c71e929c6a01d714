import { beforeEach, expect, test, vi } from 'vitest';
import { getBuilding, getBuildingTag } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { newsLine } from '../../kit/frame.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { clearMessage } from '../../kit/news.ts';
import { ask, currentPage, goBackOne, registerPages, resetTo } from '../../kit/pages.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { choose, enter, find, press } from '../../testing/screen.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageAddMaterial: () => import('./add-material-page.ts'),
});

let received: Asked[];
let answer: (asked: Asked) => unknown;
let said: readonly string[];

beforeEach(async () => {
  received = [];
  answer = ({ name }) => ({ material: { id: 77, name, categoryId: 2, cost: 4 } });
  ({ said } = await startClient({
    session: { materialCategories: [{ id: 2, name: 'HVAC' }] },
    press: () => 2,
    server(asked) {
      if (asked['fsbmt'] !== 'submitCreateMaterial') return {};
      received.push(asked);
      return answer(asked);
    },
  }));
  await setKV(getBuildingTag('40'), JSON.stringify({ data: [{ buildingId: 40 }] }));
  await resetTo('pageMenu');
});

async function open() {
  const created = ask('pageAddMaterial', {
    buildingId: '40',
    markups: [
      { id: '0', name: 'None', defaultId: '' },
      { id: '62', name: 'Special Order', defaultId: '' },
      { id: '903', name: 'Handling, Larkin', defaultId: '61' },
    ],
    createdBy: 'UpdateWO',
  });
  await vi.waitFor(() => expect(find('txtNameAddMaterial')).not.toBeNull());
  // In an object, so that `await` doesn't wait for the material yet.
  return { created };
}

async function fill(name = ' Gasket '): Promise<void> {
  enter('ddCategoryAddMaterial', '1');
  enter('txtNameAddMaterial', name);
  enter('txtCostAddMaterial', '4.20');
}

const save = () => press('btnSaveAddMaterial');
const kept = async () => (await getBuilding('40'))!.addedMaterials.map(({ name }) => name);

test('a new material is the server’s first, then the building’s, and goes back to who has asked', async () => {
  const { created } = await open();
  await fill();
  await save();
  expect(await created).toMatchObject({ id: '77', name: 'Gasket' });
  expect(received).toMatchObject([
    { subTT: 'UpdateWO', id_site: '40', categoryid: '2', name: 'Gasket', unitCost: '4.2' },
  ]);
  expect(await kept()).toEqual(['Gasket']);
  expect((await getBuilding('40'))!.materials).toHaveLength(1);
});

test.each([
  ['None', '0'],
  ['Special Order', '62'],
  ['Handling, Larkin', '61'],
])('with the markup %s the whole building gets %s', async (name, id) => {
  await open();
  await fill();
  await choose('ddMarkupAddMaterial', name);
  await save();
  expect(received).toMatchObject([{ qormrrate: id }]);
});

test('what was chosen from lists that have changed since is not sent', async () => {
  await setKV(
    storeKeyOf('newMaterial_40'),
    JSON.stringify({ category: '9', name: 'Gasket', cost: '1', markup: '9' }),
  );
  await open();
  await save();
  expect(said).toEqual(['CATEGORY is required.\nPlease select category.']);
  enter('ddCategoryAddMaterial', '1');
  await save();
  expect(received).toMatchObject([{ qormrrate: '0' }]);
});

test('what is missing is said, and nothing is sent', async () => {
  await open();
  await save();
  enter('ddCategoryAddMaterial', '1');
  enter('txtNameAddMaterial', '  ');
  await save();
  enter('txtNameAddMaterial', 'Gasket');
  enter('txtCostAddMaterial', '');
  await save();
  enter('txtCostAddMaterial', '4 dollars');
  await save();
  expect(said).toEqual([
    'CATEGORY is required.\nPlease select category.',
    'NAME is required.\nPlease enter a material name.',
    'COST is required.\nPlease enter a cost.',
    'COST field only accepts numeric characters',
  ]);
  expect(received).toEqual([]);
});

test.each<[string, () => unknown, string]>([
  ['the network is gone', () => undefined, 'You must be online to create a new material'],
  ['the server is in trouble', () => 500, 'Unexpected error. Please try again.'],
  ['the answer lacks the material', () => ({}), 'Unexpected error. Please try again.'],
  ['the server says why not', () => ({ success: false, message: ['Known.'] }), 'Known.'],
])('when %s the user hears so and tries again, under the same number', async (_, fail, reason) => {
  const succeed = answer;
  answer = fail;
  const { created } = await open();
  await fill();
  await save();
  expect(said).toEqual([reason]);
  expect(await kept()).toEqual([]);
  expect(find('txtNameAddMaterial')!.value).toBe(' Gasket ');
  // The request is stored, so that it survives a reload.
  const sent = () => getKV(`newMaterialSent_${getPMO().id}`);
  expect(await sent()).toContain(received[0]!['utoken']);
  answer = succeed;
  await save();
  expect(await created).toMatchObject({ name: 'Gasket' });
  expect(await sent()).toBe('');
  expect(new Set(received.map(({ utoken }) => utoken)).size).toBe(1);
});

test.each<[unknown, string, string[], string | undefined]>([
  [{ material: { id: 77, name: 'Gasket' } }, STRINGS.MATERIAL_ADDED_SUCCESS, ['Gasket'], undefined],
  [500, 'Not created: Gasket', [], ' Gasket '],
])(
  'a second tap creates nothing more, and who goes back meanwhile hears of the late answer %j in passing',
  async (reply, news, materials, stillTyped) => {
    clearMessage();
    const late = Promise.withResolvers<unknown>();
    answer = () => late.promise;
    const { created } = await open();
    await fill();
    find('btnSaveAddMaterial')!.click();
    find('btnSaveAddMaterial')!.click();
    await vi.waitFor(() => expect(received).toHaveLength(1));
    await goBackOne();
    expect(await created).toBeUndefined();
    late.resolve(reply);
    await vi.waitFor(() => expect(newsLine.textContent).toContain(news));
    expect(await kept()).toEqual(materials);
    expect([currentPage(), received.length, said]).toEqual(['pageMenu', 1, []]);
    await open();
    expect(find('txtNameAddMaterial')!.value).toBe(stillTyped ?? '');
  },
);
