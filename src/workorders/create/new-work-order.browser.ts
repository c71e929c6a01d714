import { beforeEach, expect, test, vi } from 'vitest';
import { getBuildingTag, getSummaryTag } from '../../buildings/buildings.ts';
import { tenantsKey } from '../../buildings/tenants.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { commit, getKV, remove, setKV, type StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { useSmallDisk } from '../../testing/disk.ts';
import { templateKey, templatesKey } from '../../forms/templates.ts';
import {
  currentPage,
  goBackOne,
  jumpTo,
  pagesBelow,
  registerPages,
  resetTo,
  transition,
} from '../../kit/pages.ts';
import {
  createWorkOrder,
  type CreatedWorkOrder,
  type WorkOrderSeed,
} from '../../records/new-work-order.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { startClient } from '../../testing/client.ts';
import { choose, field, find, press, shows, type } from '../../testing/screen.ts';
import { registerWorkOrders } from '../register.ts';
import { myWorkOrders, workOrders } from '../repository.ts';

const types = [
  { id: 5, name: 'Leak', category: 'Plumbing', categoryId: 1 },
  { id: 6, name: 'Lamp out', category: 'Lighting', categoryId: 2, showCategory: true },
];
const suites = [{ id: 80, name: '8,800', category: 'Own' }];
const TENANT = { id: 3, name: 'Acme', suites, contacts: [{ id: 33, name: 'Ann', floor: 8 }] };
const QUESTION = {
  inputId: 'q9',
  inputType: 'singleLineResponse',
  text: 'Where?',
  isRequired: true,
};

/** The form is opened from a question of an inspection that the server doesn't have yet. */
const SEED: WorkOrderSeed = {
  opener: { module: 'inspections', id: 'question 9' },
  buildingId: '40',
  tenantId: '3',
  details: 'Created for Inspection 12',
  answer: { id: 'q_AAA0.5AAA', type: 'Q' },
};

registerWorkOrders();
registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
const link = vi.fn(async (order: CreatedWorkOrder): Promise<StoreOps> => [
  ['link', order.serviceRequestId],
]);

let said: readonly string[] = [];
/** The button that the user presses when asked. */
let pressed: number;

beforeEach(start);

async function start(): Promise<void> {
  // Drops the form of the last test, whose draft stays on its own device.
  await resetTo('pageMenu');
  pressed = 2;
  ({ said } = await startClient({
    session: { partyId: 7, name: 'Me', pmoId: 9, isShowAcknowledge: true, showWO: true },
    press: () => pressed,
  }));
  const names = [40, 41].map((id) => ({ buildingId: id, buildingName: `Tower ${id}` }));
  const building = (index: number) => ({
    ...names[index],
    issueTypes: types,
    showSuites: true,
    showSelfReportedWO: true,
  });
  await commit([
    [getSummaryTag('names'), JSON.stringify(names)],
    [getBuildingTag('40'), JSON.stringify({ data: [building(0)] })],
    [getBuildingTag('41'), JSON.stringify({ data: [building(1)] })],
    [tenantsKey('40'), JSON.stringify([TENANT])],
    [templatesKey(), JSON.stringify({ data: [{ templateId: 1, categoryIssueIds: [5] }] })],
    [templateKey('1'), JSON.stringify({ data: [{ onStatus: 'New', questions: [QUESTION] }] })],
    [myWorkOrders.key, JSON.stringify({ hashcode: 'a', data: [] })],
  ]);
}

test('An order for a question belongs to it, also when it is finished later', async () => {
  void createWorkOrder(SEED, link);
  await choose('ddNewWOContact', 'Ann');
  await choose('ddNewWOSuite', 'Floor 8, Suite 800');
  await choose('ddNewWOIssueType', 'Leak');
  expect((await field('txtNewWODetails')).value).toBe('Created for Inspection 12');
  await jumpTo('pageMenu');
  // The draft is kept as the page goes.
  await vi.waitFor(async () =>
    expect(await getKV('draft_7_newWO_inspections_question 9')).toBeTruthy(),
  );

  // Somebody else begins with an empty form.
  void createWorkOrder();
  expect((await field('ddNewWOBuilding')).value).toBe('0');
  await jumpTo('pageMenu');

  const { details: _, ...asked } = SEED;
  const created = createWorkOrder(asked, link);
  await type('q9', 'Under the sink');
  const photo = JSON.stringify({ address: 'taken, and not saved yet' });
  await commit([['draft_7_newWO_inspections_question 9_photo', photo]]);
  await press('btnCreateNewWO');
  // The order is being saved: Back does nothing.
  await goBackOne();
  const order = (await created)!;
  expect(said).toEqual([]);
  expect(currentPage()).toBe('pageMenu');
  expect(await getKV(`draft_7_wo_${order.serviceRequestId}_photo`)).toBe(photo);
  expect(await getKV('link')).toBe(order.serviceRequestId);
  expect(await myTasks.read()).toMatchObject([{ serviceRequestId: order.serviceRequestId }]);
  expect(await myWorkOrders.read()).toMatchObject([{ floor: '8', suite: '800', contact: 'Ann' }]);
  expect(await workOrders.read(order.serviceRequestId)).toMatchObject({
    details: 'Created for Inspection 12',
    hasAcknowledged: true,
    questions: [{ inputIdOrig: 'q9', value: 'Under the sink' }],
  });
  const [creation, acknowledgement] = (await getCalls()).map(({ write }) => write!);
  expect(creation!.parameters).toMatchObject({
    subTT: 'NewWO',
    id_site: '40',
    tnt: '3',
    tpr: '33',
    srsite: '80',
    q9: 'Under the sink',
    prm_assign_to: '7',
    srrobjtype: 'Q',
    sr_externalMapping: order.serviceRequestId,
    extMappingJSON: JSON.stringify([
      { name: 'srrobjid', objectType: 'ANSWER', externalMapping: 'AAA0.5AAA' },
    ]),
  });
  expect(acknowledgement!.parameters['extMappingJSON']).toContain(order.serviceRequestId);
});

