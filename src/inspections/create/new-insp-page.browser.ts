import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag, getSummaryTag } from '../../buildings/buildings.ts';
import { tenantsKey } from '../../buildings/tenants.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { setOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { commit, setKV } from '../../core/store/store.ts';
import { newsLine } from '../../kit/frame.ts';
import { currentPage, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press, shows } from '../../testing/screen.ts';
import { registerInspections } from '../register.ts';
import { allInspections, inspections, myInspections } from '../repository.ts';

const ME = 7501;
const TEMPLATES = [
  { templateId: 1, templateName: 'Walk' },
  { templateId: 2, templateName: 'Suites', isDynamicInspection: 'true' },
  { templateId: 3, templateName: 'Move-out', isTenantInspection: 'true' },
  { templateId: 4, templateName: 'Lost' },
];
const CHOICES = [
  { id: 1, title: 'Pass' },
  { id: 2, title: 'Fail', hasPrompt: true, promptId: 'p_1' },
  { id: 'na', title: 'N/A', allowNA: true },
];
const COPY = {
  headerQuestions: [{ inputId: 'q_0', inputType: 'singleLineResponse', value: 'of the template' }],
  bodyQuestions: [{ inputId: 'q_1', inputType: 'singleAnswerRadio', options: CHOICES }],
};

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerInspections();

let said: readonly string[];

/** On a phone without a network. */
beforeEach(async () => {
  ({ said } = await startClient({
    session: { partyId: ME, name: 'Marcus', pmoName: 'Owner', showInspections: true },
  }));
  setOnline(false);
  await resetTo('pageMenu');
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const building = {
    buildingId: 40,
    buildingName: 'Tower',
    hasInspectionsModule: true,
    assignees: [
      { id: 9, name: 'Ann', inspectionsAssignee: true },
      { id: 8, name: 'Bob' },
    ],
  };
  const mill = { ...building, buildingId: 41, buildingName: 'Mill' };
  const { id } = getPMO();
  await commit([
    [`inspectionTemplates_${id}`, JSON.stringify({ data: TEMPLATES })],
    ...TEMPLATES.slice(0, 3).map(
      ({ templateId }) =>
        [
          `inspTemplate_${id}_${templateId}`,
          JSON.stringify({ data: [{ ...COPY, templateId }] }),
        ] as const,
    ),
    [getSummaryTag('hasInspectionsModule'), JSON.stringify([building, mill])],
    [getBuildingTag('40'), JSON.stringify({ data: [building] })],
    [tenantsKey('40'), JSON.stringify([{ id: 5, name: 'Larkin' }])],
    [myInspections.key, '{"data":[]}'],
    [allInspections.key, '{"data":[]}'],
    [`myTasks${id}`, '{"data":[]}'],
  ]);
  await transition('pageNewInsp');
  await vi.waitFor(() => expect(find('ddInspAssignee')?.textContent).toContain('Ann'));
});

const options = (id: string) =>
  [...document.querySelectorAll(`#${id} option`)].map((option) => option.textContent!.trim());

test('an inspection for oneself opens at once, with keys that the server gets, too', async () => {
  expect(options('ddInspTemplate')).toEqual(['--Select template--', 'Walk', 'Suites', 'Move-out']);
  expect(options('ddInspAssignee')).toEqual(['Self', 'Ann']);
  enter('ddInspTemplate', '3');
  enter('txtInspName', ' Tower, floor 2');
  await press('btnNewInsp2');
  await vi.waitFor(() => expect(currentPage()).toBe('pageInspEdit'));

  const [id] = await myInspections.ids();
  expect(await myTasks.read()).toMatchObject([{ serviceRequestId: id, objectType: 'Inspection' }]);
  const made = (await inspections.read(id!))!;
  expect(made).toMatchObject({ referToAs: 'Larkin', assignedToName: 'Marcus', tenantId: '5' });
  const [queued] = await getCalls();
  expect(queued!.write).toMatchObject({
    servlet: 'OBMBPM',
    parameters: { inspectionName: ' Tower, floor 2', tenantId: '5', sr_externalMapping: id },
  });
  const sent = JSON.parse(
    (queued!.write!.enclosed as { template: string }).template,
  ) as typeof made;
  const [asked] = sent.bodyQuestions;
  const [, fail] = asked!.options;
  expect(sent.headerQuestions).toMatchObject([{ inputId: 'q_0', value: '' }]);
  expect(made.bodyQuestions).toMatchObject([
    {
      inputId: asked!.externalKey,
      answerId: asked!['externalAnswerIdKey' as 'answerId'],
      options: [{}, { id: fail!.externalKey, promptId: fail!.promptId }, { id: 'na' }],
    },
  ]);
});