const chosenType = async () =>
  (await field<HTMLSelectElement>('ddNewWOIssueType')).selectedOptions[0]!.text.trim();

test('Create waits for the questions of a type that was only just chosen, and the last building counts', async () => {
  void createWorkOrder();
  await choose('ddNewWOBuilding', 'Tower 41');
  await choose('ddNewWOBuilding', 'Tower 40');
  await vi.waitFor(() =>
    expect(document.getElementById('ddNewWOTenant')!.textContent).toContain('Acme'),
  );
  await choose('ddNewWOSuite', 'Tower 40');
  await type('txtNewWODetails', 'Wet');
  await choose('ddNewWOIssueType', 'Leak');
  await press('btnCreateNewWO');
  await vi.waitFor(() => expect(said).toEqual(['Question 1 is required']));
  expect(await chosenType()).toBe('Leak');
  expect(await getCalls()).toEqual([]);
});

test('The form follows what comes to the device while it is open', async () => {
  await commit(remove([templatesKey(), tenantsKey('40')]));
  void createWorkOrder();
  await choose('ddNewWOBuilding', 'Tower 40');
  await choose('ddNewWOIssueType', 'Leak');
  await shows('pageWOCreateContent', 'The tenants of this building are not on this device yet');
  await shows('pageWOCreateContent', 'There may be questions still to come');
  await choose('ddNewWOSuite', 'Tower 40');
  await type('txtNewWODetails', 'Wet');
  await commit([
    [templatesKey(), JSON.stringify({ data: [{ templateId: 1, categoryIssueIds: [5] }] })],
    [tenantsKey('40'), JSON.stringify([TENANT])],
  ]);
  await shows('ddNewWOTenant', 'Acme');
  await field('q9');
  expect(find('pageWOCreateContent')!.innerText).not.toContain('not on this device');
  expect((await field('txtNewWODetails')).value).toBe('Wet');

  await choose('ddNewWOTenant', 'Acme');
  await setKV(tenantsKey('40'), '[]');
  await vi.waitFor(() => expect(find('ddNewWOTenant')!.innerText).not.toContain('Acme'));
  await press('btnCreateNewWO');
  expect(said).toEqual([STRINGS.SELECT_TENANT]);
});

test('Another type of issue takes the answers to the last one along only once the user agrees', async () => {
  void createWorkOrder({ opener: SEED.opener, buildingId: '40' });
  await choose('ddNewWOIssueType', 'Leak');
  await type('q9', 'Under the sink');
  pressed = 1;
  await choose('ddNewWOIssueType', 'Lamp out');
  await vi.waitFor(async () => expect(await chosenType()).toBe('Leak'));
  expect([said, (await field('q9')).value]).toEqual([[STRINGS.PREV_DATA_LOST], 'Under the sink']);
  pressed = 2;
  await choose('ddNewWOIssueType', 'Lamp out');
  await vi.waitFor(() => expect(document.getElementById('q9')).toBeNull());
  expect(await chosenType()).toBe('Lamp out');
});

test('An order that another window has created from the same draft is not created again', async () => {
  void createWorkOrder();
  await choose('ddNewWOBuilding', 'Tower 41');
  await choose('ddNewWOIssueType', 'Lamp out');
  await choose('ddNewWOSuite', 'Tower 41');
  await type('txtNewWODetails', 'Dark');
  const draft = await vi.waitFor(async () => {
    const kept = await getKV('draft_7_newWO__');
    expect(kept).toContain('Dark');
    return JSON.parse(kept) as { placeholder: string };
  });
  const order = { serviceRequestId: draft.placeholder, buildingId: 41 };
  await commit([[workOrders.key(draft.placeholder), JSON.stringify({ data: [order] })]]);
  await press('btnCreateNewWO');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await getCalls()).toEqual([]);
});

test('Who goes elsewhere right after Create finds an empty form for the next order', async () => {
  for (const details of ['Dark', 'Cold']) {
    void createWorkOrder();
    await choose('ddNewWOBuilding', 'Tower 41');
    await choose('ddNewWOIssueType', 'Lamp out');
    await choose('ddNewWOSuite', 'Tower 41');
    expect((await field('txtNewWODetails')).value).toBe('');
    await type('txtNewWODetails', details);
    document.getElementById('btnCreateNewWO')!.click();
    await transition('pageWorkOrders');
    await vi.waitFor(() => expect(pagesBelow()).toEqual(['pageMenu']));
    await goBackOne();
  }
  expect(await myWorkOrders.read()).toHaveLength(2);
});

test('A full disk takes nothing from the form, and nothing is sent of it', async () => {
  await useSmallDisk(300_000);
  await start();
  void createWorkOrder();
  await choose('ddNewWOBuilding', 'Tower 41');
  await choose('ddNewWOIssueType', 'Lamp out');
  await choose('ddNewWOSuite', 'Tower 41');
  const details = 'Dark '.repeat(30_000);
  await type('txtNewWODetails', details);
  await press('btnCreateNewWO');
  await vi.waitFor(() => expect(said[0]).toContain('This device has no room left'));
  expect((await field('txtNewWODetails')).value).toBe(details);
  expect(await getCalls()).toEqual([]);
  expect(await myWorkOrders.read()).toEqual([]);
});