test('an inspection for somebody else is only queued', async () => {
  enter('ddInspTemplate', '1');
  enter('txtInspName', 'Walk');
  enter('ddInspAssignee', '1');
  await press('btnNewInsp2');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await getCalls()).toMatchObject([{ write: { parameters: { prm_assign_to: '9' } } }]);
  expect([await myInspections.ids(), await allInspections.ids()]).toEqual([[], []]);
  expect(await myTasks.read()).toEqual([]);
});

test('a building whose tenants are not here yet says so, and one without any that none can be inspected', async () => {
  const none = 'Tenant inspection is not available for this building';
  enter('ddInspTemplate', '3');
  expect(find('newInspContent')!.textContent).not.toContain(none);
  enter('ddInspBuilding', '1');
  await shows('newInspContent', 'The tenants of this building are not on this device yet');
  await setKV(tenantsKey('41'), '[]');
  await shows('newInspContent', none);
  enter('txtInspName', 'Move-out');
  await press('btnNewInsp2');
  expect(said).toEqual([none]);
  expect(await getCalls()).toEqual([]);
});

test('nobody stands in for a chosen tenant who has left, nor for a chosen building', async () => {
  const [larkin, acme] = [
    { id: 5, name: 'Larkin' },
    { id: 6, name: 'Acme' },
  ];
  await setKV(tenantsKey('40'), JSON.stringify([larkin, acme]));
  enter('ddInspTemplate', '3');
  enter('txtInspName', 'Move-out');
  await shows('ddInspTenant', 'Acme');
  enter('ddInspTenant', '1');
  await setKV(tenantsKey('40'), JSON.stringify([larkin]));
  await shows('ddInspTenant', '-- Select Tenant --');
  await press('btnNewInsp2');
  enter('ddInspBuilding', '1');
  await shows('newInspContent', 'not on this device yet');
  const tower = { buildingId: 40, buildingName: 'Tower', hasInspectionsModule: true };
  await setKV(getSummaryTag('hasInspectionsModule'), JSON.stringify([tower]));
  await shows('ddInspBuilding', '-- Select Building --');
  await press('btnNewInsp2');
  expect(said).toEqual(['Please select a tenant', 'Please select a building']);
  expect(await getCalls()).toEqual([]);
});

test('what is missing is said in its order, and nothing is sent', async () => {
  await press('btnNewInsp2');
  enter('ddInspTemplate', '2');
  await vi.waitFor(() => expect(said).toHaveLength(2));
  await press('btnNewInsp2');
  enter('ddInspTemplate', '1');
  enter('txtInspName', '  ');
  await press('btnNewInsp2');
  expect(said).toEqual([
    'Please select a template',
    'Suites is only available online',
    'Suites is only available online',
    'Please enter an inspection name',
  ]);
  expect(await getCalls()).toEqual([]);
});

test('who has turned to another page when the server turns out to be away isn’t interrupted there', async () => {
  enter('ddInspTemplate', '2');
  enter('txtInspName', 'Suites');
  await vi.waitFor(() => expect(said).toHaveLength(1));
  const reply = Promise.withResolvers<Response>();
  const fetch = vi.fn(() => reply.promise);
  vi.stubGlobal('fetch', fetch);
  // By then it has to be asked again.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6000);
  find('btnNewInsp2')!.click();
  await vi.waitFor(() => expect(fetch).toHaveBeenCalled());
  await transition('pageMenu');
  reply.reject(new TypeError('no network'));
  await vi.waitFor(() => expect(newsLine.textContent).toContain('The inspection was not created'));
  expect(said).toHaveLength(1);
  later.mockRestore();
});
